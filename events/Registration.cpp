/*
 * Makes registrations and wakes their clients. Tickle() asks the throttle, then queues a wake-up
 * at once or sets a timer for the deadline. Either one reaches the registration through its weak
 * link, and WakeUp() calls the client if an option is still held.
 */
#include "events/Registration.h"

#include "foundation/Activity.h"

namespace {

std::recursive_mutex& RegistrationLock() {
  // Never destroyed, so threads that still run at exit can lock it.
  static auto& mutex = *new std::recursive_mutex;
  return mutex;
}

}  // namespace

StRegistrationLock::StRegistrationLock() : fGuard(RegistrationLock()) {}

TRef<TVKNotifier*> TVKNotifier::Make(TClientChangeNotifier* client, const TNodePtr& node,
                                     const TNodePtr& registrationParent) {
  return TAutoRef(new TVKNotifier(client, node, registrationParent));
}

TVKNotifier::TVKNotifier(TClientChangeNotifier* client, const TNodePtr& node,
                         const TNodePtr& parent)
    : fClientNotifier(client),
      fNode(node),
      fRegistrationParent(parent == node ? nullptr : parent.get()),
      fParentIdentity(parent.get()) {
  fLink->registration = this;
}

TVKNotifier::~TVKNotifier() {
  // Waits for a wake-up that is just reading the pointer, so the object stays in place until that
  // one has tried to take its reference.
  const std::lock_guard guard(fLink->lock);
  fLink->registration = nullptr;
}

TNodePtr TVKNotifier::RegistrationParent() const {
  return fNode == fParentIdentity ? fNode : fRegistrationParent.Lock();
}

void TVKNotifier::Tickle(bool force) {
  if (!fClientNotifier) return;
  std::unique_lock guard(fTickleLock);
  // The clock is read under the lock, so the times that the throttle sees never go back.
  const TThrottle::Action action = fThrottle.Tickle(SteadyNow(), force);
  const SteadyTime deadline = fThrottle.Deadline();
  guard.unlock();

  DispatchQueue* const queue = fClientNotifier->WakeQueue();
  if (action == TThrottle::Action::WakeNow) {
    // Further tickles add no second block until this one has begun to run.
    if (!fIsWakeUpQueued.exchange(true)) queue->async(IfStillThere(&TVKNotifier::WakeUp));
  } else if (action == TThrottle::Action::WakeLater) {
    DispatchTimer::make(queue, deadline, IfStillThere(&TVKNotifier::HandleDeferredTickle));
  }
}

Block TVKNotifier::IfStillThere(void (TVKNotifier::*member)()) const {
  return [link = fLink, member] {
    std::unique_lock guard(link->lock);
    TVKNotifier* const registration = link->registration;
    if (!registration || !registration->AddPtrReference()) return;
    // The reference taken below may be the last one, and the destructor takes this same lock.
    guard.unlock();
    (TAutoRef(registration).get()->*member)();
  };
}

void TVKNotifier::WakeUp() {
  fIsWakeUpQueued = false;  // before the client looks at its queue
  if (RegistrationCount() > 0) ExceptionSafeBlock([this] { fClientNotifier->HandleEvents(); });
}

void TVKNotifier::HandleDeferredTickle() {
  {
    const std::lock_guard guard(fTickleLock);
    fThrottle.DeadlineReached();
  }
  // Outside the tickle lock, because the client's handler may cause another tickle.
  WakeUp();
}
