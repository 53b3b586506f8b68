/*
 * Checks the child list of one folder against real files: its order, its lookups, and which
 * children it takes, refuses or drops. A test makes files, wraps them in candidate nodes that are
 * not yet in the list, adds them and compares the names in stored order. New children wait
 * unsorted at the end of the list until a later step merges them, so the point at which the order
 * is read matters. The disk and the nodes are changed separately, which lets a test rename a file
 * with or without telling its node.
 */
#include "nodes/children/ChildrenList.h"

#include <gmock/gmock.h>

#include <thread>

#include "nodes/GraphTest.h"
#include "nodes/children/RecordOrder.h"
#include "tests/FakeSources.h"
#include "tests/PlaceholderFile.h"

namespace {

using testing::ElementsAre;

class ChildrenListTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    fFolder = Node();
  }
  TChildrenList& List() const { return *fFolder->GetChildrenList(); }

  // A node for a file, which is made if need be. It is not in the list.
  TNodePtr Candidate(const std::string& name) const {
    if (!std::filesystem::exists(At(name))) File(name);
    return TNode::CreateNode(fFolder, Listed(name));
  }
  // Returns just the nodes that the list took, in its `added` answer. A refused candidate is
  // missing, so an index into the result fits the names only if all were taken.
  TNodePtrs Add(const Names& names) const {
    TNodePtrs candidates;
    for (const std::string& name : names) candidates.push_back(Candidate(name));
    return List().AddNewChildren(candidates, /*setParent=*/true).added;
  }
  // The file moves first, while the child still bears the old name that leads to it. SetFSInfo
  // then gives the child its new name.
  void Rename(const TNodePtr& child, const std::string& name) const {
    std::filesystem::rename(At(child->Name().Str()), At(name));
    child->SetFSInfo(Listed(name), /*keepProviderItem=*/false);
  }
  // Joins the names as they are stored, without sorting first. With names of one letter, "fbd"
  // reads as three children.
  std::string Order() const {
    std::string order;
    for (const TNodePtr& child : List().CopyChildren()) order += child->Name().Str();
    return order;
  }

  TNodePtr fFolder;
};

TEST_F(ChildrenListTest, NewChildrenStandAtTheEndUntilASearchMergesThem) {
  Add({"f", "b", "d"});
  EXPECT_EQ(Order(), "fbd");
  // The second batch finds f, b, d already sorted to b, d, f and stands behind them as it was
  // given: "bdf" + "gaec". The search for "c" then merges both parts.
  Add({"g", "a", "e", "c"});
  EXPECT_EQ(Order(), "bdfgaec");
  EXPECT_TRUE(List().Find(Text("c")));
  EXPECT_EQ(Order(), "abcdefg");
  EXPECT_FALSE(List().Find(Text("cc")));
  EXPECT_EQ(List().ChildrenCount(), 7u);
}

TEST_F(ChildrenListTest, TwoChildrenAreNotSortedForSeveralLookups) {
  Add({"b", "a"});
  // The argument is the number of lookups to come. For two children and two lookups the list stays
  // "ba".
  List().SortListIfNeeded(2);
  EXPECT_EQ(Order(), "ba");
}

TEST_F(ChildrenListTest, RemovingKeepsTheOrderOfTheSortedPartAndTheRest) {
  const TNodePtrs first = Add({"a", "c", "e", "g"});
  const TNodePtrs later = Add({"f", "d", "b"});
  // The list is "aceg" + "fdb" here. The answer comes in list order, c before d, though d was
  // asked for first, and "x", which is not in the list, is left out.
  EXPECT_THAT(List().RemoveChildren({later[1], first[1], Candidate("x")}),
              ElementsAre(first[1], later[1]));
  EXPECT_TRUE(List().RemoveChild(first[0]));
  EXPECT_FALSE(List().RemoveChild(first[0]));
  EXPECT_FALSE(first[0]->GetParent());
  EXPECT_EQ(Order(), "egfb");
  List().SortListIfNeeded();
  EXPECT_EQ(Order(), "befg");
}

