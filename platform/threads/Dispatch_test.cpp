/*
 * Tests queues, timers and semaphores by what their blocks do to local variables of the test.
 * Blocks mostly capture these by reference, so a test has to wait on a latch, a semaphore or
 * `sync` before it looks at them or returns. Where a block must get a thread or a signal must
 * arrive, failure shows as a test that never ends.
 */
#include "platform/threads/Dispatch.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <thread>
#include <vector>

using namespace std::chrono_literals;

namespace {

// Waits for what was posted to a queue so far.
void Finish(DispatchQueue* queue) {
  queue->sync([] {});
}

TEST(SerialQueue, RunsBlocksOneAtATimeInTheOrderOfTheirPoster) {
  constexpr int kPosters = 4, kBlocks = 5000;
  const auto queue = DispatchQueue::make("test");
  std::vector<int> next(kPosters);  // no lock: only the queue's order guards it
  int outOfOrder = 0;
  {
    // The threads join at the end of this scope, so all blocks are posted before `Finish` adds its
    // own.
    std::vector<std::jthread> posters;
    for (int poster = 0; poster < kPosters; ++poster)
      posters.emplace_back([&, poster] {
        // A block's number must equal the count of its poster's earlier blocks. If block 1 ran
        // before block 0, it would find 0 and block 0 would find 1, and both would count.
        for (int i = 0; i < kBlocks; ++i)
          queue->async([&, poster, i] { outOfOrder += next[poster]++ != i; });
      });
  }
  Finish(queue.get());
  EXPECT_EQ(next, std::vector<int>(kPosters, kBlocks));
  EXPECT_EQ(outOfOrder, 0);
}

TEST(SerialQueue, GetsAThreadHoweverManyOthersWait) {
  // The signals come only from a block posted after these, so a pool that stopped at 300 threads
  // would hang here.
  constexpr int kOthers = 300;
  const auto release = DispatchSemaphore::make(0);
  std::latch released(kOthers);
  for (int i = 0; i < kOthers; ++i)
    DispatchQueue::make("waits")->async([&, release] {
      release->wait();
      released.count_down();
    });
  DispatchQueue::make("works")->async([&] {
    for (int i = 0; i < kOthers; ++i) release->signal();
  });
  released.wait();
}

TEST(GlobalQueue, BeginsABlockHoweverManyWait) {
  constexpr int kOthers = 100;
  DispatchQueue* const queue = DispatchQueue::global(DispatchQueue::Priority::Default);
  const auto release = DispatchSemaphore::make(0);
  std::latch released(kOthers);
  for (int i = 0; i < kOthers; ++i)
    queue->async([&, release] {
      release->wait();
      released.count_down();
    });
  queue->async([&] {
    for (int i = 0; i < kOthers; ++i) release->signal();
  });
  // Polls instead of waiting, since this thread must also move the clock on.
  while (!released.try_wait()) {
    AdvanceClock(1s);  // which each thread beyond the limit takes
    std::this_thread::sleep_for(1ms);
  }
}

TEST(GlobalQueue, MakesNoMoreThreadsThanItsLimitForBlocksThatWaitForOneLock) {
  constexpr int kBlocks = 1000;
  std::mutex lock;
  std::atomic<unsigned> running = 0;
  unsigned most = 0;  // guarded by lock
  std::latch done(kBlocks);
  for (int i = 0; i < kBlocks; ++i)
    DispatchQueue::global(DispatchQueue::Priority::Background)->async([&] {
      ++running;
      {
        const std::lock_guard guard(lock);
        std::this_thread::sleep_for(1ms);
        // The value before the decrement counts this block and those that wait for the lock, each
        // of which holds a thread.
        most = std::max(most, running--);
      }
      done.count_down();
    });
  done.wait();
  constexpr unsigned kStalls = 30;  // a machine that stands still for a second adds a thread
  // With 8 processors this allows 64 + 30 threads, with 64 it allows 128 + 30.
  EXPECT_LE(most, std::max(64u, 2 * std::thread::hardware_concurrency()) + kStalls);
}

TEST(SerialQueue, IsCurrentOnlyInsideItsOwnBlocks) {
  const TRef<DispatchQueue*> one = DispatchQueue::make("one");
  const TRef<DispatchQueue*> other = DispatchQueue::make("other");
  one->sync([&] {
    EXPECT_TRUE(one->isCurrent());
    // `one` is busy at this moment, but the caller is a block of `other`, and only the caller
    // counts.
    other->sync([&] { EXPECT_FALSE(one->isCurrent()); });
  });
  EXPECT_FALSE(one->isCurrent());
}

TEST(SerialQueue, LivesWhileItHasWork) {
  class Witness : public ZvObject {
   public:
    explicit Witness(std::latch& gone) : fGone(gone) {}
    ~Witness() override { fGone.count_down(); }
    std::latch& fGone;
  };
  std::latch gone(2);
  bool ranAll = false;
  {
    // The test lets go of the queue at the end of this scope, perhaps before either block has
    // begun.
    const auto queue = DispatchQueue::make("test");
    queue->async([captured = TRef<Witness*>(TAutoRef(new Witness(gone)))] {});
    queue->async([&] {
      QkAutorelease(TRef<Witness*>(TAutoRef(new Witness(gone))));
      ranAll = true;
    });
  }
  gone.wait();  // captured and autoreleased objects go with the block
  // The second witness goes only after its block has set this, so the latch orders the write
  // before the read.
  EXPECT_TRUE(ranAll);
}

TEST(Timer, RunsBlocksInTheOrderOfTheirTimes) {
  const auto queue = DispatchQueue::make("test");
  std::vector<int> ran;
  std::latch all(3);
  const auto note = [&](int number) {
    return [&, number] {
      ran.push_back(number);
      all.count_down();
    };
  };
  queue->after(2h, note(2));
  queue->after(3h, note(3));
  queue->after(1h, note(1));
  AdvanceClock(4h);
  all.wait();
  EXPECT_EQ(ran, (std::vector{1, 2, 3}));
}

TEST(Timer, IsDueAtOnceWhenItsTimeIsPast) {
  const auto done = DispatchSemaphore::make(0);
  // The second value is the smallest there is; taking a positive present time from it would
  // overflow.
  for (const SteadyTime time : {SteadyTime(), SteadyTime::min()}) {
    DispatchTimer::make(DispatchQueue::global(DispatchQueue::Priority::Default), time,
                        [done] { done->signal(); });
    done->wait();
  }
}

TEST(Timer, MayBeMadeByWhatGoesWithATimerThatNeverRan) {
  // Like the loop of a thread that has ended, it runs nothing.
  class DeadQueue final : public DispatchQueue {
    const std::string& label() const override { return fLabel; }
    void async(Block) override {}
    const std::string fLabel;
  };
  const auto done = DispatchSemaphore::make(0);
  // Serves as a deleter, which a shared pointer calls even for null. So dropping the first timer's
  // block makes another timer in the middle of the clean-up.
  const auto makeTimer = [done](void*) {
    DispatchQueue::make("test")->after(0s, [done] { done->signal(); });
  };
  const TRef<DispatchQueue*> dead{TAutoRef<DispatchQueue*>(new DeadQueue)};
  dead->after(1h, [captured = std::shared_ptr<void>(nullptr, makeTimer)] {});
  AdvanceClock(1h);
  done->wait();
}

TEST(Timer, DoesNotRunItsBlockOnceCancelled) {
  const auto queue = DispatchQueue::make("test");
  bool ran = false;
  const auto early = DispatchTimer::make(queue.get(), SteadyAfter(1h), [&] { ran = true; });
  early->cancel();
  // The queue is busy with this block, so the late timer's block cannot begin before `cancel`.
  queue->sync([&] {
    // Due, and perhaps posted already, but not begun.
    const auto late = DispatchTimer::make(queue.get(), SteadyTime(), [&] { ran = true; });
    late->cancel();
  });
  AdvanceClock(2h);
  const auto last = DispatchSemaphore::make(0);
  // This timer is due later than both cancelled ones, so either of them would have run before it.
  queue->after(0s, [&] { last->signal(); });
  last->wait();
  EXPECT_FALSE(ran);
}

TEST(Semaphore, CountsSignalsThatNobodyWaitedFor) {
  const auto semaphore = DispatchSemaphore::make(1);
  EXPECT_FALSE(semaphore->signal());
  EXPECT_TRUE(semaphore->wait(0s));
  EXPECT_TRUE(semaphore->wait(0s));
  // One from the start and one signal made two, and both are taken. This wait times out and must
  // leave no trace, or the next signal would claim to wake somebody.
  EXPECT_FALSE(semaphore->wait(1ms));
  EXPECT_FALSE(semaphore->signal());
}

TEST(Semaphore, SignalTellsWhenItWakesAThread) {
  const auto semaphore = DispatchSemaphore::make(0);
  std::atomic<bool> stop = false;
  std::jthread waiter([&] {
    while (!stop) semaphore->wait();
  });
  while (!semaphore->signal()) semaphore->wait(0s);
  // Must come before the last signal. The waiter may be waiting again already, and if it woke to
  // find this false, it would wait once more and the join would hang.
  stop = true;
  semaphore->signal();
}

TEST(DispatchDeathTest, ProcessMayEndWhileBlocksRun) {
  // Runs the test in a freshly started program, because a mere fork would have none of the
  // threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto endBusily = [] {
    std::latch running(20);
    for (int i = 0; i < 20; ++i) {
      const auto queue = DispatchQueue::make("busy");
      queue->async([&running] { running.count_down(); });
      for (int j = 0; j < 1000; ++j) queue->async([text = std::string(100, 'x')] {});
      DispatchQueue::global(DispatchQueue::Priority::Default)->async([] {
        for (;;) QkAutorelease(DispatchQueue::make("never ends"));
      });
      queue->after(1h, [text = std::string(100, 'x')] {});
    }
    running.wait();
    // Leaves this frame without unwinding it, while the endless blocks still run and the timers
    // are pending.
    std::exit(0);
  };
  EXPECT_EXIT(endBusily(), testing::ExitedWithCode(0), "^$");
}

}  // namespace
