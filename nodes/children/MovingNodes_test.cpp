/*
 * Renames items on the disk and lets the graph follow, to check that a moved node stays the same
 * node along with what lies below it. `Move` plays a whole operation with its locks. `Follow` is
 * the graph's half alone, so that a test can put a look-up or a listing between the rename and the
 * move. The events that MoveToParent collects reach clients only once `Follow` sends them.
 */
#include <gmock/gmock.h>

#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/OperationLock.h"
#include "nodes/children/ChildrenList.h"
#include "tests/NodeClient.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

class MovingNodes : public GraphTest {
 protected:
  // As an operation does: first on the disk, then in the graph, with all three nodes locked. That
  // keeps listings out, except of a folder that was not listed lately.
  TNodePtr Move(const TNodePtr& node, const std::string& to) {
    // Collected before the rename: afterwards GetParent would answer the new folder, and the locks
    // have to come off the same nodes that they were put on.
    const TNodePtrs locked{node, node->GetParent(), Node(std::filesystem::path(to).parent_path())};
    for (const TNodePtr& each : locked) {
      // Listed before it is locked, because a lock does not keep out the listing of a folder that
      // was not listed lately.
      Sync(each);
      TOperationLockMonitor().Add(each, LockKind::ChildWrite, nullptr);
    }
    Settle();  // a listing that had begun
    std::filesystem::rename(node->Path().Str(), At(to));
    const TNodePtr target = Follow(node, to);
    for (const TNodePtr& each : locked) TOperationLockMonitor().Remove(each, LockKind::ChildWrite);
    return target;
  }
  TNodePtr Follow(const TNodePtr& node, const std::string& to) {
    TNodeEventPtrs events;
    const TNodePtr folder = Node(std::filesystem::path(to).parent_path());
    const TNodePtr target = node->MoveToParent(folder, Record(to), events);
    events.SendNotifications();
    return target;
  }
};

TEST_F(MovingNodes, ANodeGoesAlongWithAllBelowIt) {
  const TNodePtr folder = FolderNode("from/a");
  const TNodePtr inner = FileNode("from/a/inner");
  Folder("to");
  NodeClient client;
  client.Observe(Node("from"));
  client.Observe(Node("to"));
  client.Observe(folder, kNotifySelf);
  Settle();
  client.Take();

  // Getting the same node back shows that it was moved and not made anew. The inner file was not
  // moved by itself, yet its path has to change too.
  EXPECT_EQ(Move(folder, "to/b"), folder);
  EXPECT_EQ(Node("to/b"), folder);
  EXPECT_EQ(Node("to/b/inner"), inner);
  EXPECT_EQ(inner->Path(), Text(At("to/b/inner")));
  EXPECT_THAT(Children(Node("from")), IsEmpty());
  EXPECT_THAT(client.Take(),
              IsSupersetOf({SeenEvent{kEventChildDeleted, folder},
                            SeenEvent{kEventChildAdded, folder}, SeenEvent{kEventMoved, folder}}));
}

TEST_F(MovingNodes, LocksAreCountedOnTheNewFolders) {
  const TNodePtr file = FileNode("from/a");
  Folder("to");
  // The lock is on the file but counts for the folders above it, so the move has to take the count
  // from one folder to the other. Otherwise "from" would stay busy, and the removal below would
  // leave an entry behind.
  TOperationLockMonitor().Add(file, LockKind::Read, nullptr);
  Move(file, "to/a");
  EXPECT_FALSE(Node("from")->BeingOperatedOn(/*includeBelow=*/true));
  EXPECT_TRUE(Node("to")->BeingOperatedOn(/*includeBelow=*/true));
  TOperationLockMonitor().Remove(file, LockKind::Read);
  EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u);
}

TEST_F(MovingNodes, AListingMayHaveBeenQuicker) {
  const TNodePtr file = FileNode("from/a");
  Folder("to");
  // Renamed without locks and without telling the graph: the look-up then makes a second node for
  // the item, while `file` is still a child of "from".
  std::filesystem::rename(At("from/a"), At("to/a"));
  const TNodePtr found = Node("to/a");
  // MoveToParent finds the second node in "to", takes it out and puts `file` in its place, so that
  // the item ends up with one node.
  EXPECT_EQ(Follow(file, "to/a"), file);
  EXPECT_TRUE(found->IsRemoved());
  EXPECT_THAT(Node("to")->CopyChildren(), ElementsAre(file));

  std::filesystem::rename(At("to/a"), At("from/a"));
  // Now the listing comes first and removes `file`, as its item has left "to". A removed node
  // cannot be moved, so MoveToParent answers the child of "from" that it finds or creates there.
  Sync(Node("to"));
  ASSERT_TRUE(file->IsRemoved());
  const TNodePtr target = Follow(file, "from/a");
  EXPECT_EQ(target, Node("from/a"));
  EXPECT_THAT(Node("from")->CopyChildren(), ElementsAre(target));
}

}  // namespace
