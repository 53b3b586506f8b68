// What file operations hold of the nodes that they work on.
//
// A lock on a node also counts on every folder above it, so that nobody moves or deletes a folder
// while an operation is at work inside. The graph only reads the counts, to keep out of the way.
//
// The counts are kept here and not in the nodes, of which few are ever locked. The entry of a node
// names the folder above on which its locks are counted. Every way up leads along the entries, so
// what was counted is taken off again, also from folders that have left the graph meanwhile.
#pragma once

#include <cstddef>
#include <cstdint>

#include "nodes/NodePtr.h"

class TLockManager;

enum class LockKind { Read, ChildWrite, Write };

struct TOperationLock {
  uint32_t fReaders = 0;
  uint32_t fLocksBelow = 0;    // of any kind, on nodes below this one
  uint32_t fChildWriters = 0;  // they add or remove children
  uint32_t fSyncSuspensions = 0;
  const TLockManager* fWriter = nullptr;  // there is at most one

  bool IsHeld() const { return fReaders || fChildWriters || fWriter; }
  uint32_t Sum() const { return fReaders + fLocksBelow + fChildWriters + (fWriter ? 1 : 0); }
};

// Holds the one lock under which all of this is read and changed, so that a decision over several
// nodes is one step. Under it only a node's info lock is taken. References to nodes that were
// taken under it are dropped after it.
class TOperationLockMonitor {
 public:
  TOperationLockMonitor();
  ~TOperationLockMonitor();
  TOperationLockMonitor(const TOperationLockMonitor&) = delete;
  TOperationLockMonitor& operator=(const TOperationLockMonitor&) = delete;

  TOperationLock Of(const TNode& node) const;
  // Whether the test is true for the lock of a folder above.
  template <class Test>
  bool IsAnyAbove(const TNode& node, const Test& test) {
    const TNode* above = Above(node);
    while (above && !test(Of(*above))) above = Above(*above);
    return above != nullptr;
  }

  // These two ask nothing. The manager counts only for a writer.
  void Add(const TNodePtr& node, LockKind kind, const TLockManager* manager) {
    Change(node, kind, 1, manager);
  }
  void Remove(const TNodePtr& node, LockKind kind) {
    Change(node, kind, static_cast<uint32_t>(-1), nullptr);
  }

  // The node and its children are not synchronised until each suspension is taken back.
  void SuspendSynching(const TNodePtr& node);
  void ResumeSynching(const TNodePtr& node);

  // The node has another parent now, on which its locks, and those below it, are counted from now.
  void FollowToParent(const TNodePtr& node, const TNodePtr& parent);

  static size_t EntryCount();  // 0 when nothing is held

 private:
  struct Entry;
  struct Entries;
  static Entries& All();

  const TNode* Above(const TNode& node);
  Entry& EntryOf(const TNodePtr& node);
  void Change(const TNodePtr& node, LockKind kind, uint32_t difference, const TLockManager* writer);
  void ChangeAbove(const Entry& entry, uint32_t difference);
  void RemoveIfEmpty(const Entry& entry);

  TNodePtrs fNodes;  // to be dropped after the lock
};
