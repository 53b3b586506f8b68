/*
 * Checks the lock rules on a chain of three nodes, with two managers in the place of two
 * operations. A table covers which pairs of locks go together, further tests cover nesting, use
 * and suspension, and the last one lets threads lock and move nodes at random. After each test the
 * fixture makes sure that no entry is left in the monitor.
 */
#include "operations/LockManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <random>
#include <thread>

#include "nodes/Node.h"
#include "tamsket/Status.h"

namespace {

TNodePtr Folder(const TNodePtr& parent) {
  return TNode::CreateNode(parent, std::make_shared<TFSInfo>(FSInfoVirtualType::Places, "folder",
                                                             nullptr, TCatalogInfo{}));
}

class LockManagerTest : public testing::Test {
 protected:
  ~LockManagerTest() override {
    // The members are destroyed only after this body, so the locks have to go by hand before the
    // entries are counted.
    fOne.ReleaseLocks();
    fOther.ReleaseLocks();
    EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u);
  }

  // The order of the members matters: each node is the parent of the next, and the managers are
  // destroyed before the nodes.
  const TNodePtr fTop = Folder(nullptr);
  const TNodePtr fFolder = Folder(fTop);
  const TNodePtr fItem = Folder(fFolder);
  TLockManager fOne;
  TLockManager fOther;
};

// What `first` has locked, and what another operation then asks for.
TEST_F(LockManagerTest, ExcludesWhatWouldChangeTheSameItems) {
  enum Lock { Read, Write, Children };
  const auto acquire = [](TLockManager& manager, const TNodePtr& node, Lock lock) {
    if (lock == Read) return manager.AcquireReadLock(node);
    if (lock == Write) return manager.AcquireWriteLock(node);
    return manager.AcquireChildWriteLock(node, /*suspendsParent=*/false);
  };
  // The order of asking counts: a reader of the folder lets another read the item, but a reader of
  // the item keeps others from starting to read the folder. Adding children to the folder does not
  // disturb a reader of the item.
  const struct {
    TNodePtr first;
    Lock held;
    TNodePtr then;
    Lock wanted;
    bool isGranted;
  } kCases[] = {
      {fItem, Read, fItem, Read, true},
      {fItem, Read, fItem, Write, false},
      {fItem, Read, fItem, Children, false},
      {fItem, Read, fFolder, Read, false},
      {fItem, Read, fFolder, Write, false},
      {fItem, Read, fTop, Write, false},
      {fItem, Read, fFolder, Children, true},
      {fItem, Write, fItem, Read, false},
      {fItem, Write, fItem, Write, false},
      {fFolder, Write, fItem, Read, false},
      {fFolder, Write, fItem, Write, false},
      {fFolder, Write, fItem, Children, false},
      {fFolder, Read, fItem, Write, false},
      {fFolder, Read, fItem, Read, true},
      {fFolder, Children, fFolder, Children, true},
      {fFolder, Children, fFolder, Write, false},
      {fFolder, Children, fTop, Write, false},
      {fFolder, Children, fItem, Write, true},
  };
  for (const auto& each : kCases) {
    // Shows the index of the row in a failure. It needs `each` to be a reference into the array,
    // not a copy.
    SCOPED_TRACE(&each - kCases);
    EXPECT_EQ(acquire(fOne, each.first, each.held), kStatusOK);
    EXPECT_EQ(acquire(fOther, each.then, each.wanted),
              each.isGranted ? kStatusOK : kStatusLockRefused);
    // Without this the locks of one row would refuse those of the next.
    fOne.ReleaseLocks();
    fOther.ReleaseLocks();
  }
}

TEST_F(LockManagerTest, AnOperationMayLockInsideItsOwnFolderButNothingTwice) {
  EXPECT_EQ(fOne.AcquireWriteLock(fFolder), kStatusOK);
  EXPECT_EQ(fOne.AcquireWriteLock(fItem), kStatusOK);
  // The lock on the node itself refuses whoever holds it, unlike a writer above, which is let
  // through when it is the same operation.
  EXPECT_EQ(fOne.AcquireWriteLock(fItem), kStatusLockRefused);
  fOne.ReleaseLock(fItem);
  EXPECT_EQ(fOne.AcquireWriteLock(fItem), kStatusOK);
}

TEST_F(LockManagerTest, AFolderThatOnlyGetsItemsIsNotInUse) {
  EXPECT_EQ(fOne.AcquireChildWriteLock(fFolder, /*suspendsParent=*/false), kStatusOK);
  EXPECT_TRUE(fFolder->BeingOperatedOn(/*includeBelow=*/false));
  EXPECT_FALSE(fFolder->IsInUse());
  // The read lock is on the item, yet it is the folder above that comes into use by it.
  EXPECT_EQ(fOne.AcquireReadLock(fItem), kStatusOK);
  EXPECT_TRUE(fFolder->IsInUse());
}

TEST_F(LockManagerTest, SuspendsTheParentUntilAllIsReleased) {
  EXPECT_EQ(fOne.AcquireChildWriteLock(fFolder, /*suspendsParent=*/true), kStatusOK);
  EXPECT_TRUE(fTop->SynchingSuspended());
  EXPECT_FALSE(fFolder->SynchingSuspended());
  fOne.ReleaseLocks();
  EXPECT_FALSE(fTop->SynchingSuspended());
}

// Some of them move the nodes meanwhile.
TEST_F(LockManagerTest, ThreadsNeverHoldTheSameItemAndLeaveNoCount) {
  // Each node stands after its parent. A move picks the new parent from the lower indexes, so no
  // node can end up below itself.
  const TNodePtrs nodes = {fTop, fFolder, fItem, Folder(fFolder), Folder(fTop)};
  std::vector<std::atomic<int>> writers(nodes.size());
  std::vector<std::thread> threads;
  for (unsigned seed = 0; seed < 8; ++seed) {
    threads.emplace_back([&, seed] {
      std::mt19937 random(seed);
      for (int i = 0; i < 2000; ++i) {
        TLockManager manager;
        const size_t at = random() % nodes.size();
        const unsigned action = random() % 5;
        // The first node has nothing before it to move to, and `random() % 0` would be undefined,
        // so it takes a read lock instead.
        if (action == 0 && at > 0) {
          TOperationLockMonitor().FollowToParent(nodes[at], nodes[random() % at]);
        } else if (action < 3) {
          manager.AcquireReadLock(nodes[at]);
        } else if (manager.AcquireWriteLock(nodes[at]) == kStatusOK) {
          // The count before the increment must be 0, or another thread holds the same node for
          // writing. It is taken back before the manager releases the lock at the end of the
          // round.
          EXPECT_EQ(writers[at]++, 0);
          --writers[at];
        }
      }
    });
  }
  // The threads use the vectors above by reference, so they must have ended before those go. Their
  // managers are gone by then too, and the fixture's count can be 0.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
