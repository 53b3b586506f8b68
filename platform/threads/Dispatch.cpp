/*
 * Builds `sync` and `after` on top of `async`, so that one version of each serves all kinds of
 * queue, and hands out the serial and shared queues.
 */
#include "platform/threads/Dispatch.h"

#include <array>

#include "platform/threads/EventThread.h"
#include "platform/threads/GlobalQueue.h"
#include "platform/threads/SerialQueue.h"
#include "platform/threads/ThreadPool.h"
#include "platform/threads/TimerThread.h"

void RunBlock(Block& block) {
  StAutoreleaseScope scope;
  if (block) block();
  block = nullptr;
}

void StartLastingThreads() {
  ThreadPool::shared();
  TimerThread::shared();
  EventThread::shared();
}

TRef<DispatchQueue*> DispatchQueue::make(std::string label, Priority priority) {
  return TAutoRef<DispatchQueue*>(new SerialQueue(std::move(label), priority));
}

DispatchQueue* DispatchQueue::global(Priority priority) {
  // Never destroyed: blocks may run until the process has ended.
  static const auto& queues = *new std::array<DispatchQueue*, 4>{
      new GlobalQueue("global queue, high priority", Priority::High),
      new GlobalQueue("global queue, default priority", Priority::Default),
      new GlobalQueue("global queue, utility priority", Priority::Utility),
      new GlobalQueue("global queue, background priority", Priority::Background)};
  // The priority is the index, so the array must keep the order of the enumerators.
  return queues[static_cast<size_t>(priority)];
}

void DispatchQueue::sync(const Block& block) {
  const TRef<DispatchSemaphore*> done = DispatchSemaphore::make(0);
  // The block is captured by reference because this frame stands until the wait ends. The
  // semaphore is held by value: `signal` may still be at work in it when `sync` has returned.
  async([&block, done] {
    block();
    done->signal();
  });
  done->wait();
}

void DispatchQueue::after(std::chrono::nanoseconds delay, Block block) {
  DispatchTimer::make(this, SteadyAfter(delay), std::move(block));
}
