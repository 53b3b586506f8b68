// Queues, timers and semaphores: where the system's work runs.
//
// A serial queue runs its blocks one at a time and in order, on whatever thread is free. A thread
// that waits inside a block is no thread that another queue lacks: the pool grows. Every block runs
// in an autorelease scope of its own. Any thread may use these objects.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "platform/Object.h"

using Block = std::function<void()>;
using SteadyTime = std::chrono::steady_clock::time_point;

class DispatchQueue : public ZvObject {
 public:
  enum class Priority { High, Default, Utility, Background };

  // A new serial queue. It lives as long as it is held or has work.
  static TRef<DispatchQueue*> make(std::string label, Priority priority = Priority::Default);
  // The shared queue of a priority, which runs any number of blocks at once.
  static DispatchQueue* global(Priority priority);
  // Runs its blocks on the main thread while that runs its loop (RunLoop.h).
  static DispatchQueue* main();

  virtual const std::string& label() const = 0;
  virtual void async(Block block) = 0;
  // Waits until the block has run. A block of a serial queue must not call it on that queue.
  void sync(const Block& block);
  void after(std::chrono::nanoseconds delay, Block block);
};
using dispatch_queue_t = DispatchQueue*;

// Runs a block once on a queue, when its time has come. It holds its queue. Setting a new time
// replaces the old one; a time already past is due at once.
class DispatchTimer : public ZvObject {
 public:
  static TRef<DispatchTimer*> make(DispatchQueue* queue, Block handler);

  virtual void setTime(SteadyTime time) = 0;
  // No call of the handler begins after this, on the timer's queue. The handler itself may call it.
  // The block, if any, runs on the queue once the handler can no longer run.
  virtual void cancel(Block cancelled = nullptr) = 0;
};

class DispatchSemaphore : public ZvObject {
 public:
  static TRef<DispatchSemaphore*> make(int count);

  virtual void wait() = 0;
  virtual bool wait(std::chrono::nanoseconds limit) = 0;  // false when the time ran out
  virtual bool signal() = 0;                              // whether a waiting thread was woken
};
