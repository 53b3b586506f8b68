/*
 * Tests how notifiers are shared, how long they live and which way they wake their client. The
 * fixture's client counts retains and releases in an integer, and its callbacks append words to a
 * string, so a test can compare both which calls came and in what order.
 */
#include "events/ClientNotifier.h"

#include <gtest/gtest.h>

#include <thread>

#include "events/EventQueue.h"

namespace {

class ClientNotifierTest : public testing::Test {
 protected:
  ~ClientNotifierTest() override { TBlockingEventQueue::RemoveClientQueue(fQueue); }

  // Its retain and release count in the integer, which may be null.
  static NodeClientContext Counting(std::atomic<int>* count) {
    // The callbacks don't check for null. They needn't, as a notifier without `info` calls
    // neither.
    return {count, [](void* info) { ++*static_cast<std::atomic<int>*>(info); },
            [](void* info) { --*static_cast<std::atomic<int>*>(info); }};
  }
  TRef<TClientChangeNotifier*> Make(std::atomic<int>* info, DispatchQueue* wakeOn = nullptr) {
    return TClientChangeNotifier::Make(
        Counting(info), fQueue, [this](OpaqueEventQueue) { fCalls += "wake "; }, wakeOn);
  }

  std::atomic<int> fRetained = 0;
  std::string fCalls;
  const OpaqueEventQueue fQueue =
      TBlockingEventQueue::CreateEventQueue([this](OpaqueEventQueue) { fCalls += "tickle "; });
};

TEST_F(ClientNotifierTest, IsSharedByEqualClientsAndGoesWithTheLastOfThem) {
  auto first = Make(&fRetained);
  EXPECT_EQ(Make(&fRetained), first);
  // The other dispatch queue makes another key, so this notifier retains as well. The count goes
  // from 1 to 2 and, as the temporary dies with the statement, back to 1.
  EXPECT_NE(Make(&fRetained, DispatchQueue::make("other").get()), first);
  EXPECT_EQ(fRetained, 1);
  first = nullptr;
  EXPECT_EQ(fRetained, 0);
}

TEST_F(ClientNotifierTest, IsOneOfItsOwnForEachClientWithoutInfo) {
  const auto first = Make(nullptr);
  EXPECT_FALSE(Make(nullptr)->IsSameClient(*first));
  EXPECT_TRUE(first->IsSameClient(*first));
  EXPECT_EQ(first->Info(), nullptr);
}

// Each notifier lives for one statement, so one thread often looks up the key while the other
// drops the last reference. The two must then neither share a dying notifier nor lose a release.
TEST_F(ClientNotifierTest, IsNotHandedOutWhileAnotherThreadDestroysIt) {
  const auto makeMany = [this] {
    for (int i = 0; i < 20'000; ++i) ASSERT_EQ(Make(&fRetained)->Info(), &fRetained);
  };
  std::thread other(makeMany);
  makeMany();
  other.join();
  EXPECT_EQ(fRetained, 0);
}

TEST_F(ClientNotifierTest, WakesAClientWithAHandlerThroughItsQueueWhileThatExists) {
  const auto plain = Make(nullptr);
  // Both contexts lack an `info`, so this one is not shared with `plain` despite the equal queues.
  const auto handling = TClientChangeNotifier::Make({}, fQueue, nullptr, nullptr,
                                                    [this](NodeEventRef) { fCalls += "handle "; });
  for (const auto& notifier : {plain, handling}) {
    notifier->HandleEvents();
    notifier->DispatchEvent(nullptr);
  }
  // The plain one gives "wake " and ignores the event; the other gives "tickle " and then "handle
  // ".
  EXPECT_EQ(fCalls, "wake tickle handle ");

  TBlockingEventQueue::RemoveClientQueue(fQueue);
  for (const auto& notifier : {plain, handling}) notifier->HandleEvents();
  EXPECT_EQ(fCalls, "wake tickle handle ");
}

}  // namespace
