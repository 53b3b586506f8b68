// Most files of a folder are the same at its next listing. One status call tells that, where a new
// record and its comparison would take many times as long.
//
// It rests on the change time, which every write to a file, its mode or its extended attributes
// sets. So it holds only for plain files of local volumes that keep such attributes.
#pragma once

#include <span>
#include <string>

#include "fsinfo/FSInfo.h"
#include "fsinfo/sync/NameIndex.h"

class ItemReader;

class UnchangedFiles {
 public:
  static bool CanBeToldIn(const TFSInfo& folder);
  // Call this for a fresh record, with a time from before its item was read.
  static void NoteIfSettled(const TFSInfo& record, QkAbsoluteTime readAt);

  // The records must outlive it.
  UnchangedFiles(const TFSInfo& folder, std::span<const TFSInfo::Ptr> records, uint64_t reading);

  // Whether one of the records is what a new one of this item would be. That record then gets the
  // reading number. Any thread may call.
  bool Confirm(const Files::Place& item, ItemReader& reader) const;

 private:
  bool HasPathInFolder(const TFSInfo& record, std::string_view name) const;

  const std::span<const TFSInfo::Ptr> fRecords;
  const NameIndex fNames;
  const uint64_t fReading;
  std::string fFolderPath;  // ends in "/"
};
