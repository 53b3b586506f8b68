/*
 * Runs blocks on pool threads that each keep taking from one shared deque. A block that finds no
 * free place stays queued and sets off a chain of delayed looks. Each look counts the running
 * threads that are asleep, widens the places by that number and starts the threads that are
 * missing; the chain ends at a look that finds the deque empty. fLock guards the counts, and is
 * released while blocks run, thread states are read and the pool is called.
 */
#include "platform/threads/GlobalQueue.h"

#include <unistd.h>

#include <algorithm>
#include <thread>

#include "platform/threads/Thread.h"
#include "platform/threads/ThreadPool.h"

namespace {
constexpr size_t kThreadLimit = 64;
constexpr std::chrono::seconds kStallTime(1);

// Between two looks of the watcher.
constexpr std::chrono::nanoseconds kShortestDelay = std::chrono::milliseconds(1);
constexpr std::chrono::nanoseconds kDelayWhileMoving = std::chrono::milliseconds(10);
constexpr std::chrono::nanoseconds kLongestDelay = std::chrono::milliseconds(50);
}  // namespace

GlobalQueue::GlobalQueue(std::string label, Priority priority)
    : fLabel(std::move(label)),
      fPriority(priority),
      fProcessors(std::max(2u, std::thread::hardware_concurrency())),
      fUsualLimit(std::max(kThreadLimit, 2 * fProcessors)),
      fWatcher(DispatchQueue::make(fLabel + " watcher", Priority::High)),
      fPlaces(fProcessors),
      fLimit(fUsualLimit) {}

void GlobalQueue::async(Block block) {
  {
    std::lock_guard guard(fLock);
    fBlocks.push_back(std::move(block));
    if (fThreads >= fPlaces) {
      // Only the call that turns the flag on sets the watcher going, so there is one chain of
      // looks at a time; watch() arms each later look itself.
      if (!std::exchange(fIsWatched, true)) watchIn(kShortestDelay);
      return;
    }
    // Counted before the thread exists, so that calls made meanwhile cannot overfill the places.
    ++fThreads;
  }
  startThreads(1);
}

void GlobalQueue::startThreads(size_t count) {
  for (size_t i = 0; i < count; ++i) ThreadPool::shared().run(fPriority, [this] { work(); });
}

void GlobalQueue::work() {
  const pid_t thread = gettid();
  std::unique_lock guard(fLock);
  fRunning.push_back(thread);
  // Threads also leave while blocks wait if the places have shrunk: of 12 threads on 11 places,
  // one goes.
  while (!fBlocks.empty() && fThreads <= fPlaces) {
    Block block = std::move(fBlocks.front());
    fBlocks.pop_front();
    ++fSteps;
    guard.unlock();
    RunBlock(block);
    guard.lock();
    ++fSteps;
  }
  std::erase(fRunning, thread);
  --fThreads;
  // One place stays open beside threads that are stuck, or each later block would wait a second.
  fLimit = std::clamp(fThreads + 1, fUsualLimit, fLimit);
}

void GlobalQueue::watchIn(std::chrono::nanoseconds delay) {
  fWatcher->after(delay, [this] { watch(); });
}

void GlobalQueue::watch() {
  std::unique_lock guard(fLock);
  if (fBlocks.empty()) {
    fIsWatched = false;
    fPlaces = fProcessors;
    fDelay = {};
    return;
  }
  const bool isMoving = std::exchange(fStepsBefore, fSteps) != fSteps;
  // Copied, so that reading the thread states does not hold up async() and work().
  const std::vector<pid_t> running = fRunning;
  guard.unlock();

  const size_t waiting = std::count_if(running.begin(), running.end(), IsThreadWaiting);

  guard.lock();
  // Comes before the limit is considered, so that a look which saw a step cannot raise it.
  if (isMoving) fStillSince = SteadyNow();
  if (fProcessors + waiting > fLimit) maybeRaiseLimit();
  fPlaces = std::min(fProcessors + waiting, fLimit);
  // The inner minimum keeps the unsigned difference from wrapping when threads outnumber places.
  // With 8 processors, 3 waiting threads, 8 threads and 5 blocks there are 11 places, so 3 are
  // missing.
  const size_t missing = std::min(fPlaces - std::min(fPlaces, fThreads), fBlocks.size());
  fThreads += missing;
  guard.unlock();

  startThreads(missing);
  watchIn(nextDelay(isMoving, /*addsThreads=*/missing > 0));
}

void GlobalQueue::maybeRaiseLimit() {
  const SteadyTime now = SteadyNow();
  if (fThreads < fLimit || now - fStillSince < kStallTime) return;
  ++fLimit;
  fStillSince = now;
}

// Asking whether a thread waits takes 20 microseconds, so it is done seldom while blocks begin and
// end, and ever more seldom while nothing changes.
std::chrono::nanoseconds GlobalQueue::nextDelay(bool isMoving, bool addsThreads) {
  if (isMoving || addsThreads) fDelay = {};
  if (isMoving) return kDelayWhileMoving;
  // From zero the delays run 1, 2, 4, 8, 16, 32 and then 50 milliseconds.
  return fDelay = std::clamp(2 * fDelay, kShortestDelay, kLongestDelay);
}
