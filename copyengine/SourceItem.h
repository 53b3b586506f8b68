// One item of what is copied, as it was when the reader of the copy opened it.
//
// The reader fills it in. From then on it never changes, and both halves of the copy use it: sizes,
// dates and attributes of one moment.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "fsaccess/items/URLInfo.h"
#include "platform/files/CarriedAttributes.h"
#include "platform/files/FileStatus.h"

struct SourceItem {
  using Ptr = std::shared_ptr<const SourceItem>;

  // -- From the walk

  TQkURLInfo::Ptr info;  // for reports to the client, not for facts
  std::string path;      // below the root of the copy: "" for that itself, "/a/b" two levels down
  std::string name;      // of its copy
  TQkURLInfo::Ptr package;   // the outermost that the item is in, or null
  size_t packageLength = 0;  // how much of the path is that one's
  bool isPackage = false;
  bool isShown = false;  // where users see it

  bool isRoot() const { return path.empty(); }
  bool isInPackage() const { return bool(package); }

  // -- From the item

  FileStatus status;
  CarriedAttributes carried;
  bool isDataless = false;
  uint64_t cloneIdentifier = 0;  // equal for files that share all data; 0 when unknown
  std::string linkTarget;
  OpenFile file;
  std::vector<uint8_t> contents;    // all of a small file
  std::vector<FileExtent> extents;  // of any other, what is to be copied, in order

  uint64_t forkSize() const;
  // What the copy counts as done for it.
  uint64_t bytes() const { return isFolder() ? 0 : status.size + forkSize(); }
  bool isFolder() const { return status.kind == ItemKind::Folder; }
};

enum class ItemData : uint8_t {
  Leave,  // only the status and, for a link, where it leads
  Open,
};

// Opens the item at the place, which must be of that kind, and reads all but its data.
ErrorNumber ReadSourceItem(const Files::Place& place, ItemKind kind, ItemData data,
                           CopyOperationKind copy, bool intoBackup, SourceItem& item);
