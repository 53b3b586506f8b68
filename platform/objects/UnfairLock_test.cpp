#include "platform/objects/UnfairLock.h"

#include <gtest/gtest.h>

#include <mutex>
#include <thread>
#include <vector>

namespace {

TEST(UnfairLock, LetsOneThreadInAtATime) {
  static constinit UnfairLock lock;
  int count = 0;
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
      threads.emplace_back([&] {
        for (int j = 0; j < 20000; ++j) {
          std::lock_guard guard(lock);
          ++count;
        }
      });
  }
  EXPECT_EQ(count, 160000);
  EXPECT_TRUE(lock.try_lock());
  EXPECT_FALSE(lock.try_lock());
  lock.unlock();
}

}  // namespace
