// What the removal of a tree may take. Anything else in it stays.
#pragma once

#include <string>

#include "platform/files/FileStatus.h"

class RemovableItems {
 public:
  virtual ~RemovableItems() = default;

  // By its path inside the tree, as TreePath.h writes it. It is asked before the item is unlocked,
  // and before a folder is emptied: both are changes.
  virtual bool has(const std::string& path, const FileStatus& item) const = 0;
  // Whether an item is meant to stay, so that this is no failure.
  virtual bool isLeftOut(const std::string& path) const = 0;
};
