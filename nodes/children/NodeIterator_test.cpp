#include "nodes/children/NodeIterator.h"

#include <gmock/gmock.h>

#include "events/tasks/NodeRequest.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/LookupOptions.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

using NodeIteratorTest = GraphTest;

TEST_F(NodeIteratorTest, WithoutARequestTheFolderIsListedFirst) {
  File("a");
  File(".hidden");
  const auto visible = Node()->NewNodeIterator(nullptr, kIterateVisibleOnly);
  EXPECT_TRUE(visible->IsPopulated());
  EXPECT_EQ(visible->First(), Node("a"));
  EXPECT_FALSE(visible->Next());
  EXPECT_THAT(Children(Node()), UnorderedElementsAre("a", ".hidden"));
  EXPECT_FALSE(Node("a")->NewNodeIterator(nullptr, kNoOptions));
}

TEST_F(NodeIteratorTest, WithARequestItShowsWhatIsKnownAndTheListingFollows) {
  const TNodePtr known = FileNode("known");
  File("unknown");
  const TNodePtr folder = Node();
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  // While this block holds the queue, the listing cannot begin.
  folder->GetVolumeInfo()->GetSynchingRuvoQueue()->sync([&] {
    const auto iterator = folder->NewNodeIterator(request->AsHandle(), kNoOptions);
    EXPECT_FALSE(iterator->IsPopulated());
    EXPECT_EQ(iterator->Count(), 1u);
  });
  Settle();
  EXPECT_TRUE(folder->IsPopulated());
  EXPECT_EQ(folder->CopyChildren().size(), 2u);
}

TEST_F(NodeIteratorTest, ARemovedChildIsPassedOverButKeepsItsIndex) {
  File("a");
  File("b");
  const auto iterator = Node()->NewNodeIterator(nullptr, kNoOptions);
  const TNodePtr first = iterator->First();
  first->RemoveSelf(nullptr);
  EXPECT_EQ(iterator->First(), iterator->AtIndex(1));
  EXPECT_EQ(iterator->AtIndex(0), first);
  EXPECT_FALSE(iterator->AtIndex(2));
}

TEST_F(NodeIteratorTest, AStoredOrderGoesByIndexAndThenByName) {
  const TNodePtr places = TNode::GetPlacesNode();
  ASSERT_TRUE(TNode::GetPlacesFileList());
  Children(places);
  TNodePtr proxy;
  for (const char* name : {"b", "c", "a"})
    ASSERT_EQ(places->CreateNewVirtualChildProxy(FolderNode(name), 0, proxy, nullptr), kStatusOK);
  Settle();
  Sync(places);
  Names names = Children(places);
  names.resize(3);
  EXPECT_THAT(names, ElementsAre("a", "c", "b"));

  for (const TNodePtr& child : places->CopyChildren()) child->GetFSInfo()->SetIndex(0);
  EXPECT_TRUE(std::ranges::is_sorted(Children(places)));
}

}  // namespace
