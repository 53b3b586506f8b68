// A condition on which a signal ends all waits at once.
//
// It belongs to a mutex of its user, who holds it for every call.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

class TConditionVariable {
 public:
  void Wait(std::mutex& m);
  // True when the time ran out before a signal.
  bool WaitWithTimeout(std::mutex& m, unsigned long long microseconds);
  void Signal();

 private:
  std::condition_variable fCondition;
  int32_t fWaitCount = 0;  // the waits that no signal has ended; guarded by the user's mutex
  // The signals so far, by which a wait knows that one was for it, although others may wait again
  // before its thread goes on. Guarded by the user's mutex.
  uint64_t fGeneration = 0;
};
