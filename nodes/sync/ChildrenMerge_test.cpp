#include <filesystem>
#include <thread>

#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/sync/Listing.h"
#include "tests/HeldQueue.h"
#include "tests/InterceptedCalls.h"
#include "tests/NodeClient.h"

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

  // Runs `meanwhile` before that call of a merge to the disk, counted from 0. False when the merge
  // makes fewer.
  bool MergeInterruptedAt(int call, const std::function<void()>& meanwhile) {
    int calls = 0;
    const auto before = [&] {
      if (calls++ == call) meanwhile();
      return kLetCallPass;
    };
    InterceptCalls({SYS_getdents64, SYS_statx, SYS_close}, before, [&] { Merge(); });
    return calls > call;
  }
  void StartOver(const Names& files) {
    if (fFolder) fFolder->RemoveSelf(nullptr);
    fs::remove_all(At("f"));
    Populate(files);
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

// Both list it: the registration in the background, and the iterator here.
TEST_F(ChildrenMerge, AFolderThatIsObservedAndIteratedAtOnceAnnouncesNoChild) {
  NodeClient client;
  for (const std::string folder : {"1", "2", "3", "4", "5", "6", "7", "8"}) {
    const TNodePtr node = FolderNode(folder);
    for (const char* file : {"/a", "/b", "/c"}) File(folder + file);
    client.Observe(node);
    EXPECT_EQ(Children(node).size(), 3u);
  }
  Settle();
  for (const SeenEvent& event : client.Take()) EXPECT_NE(event.kind, kEventChildAdded) << event;
}

TEST_F(ChildrenMerge, WhatTheFirstListingAddsAfterAnIteratorIsAnnounced) {
  const TNodePtr folder = FolderNode("new");
  bool isFirst = false;
  const NodeRequestOptions options = folder->HandleSyncStarted(kSyncPopulate, isFirst);
  EXPECT_TRUE(isFirst);
  EXPECT_THAT(Children(folder), IsEmpty());
  File("new/a");
  TNodeEventPtrs events;
  folder->SynchronizeChildren(options, events);
  EXPECT_EQ(std::ranges::count(events.Entries(), kEventChildAdded, &TNodeEventPtrs::Entry::kind),
            1);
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

TEST_F(ChildrenMerge, AListingThatALaterOneHasOvertakenBringsNothingBack) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  const auto overtake = [&] {
    fs::remove(At("f/new"));
    Merge();
  };
  for (int call = 0;; ++call) {
    StartOver({"a"});
    File("f/new");
    if (!MergeInterruptedAt(call, overtake)) break;
    ASSERT_THAT(Children(fFolder), ElementsAre("a")) << call;
  }
}

TEST_F(ChildrenMerge, ARenamedChildDoesNotBecomeWhatHasItsOldName) {
  Populate({"a"});
  const TNodePtr node = Child("a");
  Rename("a", "b");
  const TFSInfo::Ptr lateRefresh = FolderRecord("f/a");
  Merge();
  lateRefresh->SetReading(TFSInfo::NextReading());
  TNodeEventPtrs events;
  node->ReconcileProperties(lateRefresh, events, /*keepProviderItem=*/true);
  EXPECT_EQ(Child("b"), node);
}

// -- On a server, where a listing reads only the names

class ChildrenMergeByNames : public ChildrenMerge {
 protected:
  void SetUp() override {
    Open();
    const TNode::Volume volume = Node()->GetVolumeInfo();
    Settle();
    TFSVolumeInfo::SetPopulationPrefs(/*noNetworkStores=*/true, /*canUseReadDir=*/true,
                                      /*timeIterations=*/false);
    const_cast<VolumeTraits&>(volume->Traits()).fIsLocal = false;
    if (!volume->ShouldUseReadDir()) GTEST_SKIP();
  }

  bool IsFetched(const std::string& name) const {
    return !Child(name)->GetFSInfo()->Has(RecordFlag::kNeverFetched);
  }
  TNodePtr Fetched(const std::string& name) const {
    Child(name)->HandleSync(kSyncRecordOnly);
    return Child(name);
  }
};

TEST_F(ChildrenMergeByNames, OnlyChildrenThatWereFetchedAreReadAgain) {
  Populate({"bare", "full"});
  Fetched("full");
  for (const char* name : {"f/bare", "f/full", "f/new"}) File(name, "text");
  EXPECT_THAT(Merge(), ElementsAre("+new", "full resized", "count"));
  EXPECT_FALSE(IsFetched("bare"));
  EXPECT_TRUE(IsFetched("full"));

  Merge(kSyncPopulate | kSyncPrefetch);
  EXPECT_TRUE(IsFetched("bare"));
}

TEST_F(ChildrenMergeByNames, TheOthersCostNoRoundTrip) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  Names names;
  for (int i = 0; i < 100; ++i) names.push_back(std::to_string(i));
  Populate(names);
  EXPECT_FALSE(MergeInterruptedAt(static_cast<int>(names.size()), [] {}));
}

TEST_F(ChildrenMergeByNames, AChildThatCannotBeReadKeepsItsNameAndItsComment) {
  Populate({"a"});
  const TNodePtr node = Fetched("a");
  ASSERT_EQ(Put(node, prWayfenComment, Text("keep")), kStatusOK);
  const TNode::Store store =
      node->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
  Merge();  // the store's file
  SetMode("f", 0600);
  EXPECT_THAT(Merge(), IsEmpty());
  SetMode("f", 0700);
  EXPECT_EQ(Child("a"), node);
  EXPECT_THAT(store->UniqueNameList(), ElementsAre(Text("a")));
}

TEST_F(ChildrenMergeByNames, AFolderMayTakeTheNameOfARenamedFile) {
  Populate({"a"});
  const TNodePtr node = Fetched("a");
  Rename("a", "b");
  Folder("f/a");
  EXPECT_THAT(Merge(), ElementsAre("+a", "b renamed", "count"));
  EXPECT_EQ(Child("b"), node);
}

TEST_F(ChildrenMergeByNames, WhenTheFilesNodeHasBecomeThatFolderMeanwhileAnotherListingFollows) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  for (int call = 0;; ++call) {
    StartOver({"a"});
    const TNodePtr node = Fetched("a");
    Rename("a", "b");
    Folder("f/a");
    // This counts as an observer, but has no watch that would ask for a listing too.
    fFolder->GetChildrenList()->IncrementRegisteredChildrenCount();
    const HeldQueue held(fFolder->GetVolumeInfo()->GetSynchingRuvoQueue());
    ASSERT_TRUE(MergeInterruptedAt(call, [&] { node->HandleSync(kSyncRecordOnly); }));
    fFolder->GetChildrenList()->SetLastSyncTime(0);  // so that the next one need not wait
    if (!Child("b")) break;
  }
  Settle();
  EXPECT_THAT(Children(fFolder), ElementsAre("a", "b"));
}

TEST_F(ChildrenMergeByNames, AChildThatIsRenamedMeanwhileKeepsItsNewName) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  for (int call = 0;; ++call) {
    StartOver({"a", "b"});
    const TNodePtrs nodes = {Fetched("a"), Fetched("b")};
    const auto renameBoth = [&] {
      for (const TNodePtr& node : nodes) {
        const std::string name = node->Name().Str();
        EXPECT_EQ(Put(node, prName, Text(name + " 2")), kStatusOK);
        File("f/" + name);
      }
    };
    if (!MergeInterruptedAt(call, renameBoth)) break;
    ASSERT_THAT((TNodePtrs{Child("a 2"), Child("b 2")}), testing::Eq(nodes)) << call;
  }
}

}  // namespace
