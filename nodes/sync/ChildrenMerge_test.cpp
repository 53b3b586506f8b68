#include <filesystem>
#include <thread>

#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sync/Listing.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::UnorderedElementsAre;

// Nobody observes these folders, so they change only when a test synchronises them.
class ChildrenMerge : public GraphTest {
 protected:
  void Populate(const Names& files) {
    fFolder = FolderNode("f");
    for (const std::string& name : files) File("f/" + name);
    Children(fFolder);
  }
  TNodePtr Child(const std::string& name) const {
    return fFolder->FindChildButDontSynchronize(Text(name));
  }
  void Rename(const std::string& from, const std::string& to) const {
    fs::rename(At("f/" + from), At("f/" + to));
  }

  // The events of a synchronisation: "+a", "-a", "a deleted", "a renamed" and "count".
  Names Merge(NodeRequestOptions options = kSyncPopulate) {
    TNodeEventPtrs events;
    fFolder->HandleSync(options | kSyncChildrenOnly, events);
    Names told;
    for (const TNodeEventPtrs::Entry& event : events.Entries()) {
      const std::string name = event.node->Name().Str();
      if (event.kind == kEventChildAdded) told.push_back("+" + name);
      if (event.kind == kEventChildDeleted) told.push_back("-" + name);
      if (event.kind == kEventDeleted) told.push_back(name + " deleted");
      if (event.property == prName) told.push_back(name + " renamed");
      if (event.property == prLogicalSize) told.push_back(name + " resized");
      if (event.property == prObjectIdentifier) told.push_back(name + " replaced");
      if (event.property == prChildCount) told.push_back("count");
    }
    return told;
  }

  // Lists the folder until the file is old enough to be passed over.
  void LetSettle(const std::string& name) {
    while (!Child(name)->GetFSInfo()->Has(RecordFlag::kSettled)) Merge();
  }

  TNodePtr fFolder;
};

TEST_F(ChildrenMerge, NewChildrenAreAnnouncedFirstAndThoseThatAreGoneFromLastToFirst) {
  Populate({"a", "b", "c"});
  const TNodePtr gone = Child("a");
  fs::remove(At("f/a"));
  fs::remove(At("f/c"));
  File("f/d");
  EXPECT_THAT(Merge(), ElementsAre("+d", "-c", "c deleted", "-a", "a deleted", "count"));
  EXPECT_THAT(Children(fFolder), ElementsAre("b", "d"));
  EXPECT_EQ(gone->Validate(), kStatusNoItem);
  EXPECT_THAT(Merge(), IsEmpty());
}

TEST_F(ChildrenMerge, ARunThatReportsItsEndAnnouncesOnlyRemovals) {
  Populate({"a"});
  fs::remove(At("f/a"));
  File("f/b");
  EXPECT_THAT(Merge(kSyncForce), ElementsAre("-a", "a deleted"));
  EXPECT_THAT(Children(fFolder), ElementsAre("b"));
}

TEST_F(ChildrenMerge, AFolderThatNobodyObservesIsNotListed) {
  Populate({});
  File("f/a");
  EXPECT_THAT(Merge(kNoOptions), IsEmpty());
  EXPECT_THAT(Merge(), ElementsAre("+a", "count"));
}

TEST_F(ChildrenMerge, ARenamedItemKeepsItsNode) {
  Populate({"a", "m"});
  const TNodePtr node = Child("a");
  Rename("a", "z");
  EXPECT_THAT(Merge(), ElementsAre("z renamed"));
  EXPECT_EQ(Child("z"), node);
  EXPECT_THAT(Children(fFolder), ElementsAre("m", "z"));
}

TEST_F(ChildrenMerge, SoDoHundredsThatAreRenamedAtOnce) {
  Names names;
  for (int i = 0; i < 300; ++i) names.push_back(std::to_string(i));
  Populate(names);
  TNodePtrs nodes;
  for (int i = 0; i < 300; ++i) {
    nodes.push_back(Child(names[i]));
    Rename(names[i], "x" + names[299 - i]);
  }
  Merge();
  for (int i = 0; i < 300; ++i) ASSERT_EQ(Child("x" + names[299 - i]), nodes[i]);
}

TEST_F(ChildrenMerge, ANewHardLinkDoesNotTakeTheNodeOfTheOldName) {
  Populate({"m"});
  const TNodePtr node = Child("m");
  for (const char* name : {"f/a", "f/z"}) fs::create_hard_link(At("f/m"), At(name));
  EXPECT_THAT(Merge(), UnorderedElementsAre("+a", "+z", "count"));
  EXPECT_EQ(Child("m"), node);
}

