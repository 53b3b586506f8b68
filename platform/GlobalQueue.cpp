/*
 * Runs blocks on threads of the shared pool, first come first begun, and holds the number of
 * threads near fPlaces. async() starts a thread while there is a place; otherwise the block stays
 * queued and a timer on the watcher queue adds places for threads that wait. fLock guards the
 * counts and is let go while a block runs and while threads are asked whether they wait.
 */
#include "platform/GlobalQueue.h"

#include <unistd.h>

#include <algorithm>
#include <thread>

#include "platform/Thread.h"
#include "platform/ThreadPool.h"

using std::chrono::milliseconds;

GlobalQueue::GlobalQueue(std::string label, Priority priority)
    : fLabel(std::move(label)),
      fPriority(priority),
      fProcessors(std::max(2u, std::thread::hardware_concurrency())),
      fWatcher(DispatchQueue::make(fLabel + " watcher", Priority::High)),
      fPlaces(fProcessors) {}

void GlobalQueue::async(Block block) {
  {
    std::lock_guard guard(fLock);
    fBlocks.push_back(std::move(block));
    if (fThreads >= fPlaces) {
      if (!std::exchange(fIsWatched, true)) watchIn(milliseconds(1));
      return;
    }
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
  // A thread also leaves when the places have shrunk. At least fPlaces others are still counted
  // then, so the queued blocks get begun.
  while (!fBlocks.empty() && fThreads <= fPlaces) {
    Block block = std::move(fBlocks.front());
    fBlocks.pop_front();
    ++fBegun;
    guard.unlock();
    RunBlock(block);
    guard.lock();
  }
  std::erase(fRunning, thread);
  --fThreads;
}

void GlobalQueue::watchIn(std::chrono::nanoseconds delay) {
  fWatcher->after(delay, [this] { watch(); });
}

// Asking whether a thread waits takes 20 microseconds, so it is done seldom while blocks are begun.
void GlobalQueue::watch() {
  std::unique_lock guard(fLock);
  if (fBlocks.empty()) {
    fIsWatched = false;
    fPlaces = fProcessors;
    return;
  }
  const bool isMoving = std::exchange(fBegunBefore, fBegun) != fBegun;
  const std::vector<pid_t> running = fRunning;
  guard.unlock();

  const size_t waiting = std::count_if(running.begin(), running.end(), IsThreadWaiting);

  guard.lock();
  fPlaces = fProcessors + waiting;
  // The inner min keeps the unsigned difference from wrapping below zero. With 8 processors, 3
  // waiting, 8 threads and 5 blocks, fPlaces is 11 and 3 threads start.
  const size_t missing = std::min(fPlaces - std::min(fPlaces, fThreads), fBlocks.size());
  fThreads += missing;
  guard.unlock();

  startThreads(missing);
  watchIn(milliseconds(isMoving ? 10 : 1));
}
