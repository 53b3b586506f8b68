// How much a folder holds, for clients in C++20. WvNode::sizeFolder counts it.
#pragma once

#include <cstdint>

#include "tamsket/objects/Node.h"

// What a client may decide while a folder is sized. Both are called on the thread that asked.
class WvFolderNodeSizingDelegate {
 public:
  virtual ~WvFolderNodeSizingDelegate() = default;

  // True leaves the item out, with all that it holds.
  virtual bool WvNodeSizingSkip(QkURLRef /*item*/, QkURLRef /*parent*/) { return false; }
  // Asked after each item. True ends the sizing with an error.
  virtual bool WvNodeSizingCancel() { return false; }
};

// The folder itself is among the items and the folders.
class VK_EXPORT WvFolderSize : public ZvObject {
 public:
  int64_t totalItems() const { return _totalItems; }
  int64_t userVisibleItems() const { return _userVisibleItems; }  // a package is one
  int64_t folderCount() const { return _folderCount; }
  int64_t skippedItemCount() const { return _skippedItemCount; }  // also trashes

  int64_t logicalBytes() const { return _logicalBytes; }
  // The same: the library knows of no file that is stored compressed.
  int64_t compressionAdjustedLogicalBytes() const { return _logicalBytes; }
  int64_t physicalBytes() const { return _physicalBytes; }  // on disk

  // Null when the folder was sized. Else its code is a VKStatus, and all numbers are 0.
  const TRef<QkErrorRef>& error() const { return _error; }

 protected:
  WvFolderSize() = default;
  ~WvFolderSize() override;

 private:
  friend class WvNode;

  int64_t _totalItems = 0;
  int64_t _userVisibleItems = 0;
  int64_t _logicalBytes = 0;
  int64_t _physicalBytes = 0;
  int64_t _skippedItemCount = 0;
  int64_t _folderCount = 0;
  TRef<QkErrorRef> _error;
};
