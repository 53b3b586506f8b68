// How the threads behind queues, timers and sources come to be.

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/eventfd.h>

#include <latch>
#include <thread>

#include "platform/objects/Log.h"
#include "platform/threads/EventThread.h"
#include "tests/NewProcess.h"

using namespace std::chrono_literals;

namespace {

DispatchQueue* Queue() {
  return DispatchQueue::global(DispatchQueue::Priority::High);
}

// The three ways to have a block run, each of which needs a lasting thread.
void Post(Block block) {
  Queue()->async(std::move(block));
}
void PostByTimer(Block block) {
  Queue()->after(0s, std::move(block));
}
void PostByEvent(Block block) {
  // The counter starts at 1, so the descriptor is readable at once; the handler's read sets it
  // back to zero.
  const int ready = eventfd(1, EFD_CLOEXEC);
  const auto handler = [ready, block] {
    eventfd_t count;
    eventfd_read(ready, &count);
    block();
  };
  EXPECT_NE(EventThread::shared().add(ready, EventThread::Event::Readable, Queue(), handler), 0u);
}

int ProcessorsOfThisThread() {
  cpu_set_t processors;
  sched_getaffinity(0, sizeof processors, &processors);
  return CPU_COUNT(&processors);
}

int NiceValueOfThisThread() {
  return getpriority(PRIO_PROCESS, 0);
}

// The temporary jthread is joined at the end of the statement, so the queue has run a block when
// this returns. Linux keeps affinity and nice value per thread, so the caller's own do not change.
void UseQueuesFromAPinnedAndNiceThread() {
  std::jthread([] {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    ASSERT_EQ(sched_setaffinity(0, sizeof one, &one), 0);
    ASSERT_EQ(setpriority(PRIO_PROCESS, 0, 19), 0);
    Queue()->sync([] {});
  });
}

// Ends a shortage when the library complains of it, so that it lasts for one try.
class EndsShortage final : public LogSink {
 public:
  explicit EndsShortage(const UsedUp& shortage) : fShortage(shortage) {}
  bool takes(QkLogLevel) const override { return true; }
  void write(const LogLine&) override { fShortage.End(); }

 private:
  const UsedUp& fShortage;
};

TEST(ThreadDeathTest, WorkRunsThoughNoThreadCouldBeStartedAtFirstUse) {
  // Each way gets a new process, because the pool's lasting thread is started only once in a
  // process.
  for (const auto post : {Post, PostByTimer, PostByEvent}) {
    InNewProcess([post] {
      const auto ran = DispatchSemaphore::make(0);
      const UsedUp threads(RLIMIT_NPROC);
      // StartLastingThread() logs after its first failure and then keeps trying in the caller, so
      // the log line is the moment to end the shortage. Without that, post() might not return.
      SetLogSink(std::make_shared<EndsShortage>(threads));
      post([ran] { ran->signal(); });
      threads.End();
      // Returns only if the block really ran, so a lost block shows as a test that hangs.
      ran->wait();
    });
  }
}

// The first use comes from a thread pinned to one processor, whose affinity new threads would
// inherit if StartThread() did not take that of the process.
TEST(ThreadDeathTest, WorkersHaveTheProcessorsOfTheProcessWhoeverUsesAQueueFirst) {
  InNewProcess([] {
    UseQueuesFromAPinnedAndNiceThread();
    const int processors = ProcessorsOfThisThread();
    Queue()->sync([&] { EXPECT_EQ(ProcessorsOfThisThread(), processors); });
  });
}

// The nice value is inherited and not reset, so the order counts: the lasting threads start from
// this thread, and the later caller with 19 does not pass its value on to workers.
TEST(ThreadDeathTest, WorkersHaveTheNiceValueOfWhoStartedTheLastingThreads) {
  InNewProcess([] {
    StartLastingThreads();
    UseQueuesFromAPinnedAndNiceThread();
    const int nice = NiceValueOfThisThread();
    Queue()->sync([&] { EXPECT_EQ(NiceValueOfThisThread(), nice); });
  });
}

TEST(ThreadDeathTest, OnlyWorkersAreStartedAfterTheLastingThreads) {
  InNewProcess([] {
    StartLastingThreads();
    // Static, so that the blocks need no capture and a worker still leaving count_down() has a
    // latch after the wait is over.
    static std::latch ran(3);
    {
      const UsedUp threads(RLIMIT_NPROC);  // a call that had a thread to start would wait here
      for (const auto post : {Post, PostByTimer, PostByEvent}) post([] { ran.count_down(); });
    }
    // Stands outside the scope because the blocks may need workers that cannot be started during
    // the shortage.
    ran.wait();
  });
}

}  // namespace
