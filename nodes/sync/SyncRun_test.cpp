#include <filesystem>
#include <latch>
#include <thread>

#include "events/EventBatch.h"
#include "nodes/OperationLock.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/ProviderTest.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "tests/NodeClient.h"

namespace {

namespace fs = std::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class SyncRun : public GraphTest {
 protected:
  static uint32_t Listings(const TNodePtr& folder) {
    return folder->GetChildrenList()->fListingCount;
  }
  static int64_t SizeOf(const TNodePtr& file) { return file->GetFSInfo()->GetDataLogicalSize(); }
  // Whether the node took the record.
  static bool Reconcile(const TNodePtr& node, const TFSInfo::Ptr& record) {
    TNodeEventPtrs events;
    node->ReconcileInternalProperties(record, events, /*keepProviderItem=*/true);
    EXPECT_EQ(events.Count() > 0, node->GetFSInfo() == record);
    return node->GetFSInfo() == record;
  }
};

// -- Population

TEST_F(SyncRun, OnlyTheFirstPopulationAndForcedRunsTellOfTheirEnd) {
  File("f/a");
  const TNodePtr folder = Node("f");
  NodeClient client;
  client.Observe(folder);
  Settle();
  const SeenEvent completed = {kEventSyncCompleted, folder};
  EXPECT_THAT(client.Take(), ElementsAre(SeenEvent{kEventSyncStarted, folder}, completed));
  EXPECT_TRUE(folder->IsPopulated());

  Sync(folder);
  EXPECT_THAT(client.Take(), IsEmpty());
  folder->HandleSync(kSyncForce);
  EXPECT_THAT(client.Take(), ElementsAre(completed));
}

TEST_F(SyncRun, ThreadsThatOpenAFolderAtOnceShareOneListing) {
  for (int i = 0; i < 200; ++i) File("f/" + std::to_string(i));
  const TNodePtr folder = Node("f");
  std::latch start(4);
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      start.arrive_and_wait();
      EXPECT_EQ(Children(folder).size(), 200u);
    });
  }
  threads.clear();
  EXPECT_EQ(Listings(folder), 1u);
}

TEST_F(SyncRun, AFolderWhoseSourcePopulatesItIsNotListed) {
  const TNodePtr folder = FolderNode("f");
  folder->Set(NodeFlag::kInitialPopulationDeferred);
  folder->HandlePopulate(/*scavenge=*/false, /*prefetch=*/false);
  EXPECT_FALSE(folder->IsPopulated());
}

TEST_F(SyncRun, AFirstListingThatFailsCostsNoCommentAndIsTriedAgain) {
  const TNodePtr file = FileNode("f/a");
  const TNodePtr folder = Node("f");
  ASSERT_EQ(Put(file, prWayfenComment, Text("keep")), kStatusOK);
  const TNode::Store store = file->GetExtendedPropertyStore(/*create=*/true, false);
  file->RemoveSelf(nullptr);

  fs::rename(At("f"), At("away"));
  EXPECT_THAT(Children(folder), IsEmpty());
  EXPECT_TRUE(folder->IsPopulated());
  EXPECT_THAT(store->UniqueNameList(), Contains(Text("a")));

  fs::rename(At("away"), At("f"));
  EXPECT_THAT(Children(folder), Contains("a"));
  const uint32_t listings = Listings(folder);
  Children(folder);
  EXPECT_EQ(Listings(folder), listings);
}

TEST_F(SyncRun, TheComputerKeepsItsVolumes) {
  const TNodePtr root = TGlobalNodes::RootNode();
  Settle();
  ASSERT_GT(root->GetChildrenCount(), 0);
  root->HandleSync(kSyncPopulate | kSyncForce);
  EXPECT_THAT(root->CopyChildren(), Contains(TGlobalNodes::BootNode()));
}

// -- The node's own record

TEST_F(SyncRun, AFileIsRefreshedUnlessOnlyChildrenAreAskedFor) {
  const TNodePtr file = FileNode("a");
  File("a", "text");
  file->HandleSync(kSyncChildrenOnly);
  EXPECT_EQ(SizeOf(file), 0);
  EXPECT_EQ(file->Synchronize(/*hasRequest=*/false, kNoOptions), kStatusOK);
  EXPECT_EQ(SizeOf(file), 4);
}

