// A client's queue of events. The client holds only its number, which a registry looks up.
//
// Any thread may call. The queue has no bound, and reading it never waits.
#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "events/NodeEvent.h"
#include "foundation/BlockingQueue.h"

class TBlockingEventQueue {
 public:
  using TickleFunction = std::function<void(OpaqueEventQueue)>;

  static OpaqueEventQueue CreateEventQueue(TickleFunction tickle = nullptr);
  // Null when the queue was removed, or never existed.
  static std::shared_ptr<TBlockingEventQueue> EventQueueFromID(OpaqueEventQueue handle);
  // Lets go of the events and the tickle function. An operation whose question was still in the
  // queue is cancelled. An unknown handle is ignored.
  static void RemoveClientQueue(OpaqueEventQueue handle);

  TBlockingEventQueue(OpaqueEventQueue serial, TickleFunction tickle);

  bool IsRemoved() const { return fIsRemoved; }

  // Wakes nobody. A removed queue drops the event.
  void Enqueue(TNodeEventPtr event);
  // The first event, or none. Those of a registration that was given up meanwhile are dropped.
  TNodeEventPtr TakeNextEvent();

  // Calls the tickle function, if there is one, on this thread.
  void Tickle();

 private:
  void Drain();

  const OpaqueEventQueue fSerial;
  TBlockingQueue<TNodeEventPtr> fEvents;
  std::atomic<bool> fIsRemoved = false;

  UnfairLock fLock;
  std::shared_ptr<const TickleFunction> fTickle;  // guarded by fLock
};
