#include "events/tasks/TaskHandlers.h"
#include "events/tasks/TaskTest.h"

namespace {

using PostingTest = TaskTest;

TEST_F(PostingTest, ARequestKeepsItsLatestTask) {
  const TNodePtr file = FileNode("a");
  EXPECT_EQ(fRequest->GetTask(), nullptr);
  const TNodeTask::Ptr first = Perform(file, kTaskFetchBookmarkData);
  const TNodeTask::Ptr second = Perform(file, kTaskFetchPermissionInfo);
  EXPECT_NE(first, second);
  EXPECT_EQ(second->Kind(), kTaskFetchPermissionInfo);
  EXPECT_EQ(second->GetNode(), file);
}

TEST_F(PostingTest, ACancelledTaskDoesNotRun) {
  const TNodePtr file = FileNode("a");
  TNodeTask::Ptr task;
  {
    const HeldQueue held(SyncQueue(file));
    task = Post(file, kTaskStoreProperty, TPropertyValue(TString("b")), prName);
    EXPECT_EQ(task->Status(), kTaskQueued);
    task->Cancel();
    EXPECT_EQ(task->Status(), kTaskCancelled);
  }
  EXPECT_EQ(task->Status(), kStatusCancelled);
  EXPECT_TRUE(Has("a"));
}

TEST_F(PostingTest, CancellingTooLateChangesNoResult) {
  TNodeTask task(Node(), kTaskFetchNode, prNullProperty, {}, kNoOptions);
  ASSERT_TRUE(task.Begin());
  task.Cancel();
  task.SetRequestStatus(kStatusNotFound);
  EXPECT_EQ(task.Status(), kStatusNotFound);
  task.Cancel();
  EXPECT_EQ(task.Status(), kStatusNotFound);
}

TEST_F(PostingTest, AValueIsFetchedWhileTheVolumeListsAFolder) {
  const TNodePtr file = FileNode("a");
  const HeldQueue held(SyncQueue(file));
  const TNodeTask::Ptr task = Post(file, kTaskFetchProperty, {}, prPhysicalSize);
  file->GetVolumeInfo()->GetPropertyUpdateThread()->GetSynchingRuvoQueue()->sync([] {});
  EXPECT_EQ(task->Kind(), kTaskFetchProperty);
  EXPECT_EQ(task->Status(), kStatusOK);
}

TEST_F(PostingTest, TheSizeOfAFolderIsASizingTask) {
  EXPECT_EQ(Post(Node(), kTaskFetchProperty, {}, prPhysicalSize)->Kind(), kTaskSizeFolder);
  EXPECT_EQ(Post(Node(), kTaskFetchProperty, {}, prName)->Kind(), kTaskFetchProperty);
}

TEST_F(PostingTest, EveryTaskEnds) {
  const TNodePtr file = FileNode("a");
  EXPECT_EQ(Perform(file, NodeTaskKind{4})->Status(), kStatusOK);  // a kind that does nothing
  file->SetVolumeInfo(nullptr);
  EXPECT_EQ(Post(file, kTaskFetchBookmarkData)->Status(), kStatusNoItem);
}

TEST_F(PostingTest, ARequestToListThatJoinsAnotherKeepsItsOptions) {
  File("folder/a");
  const TNodePtr folder = Node("folder");
  {
    const HeldQueue held(SyncQueue(folder));
    folder->RequestSynchronize(kNoOptions);
    folder->RequestSynchronize(kSyncPopulate);
  }
  EXPECT_TRUE(folder->IsPopulated());
  EXPECT_TRUE(folder->FindChildButDontSynchronize("a"));
}

TEST(SyncPaceTest, AListingWaitsForItsIntervalOrForAnOperation) {
  constexpr uint64_t kSecond = 1'000'000;
  constexpr uint64_t kStart = 100 * kSecond;
  const SyncPace free = {.lastStart = kStart, .quantum = 3 * kSecond, .isHeldByOperation = false};
  EXPECT_EQ(DeferSyncUntil(free, kStart + kSecond), kStart + 3 * kSecond);
  EXPECT_EQ(DeferSyncUntil(free, kStart + 3 * kSecond), std::nullopt);

  const SyncPace held = {.lastStart = kStart, .quantum = 3 * kSecond, .isHeldByOperation = true};
  EXPECT_EQ(DeferSyncUntil(held, kStart + 20 * kSecond), kStart + 21 * kSecond);
  EXPECT_EQ(DeferSyncUntil(held, kStart + 20 * kSecond + 1), std::nullopt);
}

}  // namespace
