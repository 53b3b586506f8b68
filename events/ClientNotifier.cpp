/*
 * Hands out the notifiers through which clients are woken and given events. Clients with an `info`
 * and an event queue share one notifier for each key, found through a global list under its lock;
 * others get a new one each time. The destructor takes the notifier off that list, so making and
 * destroying may meet on two threads. The client's retain and release callbacks run outside the
 * lock, once for each notifier and not for each reference.
 */
#include "events/ClientNotifier.h"

#include <map>
#include <mutex>
#include <tuple>

#include "events/EventQueue.h"

namespace {

// The living notifiers that have an `info` and an event queue. The list holds no reference, or each
// operation and each observer would leave its notifier behind for good.
struct NotifierList {
  using Key = std::tuple<void*, OpaqueEventQueue, DispatchQueue*>;

  UnfairLock lock;
  std::map<Key, TClientChangeNotifier*> notifiers;
};

// Never destroyed, so a notifier that is released during exit still finds the list and its lock.
NotifierList& ClientNotifierList() {
  static auto& list = *new NotifierList;
  return list;
}

// Counted up before use, so the first client without `info` gets 1 and the next 2. That makes them
// differ in IsSameClient though both have a null `info`, and 0 is left to those with one.
std::atomic<uint64_t> gListenerSerialID = 0;

}  // namespace

TRef<TClientChangeNotifier*> TClientChangeNotifier::Make(const NodeClientContext& context,
                                                         OpaqueEventQueue eventQueue,
                                                         WakeFunction wake,
                                                         DispatchQueue* dispatchQueue,
                                                         Handler handler) {
  const NotifierList::Key key{context.info, eventQueue, dispatchQueue};
  const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(eventQueue);
  // Moves the wake function and the handler away, so it may run only once in a call. When a listed
  // notifier is returned it doesn't run, and the arguments are dropped.
  const auto construct = [&] {
    return new TClientChangeNotifier(context, eventQueue, queue, std::move(wake), dispatchQueue,
                                     std::move(handler));
  };

  TClientChangeNotifier* made = nullptr;
  if (context.info && eventQueue) {
    NotifierList& list = ClientNotifierList();
    const std::lock_guard guard(list.lock);
    // A new key gets a null entry here, which the code below fills in under the same lock.
    TClientChangeNotifier*& listed = list.notifiers[key];
    // One whose count has reached 0 is about to leave the list.
    if (listed && listed->AddPtrReference()) return TAutoRef(listed);
    made = listed = construct();
  } else {
    made = construct();
  }
  // Only a new notifier gets here. The lock is free again, so the callback may itself use
  // notifiers.
  if (context.info && context.retain) context.retain(context.info);
  return TAutoRef(made);
}

TClientChangeNotifier::TClientChangeNotifier(const NodeClientContext& context,
                                             OpaqueEventQueue eventQueue,
                                             std::shared_ptr<TBlockingEventQueue> queue,
                                             WakeFunction wake, DispatchQueue* dispatchQueue,
                                             Handler handler)
    : fContext(context),
      fSerial(context.info ? 0 : ++gListenerSerialID),
      fEventQueue(eventQueue),
      fQueue(std::move(queue)),
      fDispatchQueue(dispatchQueue),
      fWakeFunction(std::move(wake)),
      fHandler(std::move(handler)) {}

TClientChangeNotifier::~TClientChangeNotifier() {
  if (fContext.info && fEventQueue) {
    NotifierList& list = ClientNotifierList();
    const std::lock_guard guard(list.lock);
    const auto found = list.notifiers.find({fContext.info, fEventQueue, fDispatchQueue.get()});
    // Make may have put a new notifier under this key after the count of this one reached 0. That
    // entry must stay, or the next equal client would get a second notifier.
    if (found != list.notifiers.end() && found->second == this) list.notifiers.erase(found);
  }
  // Runs after the lock is released, since the client's callback may do anything, such as drop
  // another notifier.
  if (fContext.info && fContext.release) fContext.release(fContext.info);
}

// The key keeps the null, so a notifier made with null and one made with the main queue are not
// shared, though both wake there.
DispatchQueue* TClientChangeNotifier::WakeQueue() const {
  return fDispatchQueue ? fDispatchQueue.get() : DispatchQueue::main();
}

void TClientChangeNotifier::HandleEvents() const {
  if (!fQueue || fQueue->IsRemoved()) return;
  // The handler decides, even if there is a wake function too.
  if (fHandler) {
    fQueue->Tickle();
  } else if (fWakeFunction) {
    fWakeFunction(fEventQueue);
  }
}

// Without a handler the event is ignored. The event queue is not asked, unlike in HandleEvents.
void TClientChangeNotifier::DispatchEvent(NodeEventRef event) const {
  if (fHandler) fHandler(event);
}
