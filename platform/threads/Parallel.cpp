/*
 * Threads, the caller among them, claim ranges by advancing a shared atomic index, and a latch
 * holds the caller until each range is finished.
 */
#include "platform/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <latch>
#include <memory>
#include <thread>

#include "platform/threads/Dispatch.h"

void ForEachRangeInParallel(size_t count, size_t step,
                            const std::function<void(size_t, size_t)>& work) {
  // Rounds up, so `step` must not be 0: a count of 10 in steps of 4 gives 0-4, 4-8 and 8-10.
  const size_t ranges = (count + step - 1) / step;
  if (ranges == 0) return;

  // A helper that starts late finds nothing to do, maybe long after this call has returned.
  struct Progress {
    explicit Progress(size_t all) : unfinished(static_cast<ptrdiff_t>(all)) {}
    std::atomic<size_t> next = 0;
    std::latch unfinished;
  };
  const auto progress = std::make_shared<Progress>(ranges);
  // `work` may be held by reference: a helper uses it only for a claimed range, and the caller
  // waits for those. The progress is shared, because late helpers still read it.
  const auto help = [progress, count, step, &work] {
    for (size_t begin; (begin = progress->next.fetch_add(step)) < count;) {
      work(begin, std::min(begin + step, count));
      progress->unfinished.count_down();
    }
  };

  static const size_t processors = std::max(1u, std::thread::hardware_concurrency());
  for (size_t i = 1; i < std::min(ranges, processors); ++i)
    DispatchQueue::global(DispatchQueue::Priority::Default)->async(help);
  help();
  progress->unfinished.wait();
}
