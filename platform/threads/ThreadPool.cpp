/*
 * Gives a job straight to an idle worker or, without one, queues it by priority for the thread
 * that starts workers. A worker empties the queues from the lowest index up, then lists itself as
 * idle and ends after five seconds without a job.
 */
#include "platform/threads/ThreadPool.h"

#include "platform/threads/Thread.h"

namespace {
constexpr std::chrono::seconds kIdleTime(5);
}  // namespace

ThreadPool& ThreadPool::shared() {
  static auto& pool = *new ThreadPool;
  return pool;
}

ThreadPool::ThreadPool() {
  StartLastingThread("tamsket pool", [this] { addThreads(); });
}

void ThreadPool::run(DispatchQueue::Priority priority, Block job) {
  std::lock_guard guard(fLock);
  if (!fIdle.empty()) {
    Worker* worker = fIdle.back();
    // Unlisted under the same lock, so that no other caller overwrites the job before the worker
    // wakes.
    fIdle.pop_back();
    worker->job = std::move(job);
    worker->wake.notify_one();
    return;
  }
  fJobs[static_cast<size_t>(priority)].push_back(std::move(job));
  ++fJobCount;
  fNeedThread.notify_one();
}

// Starting a thread takes longer than many a job, so neither the callers nor the workers do it.
void ThreadPool::addThreads() {
  std::unique_lock guard(fLock);
  for (;;) {
    // Threads on their way count as cover: 3 jobs with 2 threads starting call for one more.
    fNeedThread.wait(guard, [this] { return fJobCount > fStarting; });
    ++fStarting;
    guard.unlock();
    const bool started = StartThread("tamsket worker", [this] { work(); });
    guard.lock();
    if (!started) {
      --fStarting;
      fNeedThread.wait_for(guard, kThreadRetryTime);
    }
  }
}

void ThreadPool::work() {
  Worker self;
  std::unique_lock guard(fLock);
  --fStarting;
  for (;;) {
    if (!takeJob(self.job)) {
      fIdle.push_back(&self);
      if (!self.wake.wait_for(guard, kIdleTime, [&self] { return self.job != nullptr; })) {
        // `self` lives on this stack, so its pointer must leave the list before the thread
        // returns.
        std::erase(fIdle, &self);
        return;
      }
    }
    guard.unlock();
    self.job();
    // Null is what the idle wait takes for "no job yet". Clearing it before locking also lets
    // whatever the job held be destroyed with the lock free.
    self.job = nullptr;
    guard.lock();
  }
}

bool ThreadPool::takeJob(Block& job) {
  for (std::deque<Block>& jobs : fJobs) {
    if (jobs.empty()) continue;
    job = std::move(jobs.front());
    jobs.pop_front();
    --fJobCount;
    return true;
  }
  return false;
}
