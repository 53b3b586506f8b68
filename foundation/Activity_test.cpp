/*
 * Follows an exception out of a guarded block both ways: a platform one into the log and then onto
 * the main run loop, another straight to the caller.
 */
#include "foundation/Activity.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/objects/Exception.h"
#include "platform/threads/RunLoop.h"
#include "tests/LogRecorder.h"

namespace {

TEST(ExceptionSafeBlock, LogsAnExceptionOfThePlatformAndThrowsItOnTheMainThread) {
  const LogRecorder recorder;
  const auto queue = DispatchQueue::make("test");
  DispatchActivity(queue.get(),
                   [] { ExceptionSafeBlock([] { throw ZvException("it went wrong"); }); });
  // Queues up behind the block above, so its log line and its rethrow are in place before the
  // checks.
  queue->sync([] {});
  EXPECT_THAT(recorder.lines(),
              testing::ElementsAre("General 3: Exception in a block: it went wrong"));
  EXPECT_THROW(RunLoop::main()->runDue(), ZvException);
}

TEST(ExceptionSafeBlock, LetsOtherExceptionsPass) {
  EXPECT_THROW(ExceptionSafeBlock([] { throw 1; }), int);
}

}  // namespace
