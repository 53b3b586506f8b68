/*
 * Drives the children list of one virtual container of kind QueryHits, filled with two sorts of
 * hits: metadata items of files, and index entries known by an identifier and a bundle. The
 * fixture makes the container anew for each test, and its helpers lead from a key to an item, from
 * the item to a node and from the node into the list. The tests look hits up, remove them, merge
 * new ones in and read their paths.
 */
#include <gmock/gmock.h>

#include "fsinfo/metadata/PwItemRecord.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class HitListTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    fHits = TNode::CreateNode(
        {}, std::make_shared<TFSInfo>(FSInfoVirtualType::QueryHits, "hits", nullptr,
                                      TCatalogInfo{.fIsContainer = true}));
  }
  TChildrenList& List() const { return *fHits->GetChildrenList(); }

  TRef<PwItemRef> ItemOf(const std::string& name) const {
    File(name);
    return PwItemCreateWithURL(URL(name).get());
  }
  static TRef<RzSearchableItem*> Entry(QkStringRef identifier, QkStringRef bundle = "mail"_qk) {
    return RzSearchableItem::with(identifier, bundle, nullptr);
  }
  TNodePtr Hit(const auto& item) const {
    return TNode::CreateNode(fHits, std::make_shared<TFSInfo>(TPwItemRecord::Make(item.get())));
  }
  // at(0) throws when the list reports nothing as added, so a hit that was not taken ends the test
  // here instead of passing on as an empty node.
  TNodePtr Add(const auto& item) const {
    return List().AddNewChildren({Hit(item)}, /*setParent=*/false).added.at(0);
  }

  TNodePtr fHits;
};

TEST_F(HitListTest, TheLastSearchIsRememberedOnlyWhileItsAnswerHolds) {
  const TRef<PwItemRef> item = ItemOf("a");
  // The same item is asked for three times, and an answer kept from the call before would be wrong
  // both after the add and after the removal.
  EXPECT_FALSE(List().Find(item.get()));
  const TNodePtr hit = Add(item);
  EXPECT_EQ(List().Find(item.get()), hit);
  List().RemoveChild(hit);
  EXPECT_FALSE(List().Find(item.get()));
}

TEST_F(HitListTest, HitsAreFoundInTheOrderOfTheItemsAskedFor) {
  const std::vector items = {ItemOf("a"), ItemOf("b"), ItemOf("missing"), ItemOf("c")};
  // The hits go in as c, entry, a, b, so the expected a, b, c can only come from the order of the
  // question. "missing" has no hit and leaves no gap in the answer.
  const TNodePtr c = Add(items[3]), entry = Add(Entry("1"_qk)), a = Add(items[0]);
  const TNodePtr b = Add(items[1]);
  EXPECT_THAT(List().QueryHitsForItems(items), ElementsAre(a, b, c));
  // The entry is built by a second call, so identifier and bundle together have to lead to the
  // hit.
  EXPECT_EQ(List().Find(Entry("1"_qk).get()), entry);
  EXPECT_FALSE(List().Find(Entry("1"_qk, "notes"_qk).get()));
}

TEST_F(HitListTest, HitsAreRemovedByItemOrByTheIdentifiersOfOneBundle) {
  const std::vector items = {ItemOf("a")};
  const TNodePtr a = Add(items[0]), entry = Add(Entry("1"_qk));
  Add(ItemOf("b"));
  Add(Entry("1"_qk, "notes"_qk));
  Add(Entry(""_qk));
  // Five hits less the two that match leave three. The entry "1" of "notes" stays, because the
  // identifiers count for the one bundle named.
  EXPECT_THAT(List().RemoveQueryHits(items, "mail", {"1", ""}), UnorderedElementsAre(a, entry));
  EXPECT_EQ(List().ChildrenCount(), 3u);
}

TEST_F(HitListTest, MergingKeepsTheNodesOfHitsThatAreFoundAgain) {
  const TRef<PwItemRef> item = ItemOf("a");
  const TNodePtr kept = Add(item), lost = Add(ItemOf("b")), entry = Add(Entry("1"_qk));
  const TNodePtr otherEntry = Hit(Entry("2"_qk));

  // Hit(item) is a second node for an item that is already listed. The merge keeps the old node in
  // its place, takes the order of its argument, and returns the nodes that were not found again.
  EXPECT_THAT(List().MergeChildren({otherEntry, Hit(item)}), UnorderedElementsAre(lost, entry));
  EXPECT_THAT(List().CopyChildren(), ElementsAre(otherEntry, kept));
  EXPECT_EQ(kept->GetParent(), fHits);
  // Hit gave every node fHits when it was created, so it is the merge that has to detach the
  // dropped one.
  EXPECT_FALSE(lost->GetParent());
  EXPECT_EQ(List().ChildrenCount(), 2u);
}

TEST_F(HitListTest, AHitHasThePathOfItsItemAndAnIndexEntryNone) {
  const TNodePtr hit = Add(ItemOf("a"));
  EXPECT_EQ(hit->Path(), Text(At("a")));
  EXPECT_TRUE(QkEqual(hit->CopyURL().get(), URL("a").get()));
  EXPECT_EQ(Add(Entry("1"_qk))->GetPath().error, kStatusNotFound);
}

}  // namespace
