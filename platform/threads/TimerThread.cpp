/*
 * Keeps the timers in a map ordered by turn, while one lasting thread sleeps until the first is
 * due, takes it out and fires it without holding the lock.
 */
#include "platform/threads/TimerThread.h"

#include "platform/threads/Thread.h"

TimerThread& TimerThread::shared() {
  static auto& thread = *new TimerThread;  // never destroyed: it waits until the process has ended
  return thread;
}

TimerThread::TimerThread() {
  StartLastingThread("tamsket timers", [this] {
    for (;;) waitForNext()->fire();
  });
}

void TimerThread::add(DispatchTimer* timer) {
  std::lock_guard guard(fLock);
  const auto place = fTimers.emplace(timer->fTurn, timer).first;
  // Only a new first timer shortens the sleep; for a later one the thread wakes early enough
  // anyway.
  if (place == fTimers.begin()) fWake.notify_one();
}

void TimerThread::remove(DispatchTimer* timer) {
  std::unique_lock guard(fLock);
  const auto removed = fTimers.extract(timer->fTurn);
  // Unlocks before `removed` goes out of scope, since that may release the timer. If the timer was
  // already taken to be fired, the node is empty.
  guard.unlock();
}

void TimerThread::lookAgain() {
  std::lock_guard guard(fLock);
  // waitForNext() holds the lock from reading the clock until it sleeps, so this wake cannot fall
  // in between and be lost.
  fWake.notify_one();
}

TRef<DispatchTimer*> TimerThread::waitForNext() {
  std::unique_lock guard(fLock);
  for (;;) {
    fWake.wait(guard, [this] { return !fTimers.empty(); });
    const SteadyTime time = fTimers.begin()->first.first;
    const SteadyTime now = SteadyNow();
    // Compared first, since the distance to a time long past would overflow.
    if (time <= now) return std::move(fTimers.extract(fTimers.begin()).mapped());
    fWake.wait_for(guard, std::min(time - now, kForEver));
  }
}
