// A queue whose blocks one thread runs when it chooses to.
//
// The main loop belongs to the process's main thread. A program that has a loop of its own polls
// `descriptor` there and calls `runDue`; another one calls `run`. While nobody runs the main loop
// its blocks wait, so nothing but a client's own wake-ups may depend on it.
//
// Any thread may call `async`, `stop` and `descriptor`. The other calls belong to the loop's
// thread; a block may make them again.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include "platform/threads/Dispatch.h"

class RunLoop final : public DispatchQueue {
 public:
  static RunLoop* main();
  // The calling thread's own.
  static RunLoop* current();
  // A queue that belongs to no thread, for tests that run what they test one step at a time.
  static TRef<RunLoop*> make(std::string label);

  const std::string& label() const override { return fLabel; }
  void async(Block block) override;

  // Readable while blocks are due. -1 when the system has no descriptor left.
  int descriptor();
  // Runs the blocks that are due now, not those that they add. Tells whether there were any.
  bool runDue();

  // Runs blocks until somebody stops the loop. A stop that came before ends it at once.
  void run();
  void stop();

  // Runs blocks until the condition holds, and tells whether it came to that.
  bool runUntil(const std::function<bool()>& condition,
                std::chrono::nanoseconds limit = std::chrono::seconds(60));

 private:
  explicit RunLoop(std::string label) : fLabel(std::move(label)) {}
  ~RunLoop() override;
  bool runNext(std::unique_lock<std::mutex>& guard);

  const std::string fLabel;

  std::mutex fLock;
  std::condition_variable fWake;
  std::deque<Block> fBlocks;  // guarded by fLock
  bool fIsStopped = false;    // guarded by fLock
  int fDescriptor = -1;       // made when asked for; guarded by fLock
};

// Whether the caller is the thread that the process began with.
bool IsMainThread();
