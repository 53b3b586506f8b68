/*
 * Checks that a recursive mutex stays taken until its last unlock, and that a failing unlock ends
 * the process.
 */
#include "foundation/VKMutex.h"

#include <gtest/gtest.h>

#include <atomic>
#include <mutex>
#include <thread>

namespace {

TEST(VKMutex, RecursiveOneIsFreeAfterAsManyUnlocks) {
  TVKMutex mutex(true);
  std::atomic<bool> isFree = false;
  mutex.lock();
  mutex.lock();
  std::jthread other([&] {
    const std::lock_guard guard(mutex);
    EXPECT_TRUE(isFree);
  });
  // One lock is left, so the other thread must still wait; let in now, it would find isFree false.
  EXPECT_EQ(mutex.unlock(), 0);
  isFree = true;
  EXPECT_EQ(mutex.unlock(), 0);
}

TEST(VKMutexDeathTest, EndsTheProcessWhenUnlockFails) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  TVKMutex mutex(true);
  EXPECT_DEATH(mutex.unlock(), "");
}

}  // namespace
