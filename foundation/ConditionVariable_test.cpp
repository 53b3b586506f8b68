#include "foundation/ConditionVariable.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

constexpr unsigned long long kMinute = 60'000'000;

class ConditionVariableTest : public testing::Test {
 protected:
  // Starts a thread that waits, and returns with the mutex held once it does. The thread signals
  // when its wait has ended.
  void StartWaiter(unsigned long long limit) {
    fWaiter = std::jthread([this, limit] {
      const std::lock_guard guard(fMutex);
      fIsWaiting = true;
      if (limit == 0)
        fCondition.Wait(fMutex);
      else
        EXPECT_FALSE(fCondition.WaitWithTimeout(fMutex, limit));
      fCondition.Signal();
    });
    // The thread holds the mutex until it waits.
    for (fMutex.lock(); !fIsWaiting; fMutex.lock()) fMutex.unlock();
  }

  std::mutex fMutex;
  TConditionVariable fCondition;
  bool fIsWaiting = false;
  std::jthread fWaiter;
};

TEST_F(ConditionVariableTest, SignalEndsAWaitAlthoughAnotherBeginsAtOnce) {
  for (const unsigned long long limit : {0ull, kMinute}) {
    fIsWaiting = false;
    StartWaiter(limit);
    fCondition.Signal();
    EXPECT_FALSE(fCondition.WaitWithTimeout(fMutex, kMinute));
    fMutex.unlock();
  }
}

TEST_F(ConditionVariableTest, WaitEndsWhenItsTimeIsOver) {
  const std::lock_guard guard(fMutex);
  fCondition.Signal();  // before the wait: does not count
  EXPECT_TRUE(fCondition.WaitWithTimeout(fMutex, 1000));
}

}  // namespace