// Both names lead to one file, so the identifier alone cannot tell the children apart; the name
// must count too.
TEST_F(ChildrenListTest, AnItemGetsOneNodeForEachOfItsNames) {
  File("a");
  std::filesystem::create_hard_link(At("a"), At("b"));
  const TNodePtrs children = Add({"a", "b"});
  const uint32_t generation = List().GenerationCount();

  const TNodePtr second = Candidate("b");
  // Starts as true so that the false below must come from the call.
  bool isNew = true;
  EXPECT_EQ(List().AddNewChild(second, isNew), children[1]);
  EXPECT_FALSE(isNew);
  EXPECT_FALSE(second->GetParent());
  // Adding a child that is already in the list must not cost it its parent, as it does the
  // rejected twin above.
  EXPECT_EQ(List().AddNewChild(children[1], isNew), children[1]);
  EXPECT_EQ(children[1]->GetParent(), fFolder);
  EXPECT_EQ(Order(), "ab");
  EXPECT_EQ(List().GenerationCount(), generation);
}

TEST_F(ChildrenListTest, ARecordThatWasNeverFetchedIsComparedWithoutTheDisk) {
  File("a");
  const TNodePtr child = TNode::CreateNode(fFolder, NeverFetched("a"), fFolder->GetVolumeInfo());
  List().AddNewChildren({child}, /*setParent=*/true);
  EXPECT_EQ(List().Find(*Record("a")), child);
  // Zero means that the identifier is still not known, so neither adding nor finding has fetched
  // it.
  EXPECT_EQ(KnownObjectIdentifier(*child->GetFSInfo()), 0u);
}

TEST_F(ChildrenListTest, ARemovedChildNeverMatchesAndARemovedFolderTakesNone) {
  // The child is marked but stays in the list, so a search has to pass over it and a new "a" may
  // join beside it.
  Add({"a"})[0]->MarkRemoved();
  EXPECT_FALSE(List().Find(Text("a")));
  const TNodePtrs again = Add({"a"});
  ASSERT_EQ(again.size(), 1u);
  EXPECT_EQ(List().Find(Text("a")), again[0]);

  const TNodePtr late = Candidate("b");
  fFolder->RemoveSelf(nullptr);
  EXPECT_THAT(List().AddNewChildren({late}, /*setParent=*/true).refused, ElementsAre(late));
  List().ReplaceChildrenWith({late}, /*sorted=*/true);
  // Both nodes named "a" are still there: the removed folder has neither taken "b" nor let its
  // children be replaced.
  EXPECT_EQ(Order(), "aa");
}

TEST_F(ChildrenListTest, AListingRemovesOnlyChildrenThatItCouldHaveSeen) {
  const TNodePtrs old = Add({"a", "b", "c"});
  // Marks the moment of the listing. What joins or is renamed after it cannot be judged by that
  // listing.
  const uint32_t listedAt = List().GenerationCount();
  const TNodePtr joined = Add({"d"})[0];
  Rename(old[1], "e");

  const TNodePtr twin = Candidate("d");
  const TNodePtr fresh = Candidate("f");
  // Three children are reported as gone, but only "a" goes: "b" has become "e" since, and "d"
  // joined later. The twin of "d" is refused because its name is taken, and "f" joins, which
  // leaves c, d, e, f.
  const TChildrenList::Change change =
      List().Apply({old[0], old[1], joined}, {twin, fresh}, listedAt);
  EXPECT_THAT(change.removed, ElementsAre(old[0]));
  EXPECT_THAT(change.added, ElementsAre(fresh));
  EXPECT_THAT(change.refused, ElementsAre(twin));
  EXPECT_TRUE(old[0]->IsRemoved());
  EXPECT_EQ(Order(), "cdef");
}

TEST_F(ChildrenListTest, ClearingLeavesThePublishedCountsAlone) {
  const TNodePtrs children = Add({"a", "b"});
  const uint32_t generation = List().GenerationCount();
  EXPECT_EQ(List().Clear(), children);
  EXPECT_FALSE(children[0]->GetParent());
  EXPECT_EQ(List().ChildrenCount(), 0u);
  // The published count keeps its 2 while the real count is 0, and the generation does not move
  // either.
  EXPECT_EQ(List().PublishedCount(), 2u);
  EXPECT_EQ(List().GenerationCount(), generation);
}

