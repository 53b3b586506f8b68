#include "events/EventQueue.h"

#include <mutex>
#include <unordered_map>
#include <utility>

#include "events/Replies.h"
#include "nodes/Node.h"

namespace {

struct Registry {
  UnfairLock lock;
  std::unordered_map<OpaqueEventQueue, std::shared_ptr<TBlockingEventQueue>> queues;
};

Registry& EventQueues() {
  static auto& registry = *new Registry;
  return registry;
}

std::atomic<OpaqueEventQueue> sEventQueueSerial = 0;

// Of two threads that list one folder, one may tell that a child has come after the other has told
// that it is gone. Its observers would then show it for good.
bool AnnouncesWhatIsGone(const TNodeEvent& event) {
  const TNodePtr child = event.fEventKind == kEventChildAdded ? event.GetNode() : TNodePtr();
  return child && child->IsRemoved();
}

bool IsStillWanted(const TNodeEvent& event) {
  if (AnnouncesWhatIsGone(event)) return false;
  return event.GetMonitor() || !event.fNotifier || event.fNotifier->RegistrationCount() > 0;
}

}  // namespace

OpaqueEventQueue TBlockingEventQueue::CreateEventQueue(TickleFunction tickle) {
  const OpaqueEventQueue serial = ++sEventQueueSerial;
  auto queue = std::make_shared<TBlockingEventQueue>(serial, std::move(tickle));
  Registry& registry = EventQueues();
  const std::lock_guard guard(registry.lock);
  registry.queues.emplace(serial, std::move(queue));
  return serial;
}

std::shared_ptr<TBlockingEventQueue> TBlockingEventQueue::EventQueueFromID(
    OpaqueEventQueue handle) {
  Registry& registry = EventQueues();
  const std::lock_guard guard(registry.lock);
  const auto found = registry.queues.find(handle);
  return found == registry.queues.end() ? nullptr : found->second;
}

void TBlockingEventQueue::RemoveClientQueue(OpaqueEventQueue handle) {
  std::shared_ptr<TBlockingEventQueue> queue;
  {
    Registry& registry = EventQueues();
    const std::lock_guard guard(registry.lock);
    if (auto entry = registry.queues.extract(handle)) queue = std::move(entry.mapped());
  }
  if (!queue) return;

  // Notifiers may hold the queue for much longer, so it must keep nothing of the client's.
  queue->fIsRemoved = true;
  queue->Drain();
  std::shared_ptr<const TickleFunction> tickle;  // released after the lock
  const std::lock_guard guard(queue->fLock);
  tickle.swap(queue->fTickle);
}

TBlockingEventQueue::TBlockingEventQueue(OpaqueEventQueue serial, TickleFunction tickle)
    : fSerial(serial),
      fTickle(tickle ? std::make_shared<const TickleFunction>(std::move(tickle)) : nullptr) {}

void TBlockingEventQueue::Enqueue(TNodeEventPtr event) {
  fEvents.Enqueue(std::move(event));
  // Asked afterwards, so that either this thread or the one that removes the queue finds the event.
  if (fIsRemoved) Drain();
}

TNodeEventPtr TBlockingEventQueue::TakeNextEvent() {
  TNodeEventPtr event;
  do {
    fEvents.Dequeue(event, kDontWait);
  } while (event && !IsStillWanted(*event));
  return event;
}

void TBlockingEventQueue::Tickle() {
  std::shared_ptr<const TickleFunction> tickle;
  {
    const std::lock_guard guard(fLock);
    tickle = fTickle;
  }
  if (tickle) (*tickle)(fSerial);
}

void TBlockingEventQueue::Drain() {
  while (const TNodeEventPtr event = TakeNextEvent()) {
    if (event->fReply) TPendingReply::Abandon(event->fReply);
  }
}
