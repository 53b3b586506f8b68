// What only some nodes have. A node makes its overflow on first need and keeps it to its end.
#pragma once

#include <memory>

#include "nodes/NodePtr.h"

class TNotifierList;
struct TTempProperties;

// All of it is guarded by the node's info lock.
struct TNodeOverflow {
  TNodePtr fAliasTarget;
  TNodePtr fObservedTarget;  // the one that the node is registered with; it follows fAliasTarget
  bool fIsMovingRegistration = false;

  std::shared_ptr<TNotifierList> fNotifierList;  // made once

  std::shared_ptr<const TTempProperties> fTempProperties;

  void* fCustomNode = nullptr;  // the client's own
};