TEST_F(SyncRun, AClientMayAskForTheRecordAlone) {
  const TNodePtr folder = FolderNode("f");
  folder->Synchronize(/*hasRequest=*/false, kSyncWithoutChildren);
  EXPECT_EQ(Listings(folder), 0u);
  folder->Synchronize(/*hasRequest=*/false, kNoOptions);
  EXPECT_TRUE(folder->IsPopulated());
}

TEST_F(SyncRun, AnItemThatIsGoneKeepsItsRecordAndARemovedNodeDoesNotComeBack) {
  const TNodePtr file = FileNode("a");
  const TFSInfo::Ptr record = file->GetFSInfo();
  fs::remove(At("a"));
  EXPECT_EQ(Sync(file), kStatusNotFound);

  file->RemoveSelf(nullptr);
  File("a", "anew");
  EXPECT_EQ(Sync(file), kStatusNoItem);
  EXPECT_EQ(file->GetFSInfo(), record);
}

TEST_F(SyncRun, AFolderThatAFileHasReplacedLosesItsChildrenAndALaterOneIsListedAnew) {
  const TNodePtr child = FileNode("f/a");
  const TNodePtr node = Node("f");
  Children(node);
  fs::remove_all(At("f"));
  File("f");
  Sync(node);
  EXPECT_FALSE(node->IsContainer());
  EXPECT_EQ(child->Validate(), kStatusNoItem);

  fs::remove(At("f"));
  File("f/b");
  node->HandleSync(kSyncRecordOnly);
  EXPECT_THAT(Children(node), ElementsAre("b"));
}

TEST_F(SyncRun, ASymlinkThatWasMadeAnewFindsItsNewTarget) {
  File("f/a");
  const TNodePtr newTarget = FileNode("f/b");
  fs::create_symlink("a", At("f/link"));
  const TNodePtr folder = Node("f");
  Children(folder);
  const TNodePtr link = folder->FindChildButDontSynchronize(Text("link"));
  TNodePtr target;
  ASSERT_EQ(link->FollowAlias(target, nullptr, kNoOptions), kStatusOK);

  const FileTime made = StatusOf("f/link").modified;
  while (StatusOf("f/link").modified == made) {
    fs::remove(At("f/link"));
    fs::create_symlink("b", At("f/link"));
  }
  Sync(link);
  Settle();
  EXPECT_EQ(link->GetAliasTarget(), newTarget);
}

// -- Readings

TEST_F(SyncRun, AnOlderReadingDoesNotReplaceANewerOne) {
  const TNodePtr file = FileNode("a");
  const TFSInfo::Ptr older = FileRecord("a", "1");
  EXPECT_TRUE(Reconcile(file, FileRecord("a", "22")));
  EXPECT_FALSE(Reconcile(file, older));
}

TEST_F(SyncRun, NorOneThatWasFoundToBeStillRight) {
  const TNodePtr file = FileNode("a");
  SetMode("a", 0600);
  Sync(file);
  SetMode("a", 0400);
  const TFSInfo::Ptr between = Record("a");
  SetMode("a", 0600);
  EXPECT_FALSE(Reconcile(file, Record("a")));
  EXPECT_FALSE(Reconcile(file, between));
}

TEST_F(SyncRun, NorWhatASetterHasWrittenSince) {
  const TNodePtr file = FileNode("a");
  const TFSInfo::Ptr older = Record("a");
  ASSERT_EQ(Put(file->GetFSInfo(), prIsLocked, true), kStatusOK);
  EXPECT_FALSE(Reconcile(file, older));
}

// -- Timing

