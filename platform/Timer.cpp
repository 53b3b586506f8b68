/*
 * Fires timers on their queues at a steady time that can be moved forward. One thread sleeps until
 * the earliest timer in a map sorted by time, takes it out and calls fire(), which hands run() to
 * the timer's queue. Whichever of fire() and cancel() takes fQueue first decides what becomes of
 * the block.
 */
#include <condition_variable>
#include <map>
#include <mutex>

#include "platform/Dispatch.h"
#include "platform/Thread.h"

namespace {
std::atomic<std::chrono::nanoseconds> gAdvanced{};
}

// The one thread that waits for all timers. Cancelled ones stay until their time: they are small.
class TimerThread {
 public:
  static TimerThread& shared() {
    static auto& thread =
        *new TimerThread;  // never destroyed: it waits until the process has ended
    return thread;
  }

  void add(SteadyTime time, const TRef<DispatchTimer*>& timer) {
    std::lock_guard guard(fLock);
    // The new thread waits in run() for fLock, held here. After a failed start the flag stays
    // false, and the next add() tries again.
    if (!fHasThread) fHasThread = StartThread("tamsket timers", [this] { run(); });
    const auto place = fTimers.emplace(time, timer);
    // Only a new earliest timer shortens the sleep. One with an equal time goes behind those
    // already there.
    if (place == fTimers.begin()) fWake.notify_one();
  }

  void lookAgain() {
    std::lock_guard guard(fLock);
    fWake.notify_one();
  }

 private:
  TimerThread() = default;

  void run() {
    std::unique_lock guard(fLock);
    for (;;) {
      if (fTimers.empty()) {
        fWake.wait(guard);
      } else if (const auto rest = fTimers.begin()->first - SteadyNow(); rest.count() > 0) {
        // Capped, so that a huge rest cannot overflow the end of the wait. After any wake-up the
        // loop works out the rest anew.
        fWake.wait_for(guard, std::min(rest, kForEver));
      } else {
        const TRef<DispatchTimer*> due = std::move(fTimers.extract(fTimers.begin()).mapped());
        // Without the lock, so that what fire() sets off can add timers.
        guard.unlock();
        due->fire();
        guard.lock();
      }
    }
  }

  std::mutex fLock;
  std::condition_variable fWake;
  std::multimap<SteadyTime, TRef<DispatchTimer*>> fTimers;  // guarded by fLock
  bool fHasThread = false;                                  // guarded by fLock
};

SteadyTime SteadyNow() {
  return std::chrono::steady_clock::now() + gAdvanced.load();
}

void AdvanceClock(std::chrono::nanoseconds time) {
  gAdvanced = gAdvanced.load() + time;
  // The thread sleeps for a rest worked out from the old time.
  TimerThread::shared().lookAgain();
}

TRef<DispatchTimer*> DispatchTimer::make(DispatchQueue* queue, SteadyTime time, Block block) {
  TRef<DispatchTimer*> timer{TAutoRef(new DispatchTimer(queue, std::move(block)))};
  TimerThread::shared().add(time, timer);
  return timer;
}

void DispatchTimer::fire() {
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    queue = std::move(fQueue);
  }
  // The block holds a reference, so the timer lives until run() is done.
  if (queue) queue->async([self = TRef<DispatchTimer*>(this)] { self->run(); });
}

void DispatchTimer::run() {
  bool isWanted;
  {
    std::lock_guard guard(fLock);
    isWanted = !fIsCancelled;
  }
  if (isWanted) fBlock();
  // Lets go of what the block holds here on the queue, not wherever the last reference to the
  // timer ends.
  fBlock = nullptr;
}

void DispatchTimer::cancel() {
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    fIsCancelled = true;
    // Empty if fire() came first: then run() sees fIsCancelled and drops the block itself.
    queue = std::move(fQueue);
  }
  // Does nothing but carry the block to the queue, so that it is destroyed there.
  if (queue) queue->async([block = std::move(fBlock)] {});
}
