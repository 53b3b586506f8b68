/*
 * Checks the nodes that stand for others: a proxy in front of one file or folder, with and without
 * a node, and a compound node made of several parts. The tests on events skip registration and
 * hand each event straight to the compound node through Tell, then compare what the observer
 * noted. The state of the folders in the graph matters as much as the events, since the compound
 * node reads it when it is made and again at each completion.
 */
#include "tamsket/objects/CustomNodes.h"

#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/objects/NotingObserver.h"
#include "tamsket/objects/NodeIterator.h"

namespace {

using testing::EndsWith;

class CustomNodeTest : public GraphTest {
 protected:
  // The list begins with a null, so each test also shows that nulls are dropped. If the null were
  // kept, the second entry would be the first part and the URL test below would fail.
  static TRef<WvVKNode*> Compound(const TNodePtrs& parts) {
    WvNode::List objects = {nullptr};
    for (const TNodePtr& part : parts) objects.push_back(WvNodeFromTNode(part));
    return TAutoRef(new WvCompoundNode(objects));
  }
};

TEST_F(CustomNodeTest, AProxyAnswersForItsNodeButKeepsAPlaceOfItsOwn) {
  File("d/.file", "12345");
  const TRef<WvNode*> file = WvNodeFromTNode(Node("d/.file"));
  const TRef<WvVKNode*> proxy = TAutoRef(new _WvProxyNode(file));
  EXPECT_EQ(TString(proxy->fileName()), ".file");
  EXPECT_EQ(proxy->propertyAsNumber(prLogicalSize)->int64Value(), 5);
  EXPECT_FALSE(proxy->isFolder());
  EXPECT_EQ(proxy->source(), file);
  // Visibility and parent are not taken from the node: the file has a parent and a name with a
  // leading dot, yet its proxy is visible and has no parent.
  EXPECT_TRUE(proxy->isVisible());
  EXPECT_FALSE(proxy->parent());
  EXPECT_THAT(proxy->debugDescription(), EndsWith(", proxy for " + file->debugDescription()));

  const TRef<WvVKNode*> ofFolder = TAutoRef(new _WvProxyNode(file->parent()));
  const auto children =
      WvNodeIterator::iteratorForWvNode(ofFolder.get(), /*includeInvisible=*/true);
  EXPECT_EQ(children->first(), file);
}

TEST_F(CustomNodeTest, AProxyWithoutANodeAnswersNothing) {
  const TRef<WvVKNode*> proxy = TAutoRef(new _WvProxyNode(nullptr));
  EXPECT_FALSE(proxy->fileURL());
  EXPECT_FALSE(proxy->isFolder());
  // With all bits asked for, 0 shows that not one is reported.
  EXPECT_EQ(proxy->nodeIs(~0ull), 0);
  EXPECT_FALSE(proxy->source());
  // The iterator itself is null here, so a caller has to check it before calling first().
  EXPECT_FALSE(proxy->iteratorIncludingInvisibleItems(/*includeInvisible=*/true,
                                                      /*synchronous=*/true));
  EXPECT_THAT(proxy->debugDescription(), EndsWith(", proxy for (null)"));
  proxy->inlineProgressCancel();
}

TEST_F(CustomNodeTest, ACompoundNodeShowsTheChildrenOfItsParts) {
  File("a/1");
  File("b/2");
  const TRef<WvVKNode*> compound = Compound({Node("a"), Node("b")});
  const auto children =
      WvNodeIterator::iteratorForWvNode(compound.get(), /*includeInvisible=*/true);
  EXPECT_EQ(TString(children->first()->fileName()), "1");
  // The step from 1 to 2 crosses from the first part to the second.
  EXPECT_EQ(TString(children->next()->fileName()), "2");
  EXPECT_EQ(TString(compound->fileURL()->path()), Text(At("b")));
  EXPECT_FALSE(Compound({Node("a")})->fileURL());

  // The file is made after both folders were listed, so only the synchronization below can bring
  // it in. The lookup at the end does not synchronize, and so cannot add the child by itself.
  File("a/3");
  TNodeEventPtrs events;
  compound->synchronizeChildren(static_cast<uint32_t>(kSyncPopulate), events);
  EXPECT_TRUE(Node("a")->FindChildButDontSynchronize("3"));
}

TEST_F(CustomNodeTest, ACompoundNodePassesOnlyTheEventsOfChildren) {
  const TNodePtr part = FolderNode("part");
  const TNodePtr child = FileNode("part/child");
  // The part is listed before the compound node is made, so nothing is awaited and the deletion
  // below is not taken for the end of a listing.
  Sync(part);
  const TRef<WvVKNode*> compound = Compound({part});
  NotingObserver observer;
  for (const NodeEventKind kind : {kEventDeleted, kEventPropertyChanged})
    Tell(compound, kind, part, observer);
  for (const NodeEventKind kind : {kEventChildAdded, kEventChildPropertyChanged})
    Tell(compound, kind, child, observer);
  EXPECT_EQ(observer.calls, (Names{"added child", "child renamed child"}));
}

TEST_F(CustomNodeTest, ACompoundNodeIsListedOnceAllOfItsFoldersAre) {
  const TNodePtr first = FolderNode("first");
  const TNodePtr second = FolderNode("second");
  const TNodePtr early = FolderNode("early");
  const TRef<WvVKNode*> compound = Compound({FileNode("file"), first, early, second});
  // It was unpopulated when the compound node was made, so it is on the waiting list. The
  // completion of first removes it too, which leaves only second.
  Sync(early);  // before anybody observes it

  const auto observer = std::make_shared<NotingObserver>();
  Tell(compound, kEventSyncCompleted, first, *observer);
  EXPECT_EQ(observer->calls, Names{});
  Tell(compound, kEventSyncCompleted, second, *observer);
  EXPECT_EQ(observer->calls, Names{"listed WvCompoundNode"});
}

TEST_F(CustomNodeTest, ACompoundNodeWaitsForNoFolderThatIsGone) {
  const TNodePtr listed = FolderNode("listed");
  const TNodePtr gone = FolderNode("gone");
  const TNodePtr lost = FolderNode("lost");
  const TRef<WvVKNode*> compound = Compound({listed, gone, lost});
  NotingObserver observer;
  // Removed without an event. The completion of listed takes out both listed and lost, and gone is
  // still awaited.
  lost->Remove(/*removeStoreProperties=*/false, nullptr);
  Tell(compound, kEventSyncCompleted, listed, observer);
  EXPECT_EQ(observer.calls, Names{});
  // The deletion of gone empties the list and is reported as the end. That of listed then finds
  // nothing awaited and adds no second call.
  for (const TNodePtr& part : {gone, listed}) Tell(compound, kEventDeleted, part, observer);
  EXPECT_EQ(observer.calls, Names{"listed WvCompoundNode"});
}

TEST_F(CustomNodeTest, ACompoundNodeBeginsToBeListedOnce) {
  struct Starts : _WvNullObserver {
    void nodeOpenSyncStarted(WvNode* node) override { nodes.emplace_back(node); }
    WvNode::List nodes;
  } starts;
  const TNodePtrs parts = {FolderNode("a"), FolderNode("b")};
  const TRef<WvVKNode*> compound = Compound(parts);
  // Both parts start, but the client gets one call, and with the compound node rather than a part.
  for (const TNodePtr& part : parts) Tell(compound, kEventSyncStarted, part, starts);
  EXPECT_EQ(starts.nodes, WvNode::List{compound});
}

}  // namespace
