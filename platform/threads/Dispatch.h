// Queues, timers and semaphores: where the system's work runs.
//
// A serial queue runs its blocks one at a time and in order, on whatever thread is free. A thread
// that waits inside a block is no thread that another queue lacks: the pool grows. Every block runs
// in an autorelease scope of its own, and what it captured goes before that scope ends. An
// exception that leaves a block ends the process. Any thread may use these objects. The child of a
// `fork` has none of the threads, so nothing runs there.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <utility>

#include "platform/objects/Object.h"
#include "platform/objects/UnfairLock.h"
#include "platform/threads/Clock.h"

using Block = std::function<void()>;

// Runs a block as every queue does.
void RunBlock(Block& block);

// Starts the three threads that last as long as the process: the one that makes all workers, the
// one for timers and the one that polls descriptors. Each otherwise starts at its first use. They
// and all workers keep the nice value of the thread that started them, and only root can take that
// back. Waits while the system has no thread left; later calls do nothing.
void StartLastingThreads();

class DispatchQueue : public ZvObject {
 public:
  // What has to wait for a thread gets it in this order.
  enum class Priority { High, Default, Utility, Background };

  // A new serial queue. It lives as long as it is held or has work.
  static TRef<DispatchQueue*> make(std::string label, Priority priority = Priority::Default);
  // The shared queue of a priority, which runs many blocks at once: as many as there are
  // processors, and one more for each that waits. From 64 on it adds only one a second, while none
  // begins or ends. So work that may wait for long, as for a server, belongs on a serial queue.
  static DispatchQueue* global(Priority priority);
  // Runs its blocks on the main thread while that runs its loop (RunLoop.h).
  static DispatchQueue* main();

  virtual const std::string& label() const = 0;
  virtual void async(Block block) = 0;
  // Whether the caller is a block of this serial queue. Always false for the shared queues.
  virtual bool isCurrent() const { return false; }
  // Waits until the block has run. A block of a serial queue must not call it on that queue.
  void sync(const Block& block);
  void after(std::chrono::nanoseconds delay, Block block);
};
using dispatch_queue_t = DispatchQueue*;

// Runs a block once on a queue, when its time has come. A time already past is due at once. The
// timer lives until then, whether it is held or not.
class DispatchTimer final : public ZvObject {
 public:
  static TRef<DispatchTimer*> make(DispatchQueue* queue, SteadyTime time, Block block);

  // The block does not begin after this. It may be running, unless this is called on the timer's
  // serial queue. What a block captured that never ran goes on the queue, not under the caller's
  // locks. The timer then lives only as long as it is held.
  void cancel();

 private:
  friend class TimerThread;
  // The time, and a number that keeps timers of the same time in the order of their making.
  using Turn = std::pair<SteadyTime, uint64_t>;

  DispatchTimer(DispatchQueue* queue, Turn turn, Block block)
      : fTurn(turn), fQueue(queue), fBlock(std::move(block)) {}
  void fire();
  void run();

  const Turn fTurn;

  UnfairLock fLock;
  bool fIsCancelled = false;    // guarded by fLock
  TRef<DispatchQueue*> fQueue;  // null once the timer has come or was cancelled; guarded by fLock
  Block fBlock;                 // belongs to who empties fQueue, and then to the queue
};

class DispatchSemaphore final : public ZvObject {
 public:
  static TRef<DispatchSemaphore*> make(int count);

  void wait();
  bool wait(std::chrono::nanoseconds limit);  // false when the time ran out
  bool signal();                              // whether a waiting thread was woken

 private:
  explicit DispatchSemaphore(int count) : fCount(count) {}

  std::mutex fLock;
  std::condition_variable fWake;
  int fCount;        // signals that nobody waited for; guarded by fLock
  int fWaiting = 0;  // threads that no signal was for yet; guarded by fLock
  int fWoken = 0;    // signals that a waiting thread has not taken yet; guarded by fLock
};
