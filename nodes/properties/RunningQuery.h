// What the node of a search needs of its query. The node's record holds the query, and the node's
// alias target is the container of the hits. Any thread may call.
#pragma once

#include <memory>

#include "nodes/Node.h"
#include "platform/threads/Dispatch.h"

// LATER(searches): TNodeQuery derives from this.
class IRunningQuery : public INodeQuery {
 public:
  virtual bool IsCancelled() const = 0;
  virtual bool TestAndSetIsCancelled() = 0;               // whether it was cancelled before
  virtual void StopQuery(const TNodePtr& container) = 0;  // which may be empty

  virtual TRef<DispatchQueue*> Queue() const = 0;     // of its own work; null when it has none
  virtual TNodePtrs CopyFilteredResults() const = 0;  // the earlier hits that pass its filter
  virtual void ClearFilteredResults() = 0;
};

// Null for a node that has none.
inline std::shared_ptr<IRunningQuery> RunningQueryOf(const TNode& node) {
  return std::dynamic_pointer_cast<IRunningQuery>(node.GetFSInfo()->GetNodeQuery());
}
