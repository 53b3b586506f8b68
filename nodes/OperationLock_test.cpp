/*
 * Exercises the count of operation locks on bare virtual nodes. A lock added on a node raises the
 * count of the folders above it, and removing it lowers the count again. Each call goes through a
 * fresh TOperationLockMonitor, yet all of them work on the same entries, so a test must give back
 * what it adds or the next count of entries is off.
 */
#include "nodes/OperationLock.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "nodes/Node.h"

namespace {

TNodePtr Folder(const TNodePtr& parent) {
  return TNode::CreateNode(parent, std::make_shared<TFSInfo>(FSInfoVirtualType::Places, "folder",
                                                             nullptr, TCatalogInfo{}));
}

uint32_t ReadersBelow(const TNodePtr& node) {
  return TOperationLockMonitor().Of(*node).fLocksBelow;
}

TEST(OperationLock, CountsOnEachFolderAbove) {
  const TNodePtr top = Folder(nullptr), folder = Folder(top), item = Folder(folder);
  TOperationLockMonitor().Add(item, LockKind::Read, nullptr);
  TOperationLockMonitor().Add(item, LockKind::ChildWrite, nullptr);
  // Both kinds count, the read and the child write, and not just for the direct parent.
  EXPECT_EQ(ReadersBelow(folder), 2u);
  EXPECT_EQ(ReadersBelow(top), 2u);
  TOperationLockMonitor().Remove(item, LockKind::Read);
  EXPECT_EQ(ReadersBelow(top), 1u);
  TOperationLockMonitor().Remove(item, LockKind::ChildWrite);
  EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u);
}

TEST(OperationLock, ASuspensionOutlastsTheLocks) {
  const TNodePtr folder = Folder(nullptr);
  TOperationLockMonitor().Add(folder, LockKind::Read, nullptr);
  TOperationLockMonitor().SuspendSynching(folder);
  TOperationLockMonitor().Remove(folder, LockKind::Read);
  // The entry outlives its last lock while synching is suspended; resuming drops it.
  EXPECT_TRUE(folder->SynchingSuspended());
  TOperationLockMonitor().ResumeSynching(folder);
  EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u);
}

// Nodes move and leave the graph while locks on them, above and below them come and go.
TEST(OperationLock, NoneIsLeftWhateverMovedMeanwhile) {
  std::mt19937 random(1);
  const auto pick = [&](const auto& items) { return random() % items.size(); };
  for (int run = 0; run < 200; ++run) {
    std::vector<TNodePtr> nodes = {Folder(nullptr)};
    for (int i = 0; i < 12; ++i) nodes.push_back(Folder(nodes[pick(nodes)]));
    std::vector<TNodePtr> locked;
    std::set<TNodePtr> removed;
    for (int step = 0; step < 100; ++step) {
      const TNodePtr node = nodes[pick(nodes)];
      const TNodePtr other = nodes[pick(nodes)];
      switch (random() % 5) {
        case 0:
        case 1:
          TOperationLockMonitor().Add(node, LockKind::Read, nullptr);
          locked.push_back(node);
          break;
        case 2:
          if (locked.empty()) break;
          // Brings a random lock to the end, where it can be popped. A node locked twice is in the
          // list twice.
          std::swap(locked[pick(locked)], locked.back());
          TOperationLockMonitor().Remove(locked.back(), LockKind::Read);
          locked.pop_back();
          break;
        case 3:
          // A move must not put a node below itself, and a node without a parent stays where it
          // is.
          if (other == node || other->IsChildOf(node) || !node->GetParent()) break;
          if (removed.contains(other)) break;
          node->SetParent(other);
          TOperationLockMonitor().FollowToParent(node, other);
          break;
        case 4:
          // Collects the whole branch before any parent is cleared, since IsChildOf needs the
          // links that the next loop cuts.
          for (const TNodePtr& below : nodes)
            if (below == node || below->IsChildOf(node)) removed.insert(below);
          for (const TNodePtr& gone : removed) gone->SetParent(nullptr);
          break;
      }
    }
    for (const TNodePtr& node : locked) TOperationLockMonitor().Remove(node, LockKind::Read);
    ASSERT_EQ(TOperationLockMonitor::EntryCount(), 0u);
  }
}

}  // namespace
