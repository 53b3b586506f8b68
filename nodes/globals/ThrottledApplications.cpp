/*
 * Keeps a process-wide set of nodes, which it asks to synchronize on request and empties at the
 * last close. The set holds strong references, so a removed node stays alive until an update or
 * the close takes it out.
 */
#include "nodes/globals/ThrottledApplications.h"

#include <mutex>
#include <set>

#include "nodes/Node.h"
#include "nodes/sync/SyncOptions.h"

namespace {

using NodeSet = std::set<TNodePtr>;

// Whoever takes a node out holds it until this lock is free again.
UnfairLock gLock;

// Guarded by gLock.
NodeSet& DozewellNodeSet() {
  static auto& nodes = *new NodeSet;
  return nodes;
}

NodeSet CopyNodes() {
  const std::lock_guard guard(gLock);
  return DozewellNodeSet();
}

}  // namespace

void TNode::AddToDozewellCache() const {
  const TNodePtr node(this);
  const std::lock_guard guard(gLock);
  DozewellNodeSet().insert(node);
}

void TNode::UpdateDozewellCachedProperties() {
  // Works on a copy, so the lock is free while the nodes are called, and the copy keeps each
  // erased node alive until the loop ends.
  for (const TNodePtr& node : CopyNodes()) {
    if (node->IsRemoved()) {
      const std::lock_guard guard(gLock);
      DozewellNodeSet().erase(node);
    } else {
      node->RequestInternalTask(kTaskSynchronize, TPropertyValue(kSyncRecordOnly));
    }
  }
}

void ForgetThrottledApplications() {
  // Declared before the guard and so destroyed after it: the nodes are released when the lock is
  // free.
  NodeSet forgotten;
  const std::lock_guard guard(gLock);
  forgotten.swap(DozewellNodeSet());
}
