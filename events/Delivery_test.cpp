/*
 * Tests the way of an event from a changed node to the client: which registrations get it, in what
 * order it is queued, and when the client is woken. The fixture has a file in a folder, and a
 * client whose wake-ups run only when a test lets them. A test first observes a node, which clears
 * away what the registration itself caused, then sends events and looks at what was queued or
 * counts the wake-ups. Time is the test's own clock, so throttling needs no real waiting.
 */
#include "events/EventBatch.h"
#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/objects/ReplicaRegistry.h"
#include "tests/NodeClient.h"

namespace {

using namespace std::chrono_literals;

// Marks the events that the tests send themselves, so that others can be filtered out.
constexpr Property kSomeProperty = "test"_4cc;

class DeliveryTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    fFile = FileNode("top/folder/file");
    fFolder = Node("top/folder");
  }

  // Returns when the registration has had its own events, and its next tickle is not throttled.
  void Observe(const TNodePtr& node, NodeNotificationOptions options) {
    fClient.Observe(node, options);
    Settle();
    // The number is not needed here, but the call brings fWakeUps up to date, so that later counts
    // start from this point.
    WakeUpsUntilAllIsQuiet();
    fClient.Take();
  }
  int WakeUpsNow() {
    // RunWakeUps gives a running total. If that goes from 3 to 4, `before` is 3 and the answer is
    // 1.
    const int before = std::exchange(fWakeUps, fClient.RunWakeUps());
    return fWakeUps - before;
  }
  int WakeUpsUntilAllIsQuiet() {
    bool hasPassed = false;
    // Has to be scheduled before the clock moves, or it would fall due 10 s too late. It runs on
    // the queue of the wake-ups, so once it has run, those that were due earlier have had their
    // turn.
    fClient.Notifier()->WakeQueue()->after(10s, [&] { hasPassed = true; });
    AdvanceClock(10s);
    fClient.WaitUntil([&] { return hasPassed; });
    return WakeUpsNow();
  }
  static void Change(const TNodePtr& node) {
    node->SendNotification(kEventPropertyChanged, node, kSomeProperty);
  }

  TNodePtr fFolder, fFile;
  NodeClient fClient;
  int fWakeUps = 0;
};

// The registration lacks kNotifyChildren, so the kinds that never arrive are just those that need
// it. A new kind in this range that needs it has to be added to the list below.
TEST_F(DeliveryTest, OnlyThoseWhoAskForChildrenHearOfThem) {
  Observe(fFolder, kNotifyCloudStatus);
  for (uint32_t kind = kEventDeleted; kind <= kEventIconPositionsWritten; ++kind)
    fFolder->SendNotification(NodeEventKind{kind}, fFolder);

  std::vector<uint32_t> missing;
  const SeenEvents seen = fClient.Take();
  for (uint32_t kind = kEventDeleted; kind <= kEventIconPositionsWritten; ++kind) {
    if (std::ranges::count(seen, kind, &SeenEvent::kind) == 0) missing.push_back(kind);
  }
  EXPECT_THAT(missing,
              testing::ElementsAre(kEventChildAdded, kEventChildDeleted, kEventChildPropertyChanged,
                                   kEventSyncCompleted, kEventSyncStarted, kEventListUpdated,
                                   kEventIconPositionsWritten));
}

// The file's own registration is served first, then the folder's with the kind changed to the one
// for a child. "top" is observed too but gets nothing, as a forwarded event is not forwarded
// again: two events, not three.
TEST_F(DeliveryTest, AChangeClimbsOneLevelWithItsValue) {
  Observe(Node("top"), kNotifyChildren);
  Observe(fFolder, kNotifyChildren);
  Observe(fFile, kNotifySelf);
  fFile->SendNotification(kEventPropertyChanged, fFile, kSomeProperty, kStatusBusy);

  const std::vector<TNodeEventPtr> events = fClient.TakeWhole();
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0]->fEventKind, kEventPropertyChanged);
  EXPECT_EQ(events[0]->fNotifier->Node(), fFile);
  EXPECT_EQ(events[1]->fEventKind, kEventChildPropertyChanged);
  EXPECT_EQ(events[1]->fNotifier->RegistrationParent(), fFolder);
  EXPECT_EQ(events[1]->GetNode(), fFile);
  EXPECT_EQ(events[1]->fProperty, kSomeProperty);
  EXPECT_EQ(events[1]->fPropertyValue, TPropertyValue(kStatusBusy));
}

TEST_F(DeliveryTest, TheSuperRootHearsOfAChangedVolume) {
  const TNodePtr volume = TGlobalNodes::BootNode();
  Observe(TGlobalNodes::RootNode(), kNotifyChildren);
  Change(volume);
  // The folder is no volume, so its change goes to "top" only, and the super root must not hear of
  // it.
  Change(fFolder);
  SeenEvents seen = fClient.Take();
  // The volume may have other changes of its own meanwhile, which don't matter here.
  std::erase_if(seen, [](const SeenEvent& event) { return event.property != kSomeProperty; });
  EXPECT_EQ(seen, (SeenEvents{{kEventChildPropertyChanged, volume, kSomeProperty}}));
}

TEST_F(DeliveryTest, EachReplicaOfAChildGetsItsOwnEvent) {
  const TRef<WvVKNode*> original = WvNodeFromTNode(fFile);
  const TRef<WvNode*> first = TReplicaRegistry::FindOrAdd(*original, &fFile);
  const TRef<WvNode*> second = TReplicaRegistry::FindOrAdd(*original, &fFolder);
  Observe(fFolder, kNotifyChildren);
  fFolder->SendNotification(kEventChildDeleted, fFile);
  fFolder->SendNotification(kEventChildAdded, fFile);

  std::vector<NodeRef> handles;
  for (const TNodeEventPtr& event : fClient.TakeWhole()) handles.push_back(event->fWvNode.get());
  // The deletion is queued for the original and then for both replicas, the addition for the
  // original alone: 3 + 1 = 4 handles.
  EXPECT_EQ(handles, (std::vector{original->nodeRef(), first->nodeRef(), second->nodeRef(),
                                  original->nodeRef()}));
}

