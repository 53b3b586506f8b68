/*
 * Grants and gives back the locks of one operation. Each method creates a TOperationLockMonitor
 * before it looks at any count, so that the check and the entry that follows are one step for
 * other threads. A refusal comes at once and changes nothing. The monitor's counts and fHeld must
 * always change together, since releasing goes by fHeld.
 */
#include "operations/LockManager.h"

#include <utility>

#include "nodes/Node.h"
#include "tamsket/Status.h"

namespace {

bool HasWriter(const TOperationLock& lock) {
  return lock.fWriter;
}

}  // namespace

void TLockManager::Take(TOperationLockMonitor& monitor, const TNodePtr& node, LockKind kind) {
  monitor.Add(node, kind, this);
  fHeld[node].push_back(kind);
}

int32_t TLockManager::AcquireReadLock(const TNodePtr& node) {
  if (!node) return kStatusLockRefused;
  TOperationLockMonitor monitor;
  const TOperationLock lock = monitor.Of(*node);
  // The other checks are for the first reader only. Once a folder is read, an item in it may be
  // read too, and that lock below must not keep a second reader from the folder.
  const bool isShared = lock.fReaders > 0;
  if (!isShared && (lock.fWriter || lock.fLocksBelow || monitor.IsAnyAbove(*node, HasWriter)))
    return kStatusLockRefused;
  Take(monitor, node, LockKind::Read);
  return kStatusOK;
}

int32_t TLockManager::AcquireWriteLock(const TNodePtr& node) {
  if (!node) return kStatusOK;
  TOperationLockMonitor monitor;
  const TOperationLock lock = monitor.Of(*node);
  // A writer above is no obstacle if it is this operation. Readers are only counted, not named, so
  // even its own refuse.
  const auto isOthers = [this](const TOperationLock& above) {
    return above.fReaders > 0 || (above.fWriter && above.fWriter != this);
  };
  if (lock.IsHeld() || lock.fLocksBelow || monitor.IsAnyAbove(*node, isOthers))
    return kStatusLockRefused;
  Take(monitor, node, LockKind::Write);
  return kStatusOK;
}

int32_t TLockManager::AcquireChildWriteLock(const TNodePtr& folder, bool suspendsParent) {
  if (!folder) return kStatusLockRefused;
  TOperationLockMonitor monitor;
  const TOperationLock lock = monitor.Of(*folder);
  // The first child writer has passed the check above, and its entry has kept writers from the
  // folders above since.
  const bool isShared = lock.fChildWriters > 0;
  if (lock.fWriter || lock.fReaders > 0 || (!isShared && monitor.IsAnyAbove(*folder, HasWriter)))
    return kStatusLockRefused;
  Take(monitor, folder, LockKind::ChildWrite);
  if (const TNodePtr parent = suspendsParent ? folder->GetParent() : TNodePtr()) {
    // The parent is remembered itself, because the folder may have another one by the time of
    // release. Only ReleaseLocks resumes it.
    monitor.SuspendSynching(parent);
    fSuspended.push_back(parent);
  }
  return kStatusOK;
}

void TLockManager::ReleaseLock(const TNodePtr& node) {
  std::unordered_map<TNodePtr, std::vector<LockKind>>::node_type released;  // outlives the monitor
  TOperationLockMonitor monitor;
  const auto held = fHeld.find(node);
  if (held == fHeld.end()) return;
  monitor.Remove(node, held->second.back());
  held->second.pop_back();
  // Extracting keeps the key alive, so what may be the last reference to the node is dropped after
  // the monitor has gone.
  if (held->second.empty()) released = fHeld.extract(held);
}

void TLockManager::ReleaseLocks() {
  decltype(fHeld) held;
  TNodePtrs suspended;
  TOperationLockMonitor monitor;
  // The swap leaves the members empty, so a second call, as from the destructor, finds nothing to
  // release.
  held.swap(fHeld);
  suspended.swap(fSuspended);
  for (const auto& [node, kinds] : held)
    for (const LockKind kind : kinds) monitor.Remove(node, kind);
  for (const TNodePtr& node : suspended) monitor.ResumeSynching(node);
}
