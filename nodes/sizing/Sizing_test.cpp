/*
 * Tests sizing from both of its ends: a direct UpdateSizeInfo, which walks before it returns, and
 * a posted request, which passes through the volume's sizing queue and is dropped there when
 * nobody observes the folder. Where timing matters, a test holds a queue for the length of a
 * scope, arranges the race inside it and checks the outcome afterwards. Results are read from the
 * totals recorded for the folder, and a made-up total such as 1'000 bytes tells a reused number
 * from a walked one.
 */
#include <fcntl.h>

#include "events/tasks/TaskTest.h"
#include "fsinfo/sizing/FSInfoSizer.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/ProviderTest.h"
#include "nodes/sizing/SizingRun.h"

namespace {

using testing::Contains;
using testing::Not;
using testing::Pair;

class SizingTest : public TaskTest {
 protected:
  // As it is recorded; kSizeUnknown when it is not.
  static int64_t LogicalSize(const TNodePtr& folder) {
    const std::optional<TFolderSizeRecord> totals = folder->GetFSInfo()->FolderStats();
    return totals ? totals->fLogicalSize : kSizeUnknown;
  }
  // Logical and physical size alike, and one visible item, which is the folder itself.
  static TFolderSizeRecord Bytes(int64_t size) { return {size, size, 1, 1}; }

