// The ".VK_Store" file of one folder: docs/store-file.md.
//
// A flush never touches the old file until the new one is safe on the disk. It writes a draft
// beside it and renames that over it; whoever holds the lock on the draft is the only one to write
// in this folder, in this process or another. Where no draft can be made, or a new file could not
// have the old one's owner and permissions, the old file is overwritten in place: then its space is
// reserved first, and the draft, if there is one, stays until the file is whole again.
//
// Any thread may read and flush. Flushes of one folder wait for each other, and a reading and a
// flush do so briefly.
#pragma once

#include <optional>

#include "Storage/PropertyInfoList.h"
#include "foundation/StoreNames.h"
#include "platform/files/OpenFile.h"

enum class StoreFlush {
  Written,
  // Nobody may write this store, now or later: it is a link, say, or the volume is read-only. The
  // edits stay in memory.
  NotWritable,
  // The folder is no longer where it was. Ask where it is now, and flush again from there.
  FolderMoved,
  // A full disk, an error, another program that does not end its own flush: the edits are unwritten
  // and the next flush takes them.
  Failed,
};

class TStoreFile {
 public:
  // The object belongs to the folder that has the path now, and never touches one that takes its
  // place.
  explicit TStoreFile(const TString& folderPath);
  const TString& FolderPath() const { return fFolderPath; }
  // The file of the same folder under another path; none when that leads to another folder.
  std::optional<TStoreFile> MovedTo(const TString& folderPath) const;

  // Fills a new list from the file, which may be missing. False when it cannot be read now; no
  // flush writes before it has read the file itself. With a time: false, with nothing done, unless
  // the file was modified after it.
  bool Read(TPropertyInfoList& list, std::optional<FileTime> newerThan = std::nullopt) const;
  // Puts the file's records beneath the list's edits, unless the list has seen that file. Only a
  // sound file is taken. Whether the list now knows what there is. Not while the list is flushed.
  bool CatchUp(TPropertyInfoList& list) const;

  // Whether the folder certainly has no item of that name. False when the folder cannot be reached
  // or searched.
  bool FolderLacks(const TString& name) const;

  enum class WhenMissing { Create, LeaveMissing };
  StoreFlush Flush(TPropertyInfoList& list, WhenMissing whenMissing) const;

 private:
  // ENOENT when the folder is no longer there.
  ErrorNumber OpenFolder(OpenFile& folder) const;

  TString fFolderPath;
  std::optional<FileStatus> fFolder;  // none when it could not be looked at
};