TEST_F(SyncRun, TheTimeBetweenListingsAndSizingsFollowsTheirCost) {
  const TNodePtr folder = FolderNode("f");
  const struct {
    uint64_t took, listing, sizing;
  } cases[] = {
      {1'000, 500'000, 5'000}, {100'000, 1'000'000, 500'000}, {2'000'000, 5'000'000, 5'000'000}};
  for (const auto& [took, listing, sizing] : cases) {
    folder->GetChildrenList()->SetLastSyncDuration(took);
    folder->GetChildrenList()->SetLastResizeDuration(took);
    EXPECT_EQ(folder->AdjustedSyncQuanta(), listing);
    EXPECT_EQ(folder->AdjustedResizeQuanta(), sizing);
  }
  EXPECT_EQ(TGlobalNodes::BootNode()->AdjustedResizeQuanta(), 2'000'000u);
}

TEST_F(SyncRun, ARequestThatJoinsAnotherKeepsItsOptions) {
  const TNodePtr folder = FolderNode("f");
  EXPECT_FALSE(folder->RedundantSync(kSyncChildrenOnly));
  EXPECT_TRUE(folder->RedundantSync(kSyncChildrenOnly | kSyncPrefetch));
  EXPECT_FALSE(folder->RedundantSync(kSyncForce));
  EXPECT_EQ(folder->ClearSyncRequested(kSyncChildrenOnly), kSyncChildrenOnly | kSyncPrefetch);

  EXPECT_FALSE(folder->RedundantSync(kSyncChildrenOnly));
  EXPECT_TRUE(folder->RedundantSync(kSyncPopulate));
  EXPECT_EQ(folder->ClearSyncRequested(kSyncChildrenOnly), kSyncPopulate);
}

TEST_F(SyncRun, ATimerRunsWithTheOptionsOfAllWhoWaitedForIt) {
  const TNodePtr folder = FolderNode("f");
  folder->GetVolumeInfo()->GetSynchingRuvoQueue()->sync([&] {
    folder->SetTimerToDispatchSyncRequest(/*deadline=*/0, kNoOptions);
    folder->SetTimerToDispatchSyncRequest(/*deadline=*/0, kSyncPopulate);
  });
  while (!folder->IsPopulated()) Settle();
  EXPECT_EQ(Listings(folder), 1u);
}

TEST_F(SyncRun, SuspensionsAreCounted) {
  const TNodePtr folder = FolderNode("f");
  TOperationLockMonitor().SuspendSynching(folder);
  TOperationLockMonitor().SuspendSynching(folder);
  TOperationLockMonitor().ResumeSynching(folder);
  EXPECT_FALSE(folder->IsSynchingAppropriate());
  TOperationLockMonitor().ResumeSynching(folder);
  EXPECT_TRUE(folder->IsSynchingAppropriate());
}

// -- With a provider

class SyncRunInDomain : public ProviderTest {
 protected:
  void SetUp() override { OpenWith(); }

  TNodePtr DatalessFolder() const {
    File("box/f/a");
    MakeDataless(At("box/f"));
    return Node("box/f");
  }
  void Materialize() const { removexattr(At("box/f").c_str(), tamsket::kDatalessAttribute); }
};

TEST_F(SyncRunInDomain, AFolderThatWasMaterializedUnseenIsStillListed) {
  const TNodePtr folder = DatalessFolder();
  Materialize();
  folder->HandleSync(kSyncRecordOnly);
  EXPECT_THAT(Children(folder), ElementsAre("a"));
}

TEST_F(SyncRunInDomain, APopulationEndsWithTheContentsEvenIfTheParentSeesThemFirst) {
  const TNodePtr folder = DatalessFolder();
  fProviders->materializer.Set([](tamsket::Path, bool, auto reply) {
    reply(tamsket::Failure{.code = ENOSPC});
    return nullptr;
  });
  EXPECT_THAT(Children(folder), IsEmpty());
  EXPECT_FALSE(folder->IsPopulated());

  Materialize();
  Sync(Node("box"));
  EXPECT_THAT(Children(folder), ElementsAre("a"));
  EXPECT_TRUE(folder->IsPopulated());
}

TEST_F(SyncRunInDomain, SigningInChangesTheCloudStatusOfTheObservedFolders) {
  const auto recordOf = [](const tamsket::Domain& domain) {
    return std::make_shared<TFSInfo>(YBProviderDomain::with(domain).get(),
                                     static_cast<YBItem*>(nullptr));
  };
  tamsket::Domain signedOut = Box();
  signedOut.needsAuthentication = true;
  const TNodePtr domain = TNode::CreateNode({}, recordOf(signedOut));
  Provide(ItemAt("f"));
  const TNodePtr folder = InBox("f");
  NodeClient client;
  client.Observe(folder);
  Settle();
  client.Take();

  TNodeEventPtrs events;
  domain->ReconcileProperties(recordOf(Box()), events, /*keepProviderItem=*/true);
  EXPECT_THAT(client.Take(), Contains(SeenEvent{kEventPropertyChanged, folder, prUbiquityStatus}));
}

}  // namespace