  // A deep registration is what IsSizeObserved looks for; without it a request ends before its
  // walk.
  TNodePtr ObservedTree(const std::string& name) {
    const TNodePtr folder = Node(name);
    fClient.Observe(folder, kNotifyDeepChildren);
    return folder;
  }
  TNodeTask::Ptr AskForSize(const TNodePtr& folder) const {
    return Post(folder, kTaskFetchProperty, {}, prLogicalSize);
  }
  bool SizeBecomes(const TNodePtr& folder, int64_t size) {
    return fClient.WaitUntil([&] { return LogicalSize(folder) == size; });
  }
  static TFolderSizingThread& Queues(const TNodePtr& node) {
    return *node->GetVolumeInfo()->GetFolderSizingThread();
  }
};

TEST_F(SizingTest, ReadingASizeWalksTheFolderAndSizesTheFoldersNearItsTop) {
  File("a/one", "1");
  File("a/b/c/d/four", "4444");
  const TNodePtr folder = Node("a");
  EXPECT_EQ(ValueOf<int64_t>(folder, prLogicalSize), 5);
  // The six are a itself, one, b, c, d and four.
  EXPECT_EQ(ValueOf<int64_t>(folder, prDeepItemCount), 6);

  const TNodePtr b = folder->FindChildButDontSynchronize("b");
  ASSERT_TRUE(b);
  const TNodePtr c = b->FindChildButDontSynchronize("c");
  ASSERT_TRUE(c);
  EXPECT_EQ(LogicalSize(c), 4);
  // The bytes of d are in the totals of c, yet the walk made no node for d.
  EXPECT_FALSE(c->FindChildButDontSynchronize("d"));
}

TEST_F(SizingTest, AnObservedSizeFollowsChangesAtAnyDepth) {
  File("a/b/c/d/file", "1");
  File("a/other/file", "1");
  const TNodePtr folder = ObservedTree("a");
  AskForSize(folder);
  ASSERT_TRUE(SizeBecomes(folder, 2));
  File("a/b/c/d/file", "12345");
  // The 5 new bytes and the 1 of a/other/file; once c is gone, that 1 is left.
  EXPECT_TRUE(SizeBecomes(folder, 6));
  std::filesystem::remove_all(At("a/b/c"));
  EXPECT_TRUE(SizeBecomes(folder, 1));
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
  EXPECT_FALSE(Has("a/.VK_Store"));
}

TEST_F(SizingTest, KnownTotalsSaveAWalkOnlyWhileTheirTreeIsWatched) {
  File("a/b/file", "1");
  const TNodePtr folder = Node("a");
  const TNodePtr sub = Node("a/b");
  ASSERT_EQ(folder->UpdateSizeInfo(), kStatusOK);
  File("a/b/file", "22");
  // The tree is not watched yet, so KnownTotals gives nothing and the walk enters b again.
  folder->UpdateSizeInfo();
  EXPECT_EQ(LogicalSize(folder), 2);
  EXPECT_EQ(LogicalSize(sub), 2);

  // Reports of the changes above would make the totals unknown again.
  const HeldQueue reports(TSystemNotificationTask::SystemNotificationQueue());
  // Held as well, so that the totals change by the direct calls below and not by a queued sizing.
  const HeldQueue sizing(Queues(folder).FastQueue());
  ObservedTree("a");
  EXPECT_EQ(LogicalSize(sub), kSizeUnknown);
  folder->UpdateSizeInfo();
  // The file in b has 2 bytes, so 1'000 can reach the folder above only through these totals,
  // without a walk into b.
  sub->SetSizeProperties(Bytes(1'000), TNode::kAnySizingGeneration,
                         /*containsDatalessFolders=*/false);
  folder->UpdateSizeInfo();
  EXPECT_EQ(LogicalSize(folder), 1'000);
}

TEST_F(SizingTest, TotalsOfAFolderThatChangedDuringItsWalkSaveNoLaterWalk) {
  File("a/b/file", "1");
  const HeldQueue reports(TSystemNotificationTask::SystemNotificationQueue());
  const TNodePtr folder = ObservedTree("a");
  const TNodePtr sub = Node("a/b");
  // The run notes the folder's change count when it is made. The change that follows makes that
  // count stale, so RecordTotals stores the current count less one and KnownTotals refuses the
  // 1'000.
  const TSizingRun run(sub, nullptr);
  sub->HandleRecursiveListeners();
  run.Folder()->RecordTotals(Bytes(1'000), /*containsDatalessFolders=*/false,
                             ISizedFolder::Overtaken::kReplace);
  folder->UpdateSizeInfo();
  EXPECT_EQ(LogicalSize(folder), 1);
}

TEST_F(SizingTest, ALongWalkEndsOnTheSlowQueueUnlessItWasOvertaken) {
  for (int i = 0; i < 50; ++i) File("a/" + std::to_string(i), "1");
  const TNodePtr folder = Node("a");
  for (const bool isOvertaken : {false, true}) {
    {
      const HeldQueue held(Queues(folder).SlowQueue());
      // One microsecond is too short for 50 files, so the rest goes to the held slow queue, where
      // fActiveSizerCount counts it until it starts.
      TFSInfoSizer::SizeFolder(std::make_shared<TSizingRun>(folder, nullptr), /*timeLimit=*/1);
      EXPECT_EQ(folder->GetChildrenList()->fActiveSizerCount, 1);
      if (isOvertaken) {
        // Passing the current generation makes these totals count as newer than those of the
        // waiting walk, which then drops its own 50.
        folder->SetSizeProperties(Bytes(7), folder->SizingGeneration(),
                                  /*containsDatalessFolders=*/false);
      }
    }
    EXPECT_EQ(LogicalSize(folder), isOvertaken ? 7 : 50);
  }
}

TEST_F(SizingTest, ObserversHearOfTheTotalsThatChanged) {
  const TNodePtr folder = FolderNode("a");
  folder->SetSizeProperties({1, 2, 3, 4}, 0, /*containsDatalessFolders=*/false);
  fClient.Observe(folder, kNotifySelf);
  // Only the second and third numbers differ, the physical size and the item count, so the logical
  // size must not be reported.
  folder->SetSizeProperties({1, 20, 30, 4}, 1, /*containsDatalessFolders=*/false);
  const SeenEvents events = fClient.Take();
  EXPECT_THAT(events, Contains(SeenEvent{kEventPropertyChanged, folder, prPhysicalSize}));
  EXPECT_THAT(events, Contains(SeenEvent{kEventPropertyChanged, folder, prDeepItemCount}));
  EXPECT_THAT(events, Not(Contains(SeenEvent{kEventPropertyChanged, folder, prLogicalSize})));
}

TEST_F(SizingTest, AFolderThatNobodyObservesIsNotSizedByATask) {
  File("a/file", "1");
  const TNodePtr folder = Node("a");
  const TNodeTask::Ptr task = AskForSize(folder);
  // An empty block waits its turn behind the request, so the task has been handled when this
  // returns.
  Queues(folder).FastQueue()->sync([] {});
  EXPECT_EQ(task->Status(), kStatusOK);
  EXPECT_EQ(LogicalSize(folder), kSizeUnknown);
}

TEST_F(SizingTest, ACancelledTaskStillServesTheRequestsThatJoinedIt) {
  File("a/file", "1");
  const HeldQueue reports(TSystemNotificationTask::SystemNotificationQueue());
  const TNodePtr folder = ObservedTree("a");
  for (const bool isJoined : {false, true}) {
    TNodeTask::Ptr task;
    {
      const HeldQueue held(Queues(folder).FastQueue());
      task = AskForSize(folder);
      if (isJoined) {
        // The second request finds the first one waiting and is answered at once, without a task
        // in the queue. From here on the first task serves both.
        EXPECT_EQ(AskForSize(folder)->Status(), kStatusOK);
      }
      task->Cancel();
    }
    EXPECT_EQ(task->Status(), kStatusCancelled);
    // Unjoined, the cancelled task ends without a walk. Joined, EndRequest reports the other
    // request and the handler walks with a fresh task.
    EXPECT_EQ(LogicalSize(folder), isJoined ? 1 : kSizeUnknown);
  }
}

TEST_F(SizingTest, ARequestThatTheCloseDropsBlocksNoLaterOne) {
  fHome.Write("file", "1");
  const TNodePtr home = ObservedTree(fHome.Path());
  {
    const HeldQueue held(Queues(home).FastQueue());
    AskForSize(home);
    // The request is still queued and its flag set. When it runs with the context closed it must
    // clear that flag, or the next request would join one that no longer exists.
    Close();
  }
  Open();
  AskForSize(home);
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, home, prLogicalSize));
}

TEST_F(SizingTest, AnAnnouncedUnmountEndsTheWalk) {
  File("a/file", "1");
  const TNodePtr folder = Node("a");
  folder->GetVolumeInfo()->fUnmountAnnounced = true;
  EXPECT_EQ(folder->UpdateSizeInfo(), kStatusCancelled);
  // The flag belongs to the volume, so left set it would cancel later walks there too.
  folder->GetVolumeInfo()->fUnmountAnnounced = false;
  EXPECT_EQ(LogicalSize(folder), kSizeUnknown);
}

TEST_F(SizingTest, TheStoreKeepsThePackagesSizeUntilItChanges) {
  File("a/b.app/Contents/file", "12345");
  // A date that the store can only keep rounded.
  const timespec dates[] = {{1'700'000'000, 123'456'789}, {1'700'000'000, 123'456'789}};
  // The second date is the modification date. Its nanoseconds do not survive the rounding, so
  // comparing it exactly with the stored one would refuse a size that still holds.
  ASSERT_EQ(utimensat(AT_FDCWD, At("a/b.app").c_str(), dates, 0), 0);
  const TNodePtr package = Node("a/b.app");
  ASSERT_TRUE(package->GetFSInfo()->IsPackage());
  // A store is opened for the sizes only off the main thread.
  SyncQueue(package)->sync([&] { package->UpdateSizeInfo(); });
  EXPECT_EQ(package->GetCachedPackageSize().first, 5);

  File("a/b.app/Contents/file", "1234567");
  Node("a")->UpdateSizeInfo();
  // The folder and the package: what is inside a package does not count as visible items.
  EXPECT_EQ(Node("a")->GetFSInfo()->FolderStats()->fVisibleItemCount, 2);
  // Rewriting a file deep inside leaves the package's own modification date alone, so the stored 5
  // is still believed.
  EXPECT_EQ(LogicalSize(package), 5);
  // The report marks the package as changed below, which makes CachedPackageTotals give way to a
  // walk.
  TNode::HandleChange(Text(At("a/b.app/Contents/")), kNoOptions);
  Node("a")->UpdateSizeInfo();
  EXPECT_EQ(LogicalSize(package), 7);

  // A new item directly in the package changes its modification date, and with it the stored size
  // lapses.
  File("a/b.app/more");
  Sync(package);
  EXPECT_THAT(package->GetCachedPackageSize(), Pair(kSizeUnavailable, kSizeUnavailable));
}

TEST_F(SizingTest, SizingAVolumeReadsItsSpace) {
  Settle();
  const TNodePtr volume = Node()->GetVolume(/*byNumber=*/false);
  fClient.Observe(volume, kNotifySelf);
  AskForSize(volume);
  EXPECT_TRUE(fClient.WaitUntil([&] { return volume->GetVolumeInfo()->GetCapacity() > 0; }));
  // A second wait, because the task gets its status only after UpdateSizeInfo has read the space.
  EXPECT_TRUE(fClient.WaitUntil([&] { return fRequest->GetTask()->Status() == kStatusOK; }));
}

using ProvidedSizingTest = ProviderTest;

TEST_F(ProvidedSizingTest, ADatalessFolderLeavesTheLogicalSizesAboveItUnavailable) {
  OpenWith();
  File("box/a/local/file", "123");
  Folder("box/a/b/remote");
  MakeDataless(At("box/a/b/remote"));
  for (const char* name : {"a", "a/b", "a/local"}) Provide(ItemAt(name));
  const TNodePtrs folders = {InBox("a"), InBox("a/b"), InBox("a/local")};
  ASSERT_EQ(folders[0]->UpdateSizeInfo(), kStatusOK);
  std::vector<int64_t> sizes;
  for (const TNodePtr& folder : folders)
    sizes.push_back(folder->GetFSInfo()->FolderStats().value().fLogicalSize);
  // What remote holds is not known, so neither b nor a has a logical size; local lies beside it
  // and keeps its 3 bytes.
  EXPECT_THAT(sizes, testing::ElementsAre(kSizeUnavailable, kSizeUnavailable, 3));
}

}  // namespace
