/*
 * Checks the order of items, the three kinds of time limit, and that several consumers together
 * take each item once.
 */
#include "foundation/BlockingQueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

namespace {

using Item = std::shared_ptr<int>;

TEST(BlockingQueue, GivesItemsInOrderAndThenNone) {
  TBlockingQueue<int*> queue;
  int items[3];
  for (int& item : items) queue.Enqueue(&item);
  int* out = nullptr;
  for (const int timeout : {kDontWait, 100, kWaitForever}) {
    // An item is there each time, so even kWaitForever returns at once.
    EXPECT_TRUE(queue.Dequeue(out, timeout));
    EXPECT_EQ(out, &items[timeout == kDontWait ? 0 : timeout == 100 ? 1 : 2]);
  }
  // Nothing was waited for, so no time ran out: the answer is true although there is no item.
  EXPECT_TRUE(queue.Dequeue(out, kDontWait));
  EXPECT_EQ(out, nullptr);
}

TEST(BlockingQueue, GivesUpWhenTheTimeIsOver) {
  TBlockingQueue<Item> queue;
  Item out = std::make_shared<int>();
  EXPECT_FALSE(queue.Dequeue(out, 1));
  EXPECT_EQ(out, nullptr);
}

TEST(BlockingQueue, LongTimeLimitsDoNotOverflow) {
  TBlockingQueue<Item> queue;
  std::jthread producer([&] { queue.Enqueue(std::make_shared<int>()); });
  Item out;
  // 2^29 milliseconds times 1000 is 125 * 2^32 microseconds, which a 32-bit product would turn
  // into no wait at all.
  EXPECT_TRUE(queue.Dequeue(out, 0x20000000));  // in microseconds, 0 in the lower 32 bits
  EXPECT_NE(out, nullptr);
}

TEST(BlockingQueue, GivesEachItemToOneOfManyConsumers) {
  constexpr int kItems = 10000;
  TBlockingQueue<Item> queue;
  std::atomic<int> taken = 0;
  {
    // Leaving this scope joins the consumers, so the count is final when it is checked.
    std::vector<std::jthread> consumers;
    for (int i = 0; i < 4; ++i)
      consumers.emplace_back([&] {
        for (Item item; taken < kItems;) {
          // The short limit brings a consumer back to the count; one that waited forever could
          // sleep on after another took the last item.
          queue.Dequeue(item, 1);
          if (item) ++taken;
        }
      });
    for (int i = 0; i < kItems; ++i) queue.Enqueue(std::make_shared<int>(i));
  }
  EXPECT_EQ(taken, kItems);
}

}  // namespace
