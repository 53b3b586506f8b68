/*
 * Checks how nodes leave the graph, alone, as a tree or through their parent's list, and what is
 * reported of it. Some tests collect the events of a removal in fEvents, and Events turns them
 * into short strings, so that the order of the reports can be compared. Others look at what stays,
 * such as virtual nodes and observed folders, or at a node that moves while another thread removes
 * it.
 */
#include <gmock/gmock.h>

#include <thread>

#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "tests/NodeClient.h"

namespace {

using testing::ElementsAre;

class NodeRemovalTest : public GraphTest {
 protected:
  // "folder-child" for a child's deletion, "child" for a node's own.
  Names Events() const {
    Names events;
    for (const TNodeEventPtrs::Entry& event : fEvents.Entries()) {
      // An event sent to the node itself tells of its own end; one sent to another node tells that
      // folder of a lost child. So removing "top/a" gives "top-a" and then "a".
      EXPECT_EQ(event.kind, event.to == event.node ? kEventDeleted : kEventChildDeleted);
      const std::string folder = event.to == event.node ? "" : event.to->Name().Str() + "-";
      events.push_back(folder + event.node->Name().Str());
    }
    return events;
  }

  TNodeEventPtrs fEvents;
};

TEST_F(NodeRemovalTest, ANodeIsRemovedOnce) {
  const TNodePtr file = FileNode("top/a");
  file->RemoveSelf(&fEvents);
  file->RemoveSelf(&fEvents);
  EXPECT_THAT(Events(), ElementsAre("top-a", "a"));
  EXPECT_EQ(file->Validate(), kStatusNoItem);
  EXPECT_FALSE(file->GetParent());
  EXPECT_TRUE(Node("top")->CopyChildren().empty());
}

// The super root may refuse a volume that is shown in the folder above its mount point.
TEST_F(NodeRemovalTest, ObserversHearOfAChildThatAnotherListRefuses) {
  const TNodePtr child = FileNode("top/a");
  NodeClient client;
  client.Observe(Node("top"));
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted));
  TNode::DiscardCandidates({child});
  EXPECT_TRUE(client.WaitFor(kEventChildDeleted, child));
}

TEST_F(NodeRemovalTest, ATreeGoesFromItsLastLeafUp) {
  FileNode("top/tree/a");
  FileNode("top/tree/b/c");
  Node("top/tree")->Remove(/*removeStoreProperties=*/false, &fEvents);
  // Children go from last to first, and each folder after its content: "c" goes before "b", "b"
  // before "a", and "tree" is last.
  EXPECT_THAT(Events(), ElementsAre("b-c", "c", "tree-b", "b", "tree-a", "a", "top-tree", "tree"));
}

TEST_F(NodeRemovalTest, AVirtualNodeStaysValid) {
  const TNodePtr tags =
      TNode::CreateNode({}, std::make_shared<TFSInfo>(FSInfoVirtualType::AllTags));
  TNodePtr tag = TNode::CreateNode(tags, std::make_shared<TFSInfo>("Work", 0, 0));
  tags->AddChild(tag);
  tag->RemoveSelf(nullptr);
  EXPECT_TRUE(tags->CopyChildren().empty());
  EXPECT_EQ(tag->Validate(), kStatusOK);
}

TEST_F(NodeRemovalTest, LinksThatLeadToEachOtherAreFreed) {
  std::filesystem::create_symlink("b", At("a"));
  std::filesystem::create_symlink("a", At("b"));
  // Each link's node now refers to the other, and neither could be freed if removal did not clear
  // the targets.
  Node("a")->SetAliasTarget(Node("b"), /*notify=*/false);
  Node("b")->SetAliasTarget(Node("a"), /*notify=*/false);
  const TNodePtr a = Node("a"), b = Node("b");
  EXPECT_TRUE(Node()->RemoveAllChildren({}, nullptr));
  EXPECT_FALSE(a->GetAliasTarget());
  EXPECT_FALSE(b->GetAliasTarget());
}

TEST_F(NodeRemovalTest, ObservedFoldersCanBeSpared) {
  const TNodePtr kept = FileNode("above/observed/kept");
  const TNodePtr lost = FileNode("above/other/lost");
  NodeClient client;
  client.Observe(kept->GetParent());
  Settle();
  EXPECT_THAT(Node()->RecursiveChildrenAndSelf(/*observedOnly=*/false),
              ElementsAre(Node(), Node("above"), kept->GetParent(), lost->GetParent()));
  EXPECT_THAT(Node()->RecursiveChildrenAndSelf(/*observedOnly=*/true),
              ElementsAre(kept->GetParent()));

  // The result is false because something stays: the observed folder with its child, and "above",
  // since it holds them. The folder "other" goes.
  EXPECT_FALSE(Node()->RemoveAllChildren({.sparesObservedFolders = true}, nullptr));
  EXPECT_EQ(kept->Path(), Text(At("above/observed/kept")));
  EXPECT_TRUE(lost->IsRemoved());
}

TEST_F(NodeRemovalTest, ANodeThatMovesMeanwhileLeavesItsNewParent) {
  const TNodePtr file = FileNode("from/a");
  const TNodePtr from = file->GetParent(), to = FolderNode("to");
  // Declared outside the block, since a join before the locks are released could wait forever.
  std::jthread remover;
  {
    // Holding both lists stalls the remover, so that the move can fall in the middle of its
    // removal. The mutexes are recursive, so the calls below can lock them again.
    const std::scoped_lock both(from->GetChildrenList()->Mutex(), to->GetChildrenList()->Mutex());
    std::atomic<bool> hasStarted = false;
    remover = std::jthread([&, file] {
      hasStarted = true;
      file->RemoveSelf(nullptr);
    });
    while (!hasStarted) std::this_thread::yield();
    for (int i = 0; i < 1000; ++i) std::this_thread::yield();  // lets it read the old parent
    from->GetChildrenList()->RemoveChild(file);
    to->GetChildrenList()->AddNewChildren({file}, /*setParent=*/true);
  }
  remover.join();
  EXPECT_TRUE(to->CopyChildren().empty());
}

}  // namespace