TEST_F(DeliveryTest, ABatchKeepsItsOrderAndWakesOnce) {
  Observe(fFolder, kNotifyChildren);
  TNodeEventPtrs batch;
  batch.AddEvent(fFolder, kEventChildAdded, fFile);
  // These are addressed to the file, which nobody observes. They reach the client through the
  // folder, as changes of a child.
  batch.AddPropertyChanges(fFile, std::array{prName, prLogicalSize});
  batch.AddEvent(fFolder, kEventSyncCompleted, fFolder);
  batch.SendNotifications();

  EXPECT_EQ(batch.Count(), 0u);
  // Four events reach one registration, which is tickled once after the last of them. The end of a
  // listing forces no wake-up of its own in a batch.
  EXPECT_EQ(WakeUpsUntilAllIsQuiet(), 1);
  EXPECT_EQ(fClient.Take(), (SeenEvents{{kEventChildAdded, fFile},
                                        {kEventChildPropertyChanged, fFile, prName},
                                        {kEventChildPropertyChanged, fFile, prLogicalSize},
                                        {kEventSyncCompleted, fFolder}}));
}

// As when two threads list the folder, and the slower one has seen the older state.
TEST_F(DeliveryTest, AChildThatIsGoneIsNotAnnouncedAnyMore) {
  Observe(fFolder, kNotifyChildren);
  // Only the file's state changes here. The two calls below then send the events in the order in
  // which the threads would.
  fFile->Remove(/*removeStoreProperties=*/false, nullptr);
  fFolder->SendNotification(kEventChildDeleted, fFile);
  fFolder->SendNotification(kEventChildAdded, fFile);
  EXPECT_EQ(fClient.Take(), (SeenEvents{{kEventChildDeleted, fFile}}));
}

TEST_F(DeliveryTest, AChangeRightAfterAWakeUpGetsOneOfItsOwn) {
  Observe(fFile, kNotifySelf);
  Change(fFile);
  EXPECT_EQ(WakeUpsNow(), 1);
  Change(fFile);
  // The second change comes too soon after the wake-up for another at once, so it shows only when
  // the clock has moved on.
  EXPECT_EQ(WakeUpsUntilAllIsQuiet(), 1);
}

TEST_F(DeliveryTest, TheEndOfAListingIsNotThrottled) {
  Observe(fFolder, kNotifyChildren);
  fFolder->SendNotification(kEventSyncStarted, fFolder);
  EXPECT_EQ(WakeUpsNow(), 1);
  fFolder->SendNotification(kEventSyncCompleted, fFolder);
  // No time has passed since the first wake-up, so a throttled event would give 0 here.
  EXPECT_EQ(WakeUpsNow(), 1);
}

TEST_F(DeliveryTest, AClientWhoseLoopStoodStillIsWokenOnce) {
  Observe(fFile, kNotifySelf);
  for (int i = 0; i < 5; ++i) {
    Change(fFile);
    // The clock moves but the wake-ups are not run. Five changes, 10 s apart, must still not pile
    // up into five calls.
    AdvanceClock(10s);
  }
  EXPECT_EQ(WakeUpsNow(), 1);
}

TEST_F(DeliveryTest, AClientThatHasLetGoIsNotCalledAndFindsNoEvents) {
  Observe(fFile, kNotifySelf);
  Change(fFile);
  Change(fFile);
  // Both events are queued by now and the client has not been woken yet. Letting go has to undo
  // both.
  fClient.StopObserving(fFile, kNotifySelf);
  EXPECT_EQ(WakeUpsUntilAllIsQuiet(), 0);
  EXPECT_EQ(fClient.Take(), SeenEvents());
}

// Nothing wakes its client, so they would pile up.
TEST_F(DeliveryTest, NoEventsAreQueuedForARegistrationWithoutOptions) {
  Observe(fFile, kNotifyChildren);  // a file does not take it
  // The registration has no options left, so its count is 0 and the event is dropped before it
  // gets to the queue.
  Change(fFile);
  fClient.Observe(fFile, kNotifySelf);  // or Take would drop what is there
  EXPECT_EQ(fClient.Take(), SeenEvents());
}

TEST_F(DeliveryTest, AClientWithoutADispatchQueueIsWokenOnTheMainLoop) {
  bool isWoken = false;
  // Without an `info` this is a notifier of its own and not the one of fClient, whose wake-ups go
  // to another queue.
  const auto notifier = TClientChangeNotifier::Make(
      {}, fClient.Queue(), [&](OpaqueEventQueue) { isWoken = true; }, nullptr);
  fFile->RegisterChangeNotification(notifier.get(), kNotifySelf);
  Change(fFile);
  // Sending an event must not call the client from within; the call waits for the main loop.
  EXPECT_FALSE(isWoken);
  RunLoop::main()->runDue();
  EXPECT_TRUE(isWoken);
  // The wake function refers to a local variable, so the registration must not outlive this test.
  fFile->UnregisterChangeNotification(notifier.get(), fFile, kNotifySelf);
}

TEST_F(DeliveryTest, NothingIsDeliveredInAClosedContext) {
  Observe(fFile, kNotifySelf);
  // The registration stays, so it is the closed context alone that stops the event.
  Close();
  Change(fFile);
  EXPECT_EQ(fClient.Take(), SeenEvents());
}

}  // namespace
