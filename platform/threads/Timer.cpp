/*
 * Runs blocks on a dispatch queue at a set time, on a steady clock that can be moved forward. The
 * queue reference decides who finishes a timer: fire() and cancel() both move it out under fLock,
 * so one gets it and the other finds null.
 */
#include <atomic>
#include <mutex>

#include "platform/threads/Dispatch.h"
#include "platform/threads/TimerThread.h"

namespace {
std::atomic<std::chrono::nanoseconds> gAdvanced{};
std::atomic<uint64_t> gTimersMade = 0;
}  // namespace

SteadyTime SteadyNow() {
  return std::chrono::steady_clock::now() + gAdvanced.load();
}

void AdvanceClock(std::chrono::nanoseconds time) {
  gAdvanced = gAdvanced.load() + time;
  TimerThread::shared().lookAgain();
}

TRef<DispatchTimer*> DispatchTimer::make(DispatchQueue* queue, SteadyTime time, Block block) {
  // The count keeps timers with equal times apart in the thread's map.
  TRef<DispatchTimer*> timer{
      TAutoRef(new DispatchTimer(queue, {time, ++gTimersMade}, std::move(block)))};
  TimerThread::shared().add(timer.get());
  return timer;
}

void DispatchTimer::fire() {
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    queue = std::move(fQueue);
  }
  if (queue) queue->async([self = TRef<DispatchTimer*>(this)] { self->run(); });
}

void DispatchTimer::run() {
  bool isWanted;
  {
    std::lock_guard guard(fLock);
    // Catches a cancel() that came after fire() had already queued this run.
    isWanted = !fIsCancelled;
  }
  if (isWanted) fBlock();
  fBlock = nullptr;
}

void DispatchTimer::cancel() {
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    fIsCancelled = true;
    queue = std::move(fQueue);
  }
  if (!queue) return;
  // Moves the block into an empty task, so that its captures are released on the queue and not by
  // the cancelling thread.
  queue->async([block = std::move(fBlock)] {});
  TimerThread::shared().remove(this);
}
