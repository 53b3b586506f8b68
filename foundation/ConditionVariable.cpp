/*
 * Each wait notes the generation it began with and sleeps until a signal has raised it, so a
 * spurious wake-up ends nothing.
 */
#include "foundation/ConditionVariable.h"

#include "platform/threads/Clock.h"

void TConditionVariable::Wait(std::mutex& m) {
  // Adopts the mutex that the caller holds; release() then leaves it locked, where the destructor
  // would unlock it.
  std::unique_lock lock(m, std::adopt_lock);
  ++fWaitCount;
  fCondition.wait(lock, [this, before = fGeneration] { return fGeneration != before; });
  lock.release();
}

bool TConditionVariable::WaitWithTimeout(std::mutex& m, unsigned long long microseconds) {
  constexpr unsigned long long kLongest = kForEver / std::chrono::microseconds(1);
  // Capped before the conversion, since a huge unsigned count could turn negative in the signed
  // duration.
  const std::chrono::microseconds limit(std::min(microseconds, kLongest));

  std::unique_lock lock(m, std::adopt_lock);
  ++fWaitCount;
  const bool isSignalled = fCondition.wait_for(
      lock, limit, [this, before = fGeneration] { return fGeneration != before; });
  // A signal sets the count to 0 itself, so only a wait that timed out takes itself off.
  if (!isSignalled) --fWaitCount;
  lock.release();
  return !isSignalled;
}

void TConditionVariable::Signal() {
  if (fWaitCount == 0) return;
  fWaitCount = 0;
  ++fGeneration;
  fCondition.notify_all();
}
