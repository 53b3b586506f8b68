#include "copyengine/CopyQueue.h"

#include <gtest/gtest.h>

#include <future>

#include "copyengine/BasicOperationReporter.h"
#include "tamsket/Status.h"

namespace {

class CopyQueueTest : public testing::Test {
 protected:
  // The writer waits like this before each of its steps.
  bool EndsPause() {
    TCopyQueue::SetSuspended(true);
    const auto writer = std::async(std::launch::async, [&] { queue.WaitWhileSuspended(); });
    const bool ends = writer.wait_for(std::chrono::seconds(10)) == std::future_status::ready;
    TCopyQueue::SetSuspended(false);
    return ends;
  }

  CopyClient client{.reference = this,
                    .callbacks = {},
                    .migrate = nullptr,
                    .context = THeldClientContext(NodeClientContext()),
                    .statusInterval = 0,
                    .requestedName = TString()};
  TBasicOperationReporter reporter{client, /*operationID=*/0};
  TCopyQueue queue{reporter, {}};
};

// The reader may have ended long ago, so that nobody else asks the client.
TEST_F(CopyQueueTest, APausedCopyCanBeCancelled) {
  client.callbacks.cancel = [](const void*, void*) { return true; };
  EXPECT_TRUE(EndsPause());
  EXPECT_EQ(queue.Result(), kStatusCancelled);
}

TEST_F(CopyQueueTest, APausedCopyEndsWhenItsReaderFails) {
  queue.Fail(kStatusIOError);
  EXPECT_TRUE(EndsPause());
  EXPECT_EQ(queue.Result(), kStatusIOError);
}

}  // namespace