TEST_F(ChildrenListTest, ARenamedChildMovesToItsPlaceAtOnce) {
  const TNodePtr child = Add({"d", "b", "f", "h"})[0];
  List().SortListIfNeeded();
  // The moves go to the end, to the front, forward and back again. No sort is asked for in
  // between, so the rename itself must put the child in its place.
  for (const auto& [name, order] : {std::pair("z", "bfhz"), std::pair("a", "abfh"),
                                    std::pair("g", "bfgh"), std::pair("c", "bcfh")}) {
    Rename(child, name);
    EXPECT_EQ(Order(), order);
  }
}

TEST_F(ChildrenListTest, SearchesMissNoChildWhileOthersAreRenamed) {
  Names names;
  for (int i = 0; i < 200; ++i) names.push_back("m" + std::to_string(i));
  const TNodePtrs children = Add(names);
  // Written by the renamer and read by this thread, hence atomic.
  std::atomic<bool> isDone = false;
  std::thread renamer([&] {
    // Renames just the first 100 children, to names before or after all the "m" names, so they
    // keep crossing the part that is searched. Child 0, for example, ends as "a1900".
    for (size_t i = 0; i < 2000; ++i)
      Rename(children[i % 100], (i % 3 ? "a" : "z") + std::to_string(i));
    isDone = true;
  });
  for (size_t i = 0; !isDone; ++i) {
    // Forces a new sort now and then, so that sorting also meets renames in progress.
    if (i % 16 == 0) List().InvalidateSortOrder();
    EXPECT_EQ(List().Find(Text(names[100 + i % 100])), children[100 + i % 100]);
  }
  // The renamer uses locals of this test by reference, and the last check needs the final names,
  // so it must have ended first.
  renamer.join();
  for (const TNodePtr& child : children) EXPECT_EQ(List().Find(child->Name()), child);
}

TEST_F(ChildrenListTest, AChildIsRenamedOnlyWhenItsOldNameIsGone) {
  const TNodePtr child = Add({"a", "other"})[0];
  std::filesystem::create_hard_link(At("a"), At("link"));
  // "a" is still on the disk, so "link" is a second name and not a new one.
  EXPECT_FALSE(List().FindRenamedChild(*Record("link")));
  std::filesystem::remove(At("a"));
  EXPECT_EQ(List().FindRenamedChild(*Record("link")), child);

  // Also one that joined, or was renamed, after the first such search.
  const TNodePtr late = Add({"late"})[0];
  Rename(late, "later");
  // Only the disk changes here. The child still says "later" and must be found by its identifier.
  std::filesystem::rename(At("later"), At("latest"));
  EXPECT_EQ(List().FindRenamedChild(*Record("latest")), late);
  EXPECT_EQ(List().FindByFileIdentifier(Record("latest")->GetObjectIdentifier()), late);
}

class PlaceholderChildrenTest : public ChildrenListTest {
  void SetUp() override {}  // sources are registered before the library opens
};

TEST_F(PlaceholderChildrenTest, APlaceholderAndItsItemStandForEachOther) {
  WithSources(SourceMode::Legacy, [&](FakeSources&) {
    // The base set-up runs here, once the sources are in place.
    ChildrenListTest::SetUp();
    WritePlaceholder(Path(), "away");
    const TNodePtrs children = Add({".away.wyrf", "here"});
    // The item and its placeholder are different files, so the promised name has to join them, in
    // both directions.
    EXPECT_EQ(List().FindRenamedChild(*FileRecord("away")), children[0]);
    EXPECT_EQ(List().FindRenamedChild(*Record(WritePlaceholder(Path(), "here"))), children[1]);
    EXPECT_FALSE(List().FindRenamedChild(*Record(WritePlaceholder(Path(), "unknown"))));
  });
}

}  // namespace
