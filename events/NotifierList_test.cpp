/*
 * Runs registrations against real folders and checks both sides of the bookkeeping: the counts
 * that the node and its parent keep, and the events that reach a client. Several tests call from a
 * second thread, or take a lock on one, so that a lock held too long shows up as a test that hangs
 * in join() instead of a failed expectation.
 */
#include "events/NotifierList.h"

#include <thread>

#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/ProviderTest.h"
#include "tests/NodeClient.h"

namespace {

class RegistrationTest : public GraphTest {
 protected:
  // Counts clients' registrations, not the options they hold; a null list stands for none.
  static size_t Registrations(const TNodePtr& node) {
    const TNotifiers registrations = node->GetNotifierList().Notifiers();
    return registrations ? registrations->size() : 0;
  }
  static int32_t RegisteredChildren(const TNodePtr& folder) {
    return folder->GetChildrenList()->RegisteredChildrenCount();
  }

  NodeClient fClient;
};

TEST_F(RegistrationTest, OptionsAreCounted) {
  const TNodePtr folder = FolderNode("folder");
  fClient.Observe(folder);
  fClient.Observe(folder);
  // Both calls find the same registration, so there is one entry with its option counted twice.
  EXPECT_EQ(Registrations(folder), 1u);
  EXPECT_EQ(folder->ChildRegistrationCount(), 2u);

  // The first listing has to be over, or the new file could be taken in by it instead of being
  // reported as added.
  ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted));
  // The count goes from 2 to 1, so the registration stays and the folder is still watched.
  fClient.StopObserving(folder);
  File("folder/new");
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, "new"));
  fClient.StopObserving(folder);
  EXPECT_EQ(Registrations(folder), 0u);
  EXPECT_EQ(folder->ChildRegistrationCount(), 0u);
}

TEST_F(RegistrationTest, AFileThatIsObservedWithOptionsForFoldersCanBeObservedAgain) {
  const TNodePtr file = FileNode("folder/file");
  for (int round = 0; round < 3; ++round) {
    fClient.Observe(file, kNotifySelf | TNotifierList::kFolderOptions);
    // Register() strips the folder options from a node that neither is a container nor leads to
    // one, so just kNotifySelf is counted.
    EXPECT_EQ(file->DeepChildRegistrationCount(), 0u);
    file->SendNotification(kEventMoved, file);
    EXPECT_THAT(fClient.Take(), testing::Contains(SeenEvent{kEventMoved, file}));
    // Gives back more than was counted. Only the held option may be subtracted; otherwise a count
    // would fall below 0 and the next round would start wrong.
    fClient.StopObserving(file, kNotifySelf | TNotifierList::kFolderOptions);
    EXPECT_EQ(Registrations(file), 0u);
  }
}

TEST_F(RegistrationTest, AClientTakesBackOnlyWhatItHolds) {
  const TNodePtr folder = FolderNode("top/folder");
  const NodeNotificationOptions others =
      kNotifySelf | kNotifyDeepChildren | kNotifyChildMetadata | kNotifyCloudStatus;
  NodeClient other;
  other.Observe(folder, others);
  fClient.Observe(folder, kNotifyChildren);
  // This client holds kNotifyChildren and none of these, so nothing is subtracted. Taking them
  // from the node's totals would switch off what the other client still uses.
  fClient.StopObserving(folder, others);

  EXPECT_EQ(Registrations(folder), 2u);
  // The parent counts the folder once, because of the other client's kNotifySelf.
  EXPECT_EQ(RegisteredChildren(Node("top")), 1);
  EXPECT_EQ(folder->DeepChildRegistrationCount(), 1u);
  EXPECT_TRUE(folder->SyncGlimmarkAttributes());
  EXPECT_TRUE(folder->Has(NodeFlag::kSyncUbiquityAttrs));

  // Now each of these counts goes from 1 to 0, which switches its source off.
  other.StopObserving(folder, others);
  EXPECT_EQ(RegisteredChildren(Node("top")), 0);
  EXPECT_FALSE(folder->SyncGlimmarkAttributes());
  EXPECT_FALSE(folder->Has(NodeFlag::kSyncUbiquityAttrs));
}

TEST_F(RegistrationTest, ANotifierWithoutAQueueUnregistersByItsInfo) {
  const TNodePtr file = FileNode("folder/file");
  const auto make = [](void* info, OpaqueEventQueue queue) {
    return TClientChangeNotifier::Make({info, nullptr, nullptr}, queue, nullptr, nullptr);
  };
  file->RegisterChangeNotification(make(this, fClient.Queue()).get(), kNotifySelf);
  // Has no queue, so the info alone is compared, and it is another one.
  file->UnregisterChangeNotification(make(&fClient, 0).get(), file, kNotifySelf);
  // The info fits, but a notifier that names a queue must name the registered one.
  file->UnregisterChangeNotification(make(this, fClient.Queue() + 1).get(), file, kNotifySelf);
  EXPECT_EQ(Registrations(file), 1u);
  // Without a queue the parent is not compared either, so the empty one does no harm.
  file->UnregisterChangeNotification(make(this, 0).get(), {}, kNotifySelf);
  EXPECT_EQ(Registrations(file), 0u);
}

TEST_F(RegistrationTest, WhoComesDuringTheFirstListingIsToldThatItHasBegun) {
  const TNodePtr folder = FolderNode("folder");
  bool started = false;
  // Marks the first listing as running without doing it, so Register() finds the folder
  // unpopulated and has to announce the start itself.
  folder->HandleSyncStarted(kSyncPopulate, started);
  fClient.Observe(folder);
  const SeenEvents seen = fClient.Take();
  ASSERT_FALSE(seen.empty());
  EXPECT_EQ(seen[0], (SeenEvent{kEventSyncStarted, folder}));
}

