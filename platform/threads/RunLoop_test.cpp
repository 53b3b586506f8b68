/*
 * Drives loops that belong to no thread step by step, and the loops of the main and another thread
 * with blocks from the global queue. Strings and counters record which blocks ran and in what
 * order.
 */
#include "platform/threads/RunLoop.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <thread>

using namespace std::chrono_literals;

namespace {

// A timeout of zero makes poll() report the present state without waiting.
bool IsReadable(int descriptor) {
  pollfd poll{.fd = descriptor, .events = POLLIN, .revents = 0};
  return ::poll(&poll, 1, 0) == 1;
}

TEST(RunLoop, RunsWhatIsDueAndNotWhatThatAdds) {
  const auto loop = RunLoop::make("test");
  std::string ran;
  loop->async([&] {
    ran += 'a';
    loop->async([&] { ran += 'c'; });
  });
  loop->async([&] { ran += 'b'; });
  // Two blocks are due at the start, so 'c', queued while the first one runs, is left for the
  // second call.
  EXPECT_TRUE(loop->runDue());
  EXPECT_EQ(ran, "ab");
  EXPECT_TRUE(loop->runDue());
  EXPECT_EQ(ran, "abc");
  EXPECT_FALSE(loop->runDue());
}

TEST(RunLoop, DescriptorIsReadableWhileBlocksAreDue) {
  const auto loop = RunLoop::make("test");
  loop->async([&] { loop->async([] {}); });
  // Made after a block was queued, so it has to start out readable.
  const int descriptor = loop->descriptor();
  EXPECT_TRUE(IsReadable(descriptor));
  loop->runDue();
  // Taking the only block reset the descriptor; the block it then added has set it again.
  EXPECT_TRUE(IsReadable(descriptor));
  loop->runDue();
  EXPECT_FALSE(IsReadable(descriptor));
  loop->async([] {});
  EXPECT_TRUE(IsReadable(descriptor));
}

TEST(RunLoop, OfTheMainThreadRunsTheMainQueueAndItsTimers) {
  ASSERT_TRUE(IsMainThread());
  bool ranOnMain = false;
  DispatchQueue::global(DispatchQueue::Priority::Default)->async([&] {
    DispatchQueue::main()->after(1ms, [&] { ranOnMain = IsMainThread(); });
  });
  EXPECT_TRUE(RunLoop::current()->runUntil([&] { return ranOnMain; }));
}

TEST(RunLoop, OfAThreadRunsUntilItIsStopped) {
  std::thread([] {
    EXPECT_FALSE(IsMainThread());
    RunLoop* const loop = RunLoop::current();
    EXPECT_NE(loop, RunLoop::main());
    int ran = 0;
    DispatchQueue::global(DispatchQueue::Priority::Default)->async([&, loop] {
      loop->async([&] { ++ran; });
      loop->async([&, loop] {
        ++ran;
        loop->stop();
      });
    });
    loop->run();
    EXPECT_EQ(ran, 2);

    // No block is queued now, so run() returns only because the earlier stop is remembered.
    loop->stop();  // before it runs
    loop->run();
  }).join();
}

TEST(RunLoop, MayRunInsideOneOfItsBlocks) {
  const auto loop = RunLoop::make("test");
  std::string ran;
  loop->async([&] {
    ran += '(';
    // The inner loop takes 'a' from the same deque and returns at "(a", before 'b'. The outer
    // runDue() then goes on with 'b' and finds its third block already gone.
    loop->runUntil([&] { return ran == "(a"; });
    ran += ')';
  });
  loop->async([&] { ran += 'a'; });
  loop->async([&] { ran += 'b'; });
  loop->runDue();
  EXPECT_EQ(ran, "(a)b");
}

TEST(RunLoop, RunUntilGivesUp) {
  // With no block to wake it, the loop sleeps its 5 milliseconds once and then finds the limit of
  // 1 passed.
  EXPECT_FALSE(RunLoop::make("test")->runUntil([] { return false; }, 1ms));
}

TEST(RunLoop, PassesExceptionsOn) {
  const auto loop = RunLoop::make("test");
  int ran = 0;
  loop->async([] { throw 1; });
  loop->async([&] { ++ran; });
  EXPECT_THROW(loop->runDue(), int);
  // The throwing block left the deque before it ran, so this call begins with the second one.
  loop->runDue();
  EXPECT_EQ(ran, 1);
}

}  // namespace