TEST_F(ChildrenMerge, AFileThatReplacesAnotherTakesItsNodeButAFolderDoesNot) {
  Populate({"a", "draft"});
  const TNodePtr node = Child("a");
  Rename("draft", "a");
  EXPECT_THAT(Merge(), UnorderedElementsAre("-draft", "draft deleted", "a replaced", "count"));
  EXPECT_EQ(Child("a"), node);

  fs::remove(At("f/a"));
  Folder("f/a");
  EXPECT_THAT(Merge(), ElementsAre("+a", "-a", "a deleted", "count"));
  EXPECT_TRUE(Child("a")->IsContainer());
}

TEST_F(ChildrenMerge, InTheHomeFolderOnlyFilesAreRenamed) {
  fs::create_directory(fHome.Path("folder"));
  File(fHome.Path("file"));
  fFolder = Node(fHome.Path());
  ASSERT_TRUE(fFolder->IsHome());
  Children(fFolder);
  fs::rename(fHome.Path("folder"), fHome.Path("folder 2"));
  fs::rename(fHome.Path("file"), fHome.Path("file 2"));
  EXPECT_THAT(Merge(), IsSupersetOf({"+folder 2", "-folder", "file 2 renamed"}));
}

TEST_F(ChildrenMerge, TheRecordsBelowARenamedFolderStillReachTheirItems) {
  Populate({"old/deep/a"});
  Children(Child("old"));
  Children(Node("f/old/deep"));
  const TNodePtr file = Node("f/old/deep/a");
  Rename("old", "new");
  Merge();
  EXPECT_EQ(file->GetFSInfo()->Path().Str(), At("f/new/deep/a"));
  EXPECT_EQ(Put(file, prIsLocked, true), kStatusOK);
  EXPECT_TRUE(IsLocked("f/new/deep/a"));
}

TEST_F(ChildrenMerge, ChildrenThatCannotBeReadStay) {
  Populate({"a"});
  const TNodePtr node = Child("a");
  SetMode("f", 0600);  // the names can be read, but nothing about them
  EXPECT_THAT(Merge(), IsEmpty());
  SetMode("f", 0700);
  EXPECT_EQ(Child("a"), node);
}

TEST_F(ChildrenMerge, AFileIsPassedOverOnlyWhileNothingAboutItHasChanged) {
  Populate({"a", "b"});
  LetSettle("a");
  LetSettle("b");
  EXPECT_THAT(ListChildren(*fFolder, fFolder->CopyChildren())->records, IsEmpty());
  EXPECT_THAT(Merge(), IsEmpty());

  File("f/a", "text");
  Lock("f/b");  // an extended attribute, which only the change time tells of
  EXPECT_THAT(Merge(), ElementsAre("a resized"));
  EXPECT_TRUE(Child("b")->GetFSInfo()->IsLocked());
}

TEST_F(ChildrenMerge, AChildThatWasReadAfterTheListingBeganIsNeitherRemovedNorSetBack) {
  Populate({"a", "b"});
  for (const TNodePtr& child : fFolder->CopyChildren())
    child->GetFSInfo()->ConfirmAt(TFSInfo::NextReading() + 1000);
  fs::remove(At("f/a"));
  File("f/b", "text");
  EXPECT_THAT(Merge(), IsEmpty());
}

TEST_F(ChildrenMerge, AFolderThatKeepsChangingIsListedOnceARunAndEndsEqualToTheDisk) {
  Populate({});
  std::atomic<bool> isDone = false;
  std::jthread writer([&] {
    for (int i = 0; i < 300; ++i) {
      const std::string name = "f/" + std::to_string(i);
      FileNode(name);
      if (i % 3 == 1) fs::remove(At(name));
      if (i % 3 == 2) fs::rename(At(name), At(name + " renamed"));
    }
    isDone = true;
  });
  const uint32_t listingsBefore = fFolder->GetChildrenList()->fListingCount;
  uint32_t runs = 0;
  for (; !isDone; ++runs) Merge();
  EXPECT_EQ(fFolder->GetChildrenList()->fListingCount - listingsBefore, runs);

  Merge();
  Names onDisk;
  for (const auto& entry : fs::directory_iterator(At("f")))
    onDisk.push_back(entry.path().filename());
  EXPECT_THAT(Children(fFolder), testing::UnorderedElementsAreArray(onDisk));
}

}  // namespace
