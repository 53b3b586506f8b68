// Follows the removal of a tree, on the thread that removes. While it is called, the folders around
// the item may be unlocked.
#pragma once

#include <string>

#include "platform/files/Files.h"

class RemovalObserver {
 public:
  virtual ~RemovalObserver() = default;

  virtual bool IsCancelled() = 0;  // asked before each item
  // Users do not see what is in a package or an invisible folder.
  virtual void Removed(const std::string& name, bool isInSight) = 0;
  // The item stays. `path` leads to it inside the tree, as TreePath.h writes it. False ends the
  // removal.
  virtual bool GoesOnAfter(const Files::Place& item, const std::string& path,
                           ErrorNumber reason) = 0;
};
