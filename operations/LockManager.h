// The locks that one operation holds on nodes, so that no two operations change the same items at
// once, and no folder is listed while its items are on the move.
//
// Readers share a node with each other, and so do those who add or remove children in a folder. A
// writer has a node and all below it to itself. Any thread may call.
#pragma once

#include <unordered_map>
#include <vector>

#include "nodes/OperationLock.h"

class TLockManager {
 public:
  TLockManager() = default;
  TLockManager(const TLockManager&) = delete;
  TLockManager& operator=(const TLockManager&) = delete;
  ~TLockManager() { ReleaseLocks(); }

  // 0, or kStatusLockRefused. For no node, only a write lock is granted.
  int32_t AcquireReadLock(const TNodePtr& node);
  int32_t AcquireWriteLock(const TNodePtr& node);
  int32_t AcquireChildWriteLock(const TNodePtr& folder, bool suspendsParent);

  void ReleaseLock(const TNodePtr& node);  // the last that was taken on it
  void ReleaseLocks();

 private:
  void Take(TOperationLockMonitor& monitor, const TNodePtr& node, LockKind kind);

  // Guarded by the lock monitor.
  std::unordered_map<TNodePtr, std::vector<LockKind>> fHeld;
  TNodePtrs fSuspended;
};
