// The queue that runs many blocks at once: as many as there are processors. A block that waits
// gives its place to the next one.
#pragma once

#include <sys/types.h>

#include <deque>
#include <mutex>
#include <vector>

#include "platform/Dispatch.h"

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

  const std::string fLabel;
  const Priority fPriority;
  const size_t fProcessors;
  const TRef<DispatchQueue*> fWatcher;  // where places of waiting blocks are given to others

  std::mutex fLock;
  std::deque<Block> fBlocks;    // not begun yet; guarded by fLock
  std::vector<pid_t> fRunning;  // the threads that run blocks; guarded by fLock
  size_t fThreads = 0;          // those, and the ones on their way; guarded by fLock
  size_t fPlaces;               // how many of them there may be; guarded by fLock
  size_t fBegun = 0;            // blocks so far; guarded by fLock
  size_t fBegunBefore = 0;      // the same when last watched; guarded by fLock
  bool fIsWatched = false;      // blocks wait for a place; guarded by fLock
};
