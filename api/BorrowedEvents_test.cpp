#include "api/BorrowedEvents.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "events/Context.h"
#include "events/EventQueue.h"
#include "events/tasks/NodeRequest.h"
#include "tamsket/Operations.h"
#include "tamsket/Tasks.h"

namespace {

// A queue whose events are counted while they live: each holds the same task.
class BorrowedEventsTest : public testing::Test {
 protected:
  ~BorrowedEventsTest() override { NodeDisposeEventQueue(fQueue); }

  void Send(int count = 1, const TPropertyValue& value = {}) {
    for (int i = 0; i < count; ++i) {
      TBlockingEventQueue::EventQueueFromID(fQueue)->Enqueue(
          TNodeEventPtr::CreateNodeEvent(kEventMoved, TNodePtr(), prNullProperty, value, fTask));
    }
  }
  long Alive() const { return fTask.use_count() - 1; }

  // Null when there is none.
  static NodeEventRef Next(OpaqueEventQueue queue) {
    NodeEventRef event = nullptr;
    const bool found = NodeEventGetNextEvent(&event, queue);
    EXPECT_EQ(found, event != nullptr);
    return event;
  }
  NodeEventRef Next() const { return Next(fQueue); }
  static NodeEventKind KindOf(NodeEventRef event) {
    NodeEventKind kind = {};
    EXPECT_EQ(NodeEventGetKind(event, &kind), kStatusOK);
    return kind;
  }

  const std::shared_ptr<TNodeTask> fTask = std::make_shared<TNodeTask>(
      TNodePtr(), kTaskNone, prNullProperty, TPropertyValue(), kNoOptions);
  const OpaqueEventQueue fQueue = NodeNewEventQueueWithTickleBlock(nullptr);
};

TEST_F(BorrowedEventsTest, LiveUntilTheThreadReadsTheQueueAgainAfterItWasEmpty) {
  Send(2);
  const NodeEventRef first = Next();
  const NodeEventRef second = Next();
  EXPECT_FALSE(Next());
  EXPECT_EQ(KindOf(first), kEventMoved);
  EXPECT_EQ(KindOf(second), kEventMoved);
  QkRetain(second);
  EXPECT_FALSE(Next());
  EXPECT_EQ(Alive(), 1);
  QkRelease(second);
  EXPECT_EQ(Alive(), 0);
}

TEST_F(BorrowedEventsTest, LiveUntilTheThreadDisposesOfTheQueue) {
  Send();
  Next();
  NodeDisposeEventQueue(fQueue);
  EXPECT_EQ(Alive(), 0);
}

TEST_F(BorrowedEventsTest, LiveWhileTheirHandlerDisposesOfTheQueue) {
  TContext::CountOpen();
  std::function<void()> dispose = [&] {
    NodeDisposeEventQueue(fQueue);
    EXPECT_EQ(Alive(), 1);
  };
  const NodeEventHandlerBlock handler{
      [](void* info, NodeEventRef) { (*static_cast<std::function<void()>*>(info))(); },
      {&dispose, nullptr, nullptr}};
  OperationOptionsBlock options = {};
  options.eventQueue = fQueue;
  options.handler = &handler;
  TNodeEvent::Notify({kEventOperationStatus, {}, prNullProperty, {}, fTask}, options);
  NodeDispatchEvent(Next());
  EXPECT_EQ(Alive(), 0);
  TContext::CountClose();
}

TEST_F(BorrowedEventsTest, LiveUntilTheThreadEnds) {
  Send();
  std::thread([&] {
    Next();
    EXPECT_EQ(Alive(), 1);
  }).join();
  EXPECT_EQ(Alive(), 0);
}

TEST_F(BorrowedEventsTest, LiveUntilTheScopeEndsInWhichTheyWereRead) {
  Send(2);
  const VKAutoreleaseScope scope = VKAutoreleaseScopeBegin();
  const NodeEventRef event = Next();
  Next();
  EXPECT_FALSE(Next());
  EXPECT_FALSE(Next());
  EXPECT_EQ(KindOf(event), kEventMoved);
  VKAutoreleaseScopeEnd(scope);
  EXPECT_EQ(Alive(), 0);
}

// What was read outside must not go while a callback reads the rest, and must go afterwards.
TEST_F(BorrowedEventsTest, OutliveAScopeThatReadsOn) {
  Send(2);
  const NodeEventRef outside = Next();
  for (int round = 0; round < 2; ++round) {
    const VKAutoreleaseScope scope = VKAutoreleaseScopeBegin();
    EXPECT_EQ(Next() != nullptr, round == 0);
    EXPECT_FALSE(Next());
    VKAutoreleaseScopeEnd(scope);
  }
  EXPECT_EQ(KindOf(outside), kEventMoved);
  EXPECT_EQ(Alive(), 1);
  EXPECT_FALSE(Next());
  EXPECT_EQ(Alive(), 0);
}

TEST_F(BorrowedEventsTest, OutliveAQueueThatAnotherThreadDisposesOf) {
  OpaqueEventQueue other = 0;
  ASSERT_EQ(NodeNewEventQueue(&other), kStatusOK);
  const auto readOther = [&] {
    TBlockingEventQueue::EventQueueFromID(other)->Enqueue(
        TNodeEventPtr::CreateNodeEvent(kEventDeleted, TNodePtr()));
    EXPECT_EQ(KindOf(Next(other)), kEventDeleted);
    EXPECT_FALSE(Next(other));
  };
  Send();
  const NodeEventRef event = Next();
  std::thread([&] { NodeDisposeEventQueue(fQueue); }).join();
  readOther();
  EXPECT_EQ(KindOf(event), kEventMoved);
  // The thread goes round its queues once more, so it has done with the event.
  readOther();
  readOther();
  EXPECT_EQ(Alive(), 0);
  NodeDisposeEventQueue(other);
}

// An event may hold the last reference to a client, whose callback then runs.
TEST_F(BorrowedEventsTest, MayReadTheirQueueWhileTheyGo) {
  struct Client final : ZvObject {
    Client(OpaqueEventQueue queue, int& count) : events(queue), released(count) {}
    ~Client() override {
      ++released;
      EXPECT_FALSE(Next(events));
    }
    const OpaqueEventQueue events;
    int& released;
  };
  int released = 0;
  for (const bool disposes : {false, true}) {
    const TRef<ZvObject*> client = TAutoRef<ZvObject*>(new Client(fQueue, released));
    Send(3, TPropertyValue(client.get()));
    while (Next()) {
    }
    disposes ? static_cast<void>(NodeDisposeEventQueue(fQueue)) : static_cast<void>(Next());
  }
  EXPECT_EQ(released, 2);
}

TEST_F(BorrowedEventsTest, DoNotGatherInAThreadWithoutAScope) {
  const NodeRequestRef request = NodeCreateNewRequest(nullptr);
  TNodeRequest::FromHandle(request)->SetTask(fTask);
  const NodeTaskRef task = NodeRequestGetTask(request);
  const long aliveAtFirst = Alive();
  for (int round = 0; round < 1'000; ++round) {
    Send(100);
    while (Next()) ASSERT_EQ(NodeRequestGetTask(request), task);
    ASSERT_EQ(Alive(), aliveAtFirst + 100);
  }
  NodeDisposeRequest(request);
}

}  // namespace
