/*
 * Tests the counting of opens and closes, and that asking for the state takes no lock.
 */
#include "events/Context.h"

#include <gtest/gtest.h>

#include <future>

namespace {

TEST(Context, IsOpenFromTheFirstOpenToTheLastClose) {
  // Must leave the count at 0. At -1, the open that follows would not count as the first.
  EXPECT_FALSE(TContext::CountClose());
  EXPECT_TRUE(TContext::CountOpen());
  EXPECT_FALSE(TContext::CountOpen());
  EXPECT_FALSE(TContext::CountClose());
  EXPECT_TRUE(TContext::IsOpen());
  EXPECT_TRUE(TContext::CountClose());
  EXPECT_FALSE(TContext::IsOpen());
}

TEST(Context, AnswersWhileAnotherThreadOpensOrClosesIt) {
  const std::lock_guard guard(TContext::ContextMutex());
  // Asks on another thread, since this one could lock the recursive mutex again. If IsOpen took
  // it, the test would hang.
  EXPECT_FALSE(std::async(std::launch::async, TContext::IsOpen).get());
}

}  // namespace
