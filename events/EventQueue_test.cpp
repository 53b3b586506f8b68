/*
 * Exercises the event queue through its handles and the shared pointer behind them: the order of
 * events, what removal lets go of, and calls back into the registry during a removal. The events
 * carry no node.
 */
#include "events/EventQueue.h"

#include <gtest/gtest.h>

#include "platform/objects/ObjectSide.h"

namespace {

using Queue = TBlockingEventQueue;

TNodeEventPtr Event(NodeEventKind kind) {
  return TNodeEventPtr::CreateNodeEvent(kind, TNodePtr());
}

TEST(EventQueue, NeverUsesAHandleAgain) {
  const OpaqueEventQueue first = Queue::CreateEventQueue();
  Queue::RemoveClientQueue(first);
  // The second removal finds no entry in the registry and changes nothing.
  Queue::RemoveClientQueue(first);
  EXPECT_GT(Queue::CreateEventQueue(), first);
  EXPECT_EQ(Queue::EventQueueFromID(first), nullptr);
  // The serial is counted up before use, so the first handle is 1 and 0 names no queue.
  EXPECT_EQ(Queue::EventQueueFromID(0), nullptr);
}

TEST(EventQueue, GivesItsEventsInOrder) {
  const std::shared_ptr queue = Queue::EventQueueFromID(Queue::CreateEventQueue());
  queue->Enqueue(Event(kEventMoved));
  queue->Enqueue(Event(kEventDeleted));
  queue->Tickle();
  EXPECT_EQ(queue->TakeNextEvent()->fEventKind, kEventMoved);
  EXPECT_EQ(queue->TakeNextEvent()->fEventKind, kEventDeleted);
  EXPECT_FALSE(queue->TakeNextEvent());
}

TEST(EventQueue, KeepsNothingOnceItIsRemoved) {
  const auto clientData = std::make_shared<int>();
  const OpaqueEventQueue handle = Queue::CreateEventQueue([clientData](OpaqueEventQueue) {});
  const std::shared_ptr queue = Queue::EventQueueFromID(handle);
  const auto enqueue = [&] {
    TNodeEventPtr event = Event(kEventMoved);
    // Shows whether the queue still holds the event, as the local reference is moved away.
    const TWeakRef<NodeEventRef> weak(event.AsEventRef());
    queue->Enqueue(std::move(event));
    return weak;
  };

  const auto early = enqueue();
  EXPECT_TRUE(early.get());
  Queue::RemoveClientQueue(handle);
  EXPECT_FALSE(early.get());
  // This event arrives after the removal: Enqueue sees the flag and drains the queue itself.
  EXPECT_FALSE(enqueue().get());
  EXPECT_EQ(clientData.use_count(), 1);
}

TEST(EventQueue, LetsAClientUseQueuesWhileItsBlockIsReleased) {
  OpaqueEventQueue made = 0;
  // The deleter runs even for a null pointer. It takes the registry's lock, so a removal that
  // destroyed the tickle function under that lock would hang here.
  std::shared_ptr<void> clientData(nullptr, [&](void*) { made = Queue::CreateEventQueue(); });
  Queue::RemoveClientQueue(
      Queue::CreateEventQueue([data = std::move(clientData)](OpaqueEventQueue) {}));
  EXPECT_NE(made, 0u);
}

}  // namespace
