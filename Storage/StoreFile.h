// The ".VK_Store" file of one folder: docs/store-file.md.
//
// A flush never touches the old file until the new one is safe on the disk. It writes a draft
// beside it and renames that over it; whoever holds the lock on the draft is the only one to write
// in this folder, in this process or another. Where the folder takes no new files, or a new one
// could not have the old one's owner and permissions, the old file is overwritten in place: then
// its space is reserved first, and the draft, if there is one, stays until the file is whole again.
//
// Any thread may use an object. Flushes of one folder wait for each other.
#pragma once

#include <optional>

#include "Storage/PropertyInfoList.h"
#include "platform/OpenFile.h"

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
  static constexpr char kName[] = ".VK_Store";
  // Stands in the folder while a flush runs, or after one was killed. It is no item of the user's:
  // listings leave it out, and changes of it are no news.
  static constexpr char kDraftName[] = ".VK_Store.draft";

  explicit TStoreFile(const TString& folderPath) : fFolderPath(folderPath.Str()) {}

  // Fills a new list from the file. What cannot be read leaves the list empty, and the next flush
  // then reads the file before it writes. False, with nothing done, when the file was not modified
  // after the given time.
  bool Read(TPropertyInfoList& list, std::optional<FileTime> newerThan = std::nullopt);

  enum class WhenMissing { Create, LeaveMissing };
  StoreFlush Flush(TPropertyInfoList& list, WhenMissing whenMissing);

 private:
  const std::string fFolderPath;
};
