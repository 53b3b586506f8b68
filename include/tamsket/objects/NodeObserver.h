// Hearing of changes to nodes, for clients in C++20.
#pragma once

#include <vector>

#include "tamsket/Export.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/objects/Ref.h"

class WvNode;

// What a client's observer implements. The calls arrive on the main queue, one at a time and in the
// order of their events. The nodes are borrowed for the call.
class VK_EXPORT WvNodeObserverProtocol {
 public:
  virtual ~WvNodeObserverProtocol();

  virtual void childNodesAdded(const std::vector<TRef<WvNode*>>& children) = 0;
  virtual void childNodesDeleted(const std::vector<TRef<WvNode*>>& children) = 0;
  virtual void nodeDeleted(WvNode* node) = 0;
  virtual void childNodePropertyChanged(WvNode* child, VKPropertyCode property) = 0;
  virtual void nodePropertyChanged(WvNode* node, VKPropertyCode property) = 0;

  // The first listing of a folder has begun, and has ended. They do nothing unless overridden.
  virtual void nodeOpenSyncStarted(WvNode* folder);
  virtual void nodeOpenSyncCompleted(WvNode* folder);
};