TEST_F(RegistrationTest, AFileIsKeptCurrentByItselfAlsoAfterAMove) {
  const TNodePtr file = FileNode("old/file");
  const TNodePtr oldFolder = Node("old"), newFolder = FolderNode("new");
  fClient.Observe(file, kNotifySelf);

  // As an operation moves it.
  oldFolder->RemoveChild(file);
  std::filesystem::rename(At("old/file"), At("new/file"));
  file->SetFSInfo(Record("new/file"), /*keepProviderItem=*/false);
  bool isNew = false;
  ASSERT_EQ(newFolder->GetChildrenList()->AddNewChild(file, isNew), file);
  // Moves the count along with the file: the new folder goes from 0 to 1 and the old one from 1 to
  // 0.
  file->CarryRegistrationsToNewParent();
  EXPECT_EQ(RegisteredChildren(oldFolder), 0);

  // The event can come only if the new folder is now watched on behalf of the file.
  File("new/file", "more text");
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, file, prLogicalSize));
  fClient.StopObserving(file, kNotifySelf);
  EXPECT_EQ(RegisteredChildren(newFolder), 0);
}

TEST_F(RegistrationTest, AFileThatWasDeletedIsTakenBackFromItsFormerFolder) {
  const TNodePtr file = FileNode("folder/file");
  fClient.Observe(file, kNotifySelf);
  std::filesystem::remove(At("folder/file"));
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, file));
  // The folder to count down is the one remembered when the file was counted, so this does not
  // depend on the file still having a parent.
  fClient.StopObserving(file, kNotifySelf);
  EXPECT_EQ(RegisteredChildren(Node("folder")), 0);
}

TEST_F(RegistrationTest, AClientIsReleasedUnderNoLock) {
  const TNodePtr file = FileNode("folder/file");
  bool isReleased = false;
  const NodeClientContext context = {&isReleased, nullptr, [](void* info) {
                                       // The registration lock is recursive, so taking it on this
                                       // thread would succeed even while it is held. Another
                                       // thread would block, and join() with it.
                                       std::thread([] { const StRegistrationLock lock; }).join();
                                       *static_cast<bool*>(info) = true;
                                     }};
  // The temporary notifier is gone after this statement, which leaves the registration as its
  // holder.
  file->RegisterChangeNotification(
      TClientChangeNotifier::Make(context, fClient.Queue(), nullptr, nullptr).get(), kNotifySelf);
  // Found by its info, the registration loses its last option. Its own context has no release
  // callback, so the flag can be set only by the first one.
  file->UnregisterChangeNotification(
      TClientChangeNotifier::Make({&isReleased, nullptr, nullptr}, 0, nullptr, nullptr).get(), file,
      kNotifySelf);
  EXPECT_TRUE(isReleased);
}

TEST_F(RegistrationTest, TheCloudSwitchIsTurnedUnderNoLock) {
  struct Observers : FakeCloudObservers {
    void CloudSwitchChanged(const TNodePtr&) override {
      std::thread([] { const StRegistrationLock lock; }).join();
      ++switches;
    }
  };
  // Is never destroyed, so it outlives the test.
  static auto& observers = *new Observers;
  const TNodePtr folder = FolderNode("folder");
  gCloudObservers = &observers;
  fClient.Observe(folder, kNotifyCloudStatus);
  fClient.StopObserving(folder, kNotifyCloudStatus);
  gCloudObservers = nullptr;
  // One call for switching on and one for switching off.
  EXPECT_EQ(observers.switches, 2);
}

TEST_F(RegistrationTest, RegisteringAndSendingDoNotWaitForAnOpenOrAClose) {
  const TNodePtr folder = FolderNode("top/folder");
  // Held until the end of the test, so the thread below gets through only if none of its calls
  // needs this mutex.
  const std::lock_guard guard(TContext::ContextMutex());
  std::thread([&] {
    fClient.Observe(folder, kNotifySelf | TNotifierList::kFolderOptions);
    folder->SendNotification(kEventMoved, folder);
    fClient.StopObserving(folder, kNotifySelf | TNotifierList::kFolderOptions);
  }).join();
  EXPECT_EQ(Registrations(folder), 0u);
}

TEST_F(RegistrationTest, ManyClientsComeAndGoAndTheLastOneHears) {
  const TNodePtr file = FileNode("folder/file"), folder = Node("folder");
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 200; ++round) {
        // Each client lives for one round and does not unregister explicitly. In all, 800 clients
        // come and go on both nodes while others register, so the counts pass through 0 again and
        // again.
        NodeClient client;
        client.Observe(folder, TNotifierList::kFolderOptions | kNotifyCloudStatus);
        client.Observe(file, kNotifySelf);
        file->SendNotification(kEventPropertyChanged, file, prName);
      }
    });
  }
  // Joins the threads, so the counts below are final.
  threads.clear();
  EXPECT_EQ(Registrations(folder) + Registrations(file), 0u);
  EXPECT_EQ(RegisteredChildren(folder), 0);
  EXPECT_FALSE(folder->SyncGlimmarkAttributes() || folder->Has(NodeFlag::kSyncUbiquityAttrs));
  EXPECT_EQ(folder->GetExternalRegistration().fWatches.Held(), TNodeWatches::Paths());

  // After all that switching, a new registration must still be able to turn the sources on.
  fClient.Observe(folder);
  Settle();
  File("folder/new");
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, "new"));
}

}  // namespace
