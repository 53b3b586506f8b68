#include "nodes/OperationLock.h"

#include <mutex>
#include <unordered_map>

#include "nodes/Node.h"

struct TOperationLockMonitor::Entry {
  TNodePtr node;
  TNodePtr above;  // empty at the top
  TOperationLock lock;
};

struct TOperationLockMonitor::Entries {
  std::mutex mutex;
  std::unordered_map<const TNode*, Entry> byNode;  // guarded by the mutex
};

TOperationLockMonitor::Entries& TOperationLockMonitor::All() {
  static auto& entries = *new Entries;
  return entries;
}

TOperationLockMonitor::TOperationLockMonitor() {
  All().mutex.lock();
}

TOperationLockMonitor::~TOperationLockMonitor() {
  All().mutex.unlock();
}

TOperationLock TOperationLockMonitor::Of(const TNode& node) const {
  const auto found = All().byNode.find(&node);
  return found == All().byNode.end() ? TOperationLock() : found->second.lock;
}

size_t TOperationLockMonitor::EntryCount() {
  const std::lock_guard guard(All().mutex);
  return All().byNode.size();
}

const TNode* TOperationLockMonitor::Above(const TNode& node) {
  const auto found = All().byNode.find(&node);
  if (found != All().byNode.end()) return found->second.above.get();
  return fNodes.emplace_back(node.GetParent()).get();
}

TOperationLockMonitor::Entry& TOperationLockMonitor::EntryOf(const TNodePtr& node) {
  Entry& entry = All().byNode[node.get()];
  if (!entry.node) {
    entry.node = node;
    entry.above = node->GetParent();
  }
  return entry;
}

void TOperationLockMonitor::RemoveIfEmpty(const Entry& entry) {
  if (entry.lock.Sum() != 0 || entry.lock.fSyncSuspensions != 0) return;
  fNodes.push_back(entry.node);
  fNodes.push_back(entry.above);
  All().byNode.erase(entry.node.get());
}

void TOperationLockMonitor::ChangeAbove(const Entry& entry, uint32_t difference) {
  TNodePtr above = entry.above;
  while (above) {
    Entry& counted = EntryOf(above);
    counted.lock.fLocksBelow += difference;
    above = counted.above;
    RemoveIfEmpty(counted);
  }
}

void TOperationLockMonitor::Change(const TNodePtr& node, LockKind kind, uint32_t difference,
                                   const TLockManager* writer) {
  Entry& entry = EntryOf(node);
  if (kind == LockKind::Write) {
    entry.lock.fWriter = writer;
  } else {
    (kind == LockKind::Read ? entry.lock.fReaders : entry.lock.fChildWriters) += difference;
  }
  ChangeAbove(entry, difference);
  RemoveIfEmpty(entry);
}

void TOperationLockMonitor::SuspendSynching(const TNodePtr& node) {
  ++EntryOf(node).lock.fSyncSuspensions;
}

void TOperationLockMonitor::ResumeSynching(const TNodePtr& node) {
  Entry& entry = EntryOf(node);
  --entry.lock.fSyncSuspensions;
  RemoveIfEmpty(entry);
}

void TOperationLockMonitor::FollowToParent(const TNodePtr& node, const TNodePtr& parent) {
  const auto found = All().byNode.find(node.get());
  if (found == All().byNode.end()) return;
  Entry& entry = found->second;
  const uint32_t sum = entry.lock.Sum();
  ChangeAbove(entry, 0 - sum);
  fNodes.push_back(std::exchange(entry.above, parent));
  ChangeAbove(entry, sum);
}
