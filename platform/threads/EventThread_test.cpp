/*
 * Tests the event thread with a pipe whose handlers run on a run loop. The event thread only posts
 * to that loop, and handlers wait there until the test calls `runUntil`, which lets a test cancel
 * between the post and the call. The event thread is shared by the whole process, so tests that
 * use up or close descriptors run in a new one.
 */
#include "platform/threads/EventThread.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>

#include "platform/threads/RunLoop.h"
#include "tests/LogRecorder.h"
#include "tests/NewProcess.h"
#include "tests/Processes.h"

namespace {

class EventThreadTest : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(pipe2(fPipe, O_CLOEXEC), 0); }
  void TearDown() override {
    close(fPipe[0]);
    close(fPipe[1]);
  }

  EventThread::Source Watch(Block handler) {
    return EventThread::shared().add(fPipe[0], EventThread::Event::Readable, fQueue.get(),
                                     std::move(handler));
  }
  void Write(char byte) { ASSERT_EQ(write(fPipe[1], &byte, 1), 1); }
  // Takes a single byte, so two bytes in the pipe need two calls of the handler.
  void ReadOne() {
    char byte;
    ASSERT_EQ(read(fPipe[0], &byte, 1), 1);
    fText += byte;
  }
  bool RunUntilRead(std::string_view text) {
    return fQueue->runUntil([&] { return fText == text; });
  }

  int fPipe[2];
  const TRef<RunLoop*> fQueue = RunLoop::make("test");
  std::string fText;
};
using EventThreadDeathTest = EventThreadTest;

// Takes the first epoll descriptor that it finds, so the process should have no other. -1 when
// there is none.
int EpollDescriptor() {
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    if (read_symlink(entry) == "anon_inode:[eventpoll]") return std::stoi(entry.path().filename());
  }
  return -1;
}

TEST_F(EventThreadTest, CallsTheHandlerAgainWhileThereIsSomethingToRead) {
  const auto source = Watch([&] { ReadOne(); });
  Write('a');
  Write('b');
  EXPECT_TRUE(RunUntilRead("ab"));
  Write('c');
  EXPECT_TRUE(RunUntilRead("abc"));
  EventThread::shared().cancel(source);
}

TEST_F(EventThreadTest, CallsNoHandlerOnceCancelled) {
  const auto owned = std::make_shared<int>();
  const auto source = Watch([&, owned] { ReadOne(); });
  Write('a');
  // The call waits on the queue already when the source is cancelled.
  pollfd posted{.fd = fQueue->descriptor(), .events = POLLIN, .revents = 0};
  // A signal may interrupt `poll`, which then returns -1, hence the loop.
  while (poll(&posted, 1, -1) != 1) {
  }
  EventThread::shared().cancel(source);
  // The handler holds the second reference. It is dropped by a block posted after the waiting
  // call, so by then that call has come and found no source.
  EXPECT_TRUE(fQueue->runUntil([&] { return owned.use_count() == 1; }));
  EXPECT_EQ(fText, "");
}

TEST_F(EventThreadTest, RefusesWhatCannotBePolled) {
  EXPECT_EQ(EventThread::shared().add(-1, EventThread::Event::Readable, fQueue.get(), [] {}), 0u);
}

TEST_F(EventThreadTest, TheChildOfAForkLeavesTheSourcesOfItsParentAlone) {
  const LogRecorder log;
  const auto source = Watch([&] { ReadOne(); });
  const pid_t child = StartProcess([&] {
    EventThread::shared().cancel(source);
    // The status is 1 if the child could add a source, which the parent sees below.
    _exit(Watch([] {}) != 0);
  });
  EXPECT_EQ(WaitForProcess(child), 0);
  // Parent and child share one epoll descriptor, so a removal in the child would have silenced
  // this source.
  Write('a');
  EXPECT_TRUE(RunUntilRead("a"));
  EventThread::shared().cancel(source);
}

TEST_F(EventThreadDeathTest, WorksThoughNoDescriptorWasFreeAtFirstUse) {
  if (kSanitizerNeedsDescriptors) GTEST_SKIP() << "the sanitizer needs free descriptors";
  InNewProcess([&] {
    const LogRecorder log;
    {
      const UsedUp descriptors(RLIMIT_NOFILE);
      // The epoll descriptor cannot be made now, and the next `Watch` has to try again.
      EXPECT_EQ(Watch([] {}), 0u);
    }
    EXPECT_EQ(log.lines().size(), 1u);
    ASSERT_NE(Watch([&] { ReadOne(); }), 0u);
    Write('a');
    EXPECT_TRUE(RunUntilRead("a"));
  });
}

TEST_F(EventThreadDeathTest, BeginsAnewWhenTheHostHasClosedItsDescriptor) {
  InNewProcess([&] {
    const LogRecorder log;
    const auto lost = Watch([] {});
    // This is the race under test. The thread sanitizer would report it if it saw the call.
    syscall(SYS_close, EpollDescriptor());
    Write('a');  // ends the wait that may have begun before
    // The line is written once the descriptor is given up.
    ASSERT_TRUE(fQueue->runUntil([&] { return !log.lines().empty(); }));
    ASSERT_NE(Watch([&] { ReadOne(); }), 0u);
    // Both sources poll the same pipe end, and epoll removes by descriptor. Cancelling the lost
    // one must therefore not reach the new epoll descriptor, or the new source would go with it.
    EventThread::shared().cancel(lost);
    Write('b');
    // The lost handler read nothing, so the first byte is still in the pipe.
    EXPECT_TRUE(RunUntilRead("ab"));
    EXPECT_EQ(log.lines().size(), 1u);
  });
}

}  // namespace
