/*
 * Collects blocks from any thread in a deque, which run(), runDue() and runUntil() empty through
 * runNext(), one block at a time with the lock released. A sleeping loop learns of new blocks by
 * the condition variable, an outside poll by an eventfd that is kept readable while the deque
 * holds something.
 */
#include "platform/threads/RunLoop.h"

#include <sys/eventfd.h>
#include <unistd.h>

DispatchQueue* DispatchQueue::main() {
  return RunLoop::main();
}

bool IsMainThread() {
  // On Linux the first thread's id equals the process id.
  thread_local const bool isMain = gettid() == getpid();
  return isMain;
}

RunLoop* RunLoop::main() {
  static RunLoop* const loop = new RunLoop("main queue");  // never destroyed: threads may use it
  return loop;
}

RunLoop* RunLoop::current() {
  if (IsMainThread()) return main();
  thread_local const TRef<RunLoop*> loop = make("run loop of a thread");
  return loop.get();
}

TRef<RunLoop*> RunLoop::make(std::string label) {
  return TAutoRef(new RunLoop(std::move(label)));
}

RunLoop::~RunLoop() {
  if (fDescriptor >= 0) close(fDescriptor);
}

void RunLoop::async(Block block) {
  std::lock_guard guard(fLock);
  fBlocks.push_back(std::move(block));
  // Only the step from empty to not empty needs a wake-up; after it the loop has been told and the
  // descriptor is readable.
  if (fBlocks.size() > 1) return;
  fWake.notify_one();
  if (fDescriptor >= 0) eventfd_write(fDescriptor, 1);
}

int RunLoop::descriptor() {
  std::lock_guard guard(fLock);
  // Blocks that came before the descriptor existed wrote nothing to it, so it starts at 1 for
  // them.
  if (fDescriptor < 0) fDescriptor = eventfd(fBlocks.empty() ? 0 : 1, EFD_CLOEXEC | EFD_NONBLOCK);
  return fDescriptor;
}

// Takes the lock along, since it is free only while the block runs.
bool RunLoop::runNext(std::unique_lock<std::mutex>& guard) {
  if (fBlocks.empty()) return false;
  Block block = std::move(fBlocks.front());
  fBlocks.pop_front();
  // Reset before the last block runs, so that a block added by it makes the descriptor readable
  // again.
  if (eventfd_t count; fBlocks.empty() && fDescriptor >= 0) eventfd_read(fDescriptor, &count);
  guard.unlock();
  RunBlock(block);
  guard.lock();
  return true;
}

bool RunLoop::runDue() {
  std::unique_lock guard(fLock);
  // Fixed beforehand, so that added blocks wait for the next call. A block that runs the loop
  // itself may use some up, and then runNext() ends this early.
  const size_t due = fBlocks.size();
  for (size_t i = 0; i < due && runNext(guard); ++i) {
  }
  return due > 0;
}

void RunLoop::run() {
  std::unique_lock guard(fLock);
  // Taking the flag back lets one stop end one run; blocks queued behind it stay for the next.
  while (!std::exchange(fIsStopped, false)) {
    if (!runNext(guard)) fWake.wait(guard, [this] { return fIsStopped || !fBlocks.empty(); });
  }
}

void RunLoop::stop() {
  std::lock_guard guard(fLock);
  fIsStopped = true;
  fWake.notify_one();
}

bool RunLoop::runUntil(const std::function<bool()>& condition, std::chrono::nanoseconds limit) {
  // The condition may come true without a block: it is asked again now and then.
  constexpr std::chrono::milliseconds kAskAgain(5);
  const auto end = std::chrono::steady_clock::now() + std::min(limit, kForEver);
  // Asked without the lock, so the condition may use the loop, and asked before the time, so one
  // that already holds succeeds even with a limit of zero.
  while (!condition()) {
    if (std::chrono::steady_clock::now() >= end) return false;
    std::unique_lock guard(fLock);
    if (!runNext(guard)) fWake.wait_for(guard, kAskAgain, [this] { return !fBlocks.empty(); });
  }
  return true;
}
