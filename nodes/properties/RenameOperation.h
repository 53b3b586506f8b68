// The operation that a rename runs in, as far as the node needs it.
#pragma once

#include <cstdint>

#include "foundation/String.h"
#include "nodes/NodePtr.h"

class IRenameOperation {
 public:
  // Renames with the helper's rights what the user was refused. The name is as it is to stand on
  // the disk. Returns a status.
  virtual int32_t Rename(const TNodePtr& node, const TString& name, bool setExtensionHidden,
                         bool extensionHidden) = 0;

 protected:
  ~IRenameOperation() = default;
};
