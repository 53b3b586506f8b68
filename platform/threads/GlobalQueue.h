// The queue that runs many blocks at once: as many as there are processors. A block that waits
// gives its place to the next one, up to a limit of 64 threads: blocks that wait for one lock or
// for a dead server gain nothing from more. Only when no block has begun or ended for a second does
// the limit rise, by one, so that blocks which wait for a later one still come to an end.
#pragma once

#include <sys/types.h>

#include <deque>
#include <mutex>
#include <vector>

#include "platform/threads/Dispatch.h"

class GlobalQueue final : public DispatchQueue {
 public:
  GlobalQueue(std::string label, Priority priority);

  const std::string& label() const override { return fLabel; }
  void async(Block block) override;

 private:
  void startThreads(size_t count);
  void work();
  void watchIn(std::chrono::nanoseconds delay);
  void watch();
  void maybeRaiseLimit();
  std::chrono::nanoseconds nextDelay(bool isMoving, bool addsThreads);

  const std::string fLabel;
  const Priority fPriority;
  const size_t fProcessors;
  const size_t fUsualLimit;
  const TRef<DispatchQueue*> fWatcher;  // where places of waiting blocks are given to others

  std::mutex fLock;
  std::deque<Block> fBlocks;    // not begun yet; guarded by fLock
  std::vector<pid_t> fRunning;  // the threads that run blocks; guarded by fLock
  size_t fThreads = 0;          // those, and the ones on their way; guarded by fLock
  size_t fPlaces;               // how many of them there may be; guarded by fLock
  size_t fLimit;                // how many places there may be; guarded by fLock
  size_t fSteps = 0;            // how often a block has begun or ended; guarded by fLock
  bool fIsWatched = false;      // blocks wait for a place; guarded by fLock

  // The watcher's own.
  size_t fStepsBefore = 0;            // at its last look
  SteadyTime fStillSince;             // when it last saw a step, or raised the limit
  std::chrono::nanoseconds fDelay{};  // between its looks while nothing changes
};
