/*
 * Runs short shell lines as children and checks their status, the time limits, the signal
 * settings, and what happens when descriptors are closed or used up. The fixture keeps the child
 * and the host's end of its socket; a successful start replaces both, and emptying the socket
 * gives a reading child the end of its input. The last tests run the child's own functions in
 * separate processes, because these change descriptors and signals of a whole process and would
 * spoil the test program.
 */
#include "platform/system/ChildProcess.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <future>
#include <tuple>

namespace {

using namespace std::chrono_literals;
using testing::Optional;

// A child that runs a line of the shell, where descriptor 0 is the socket.
class ChildProcessTest : public testing::Test {
 protected:
  ErrorNumber Start(const std::string& line) {
    return ChildProcess::start("/bin/sh", {"-c", line}, fChild, fSocket);
  }
  std::optional<int> Run(const std::string& line) {
    EXPECT_EQ(Start(line), kNoError);
    return fChild->waitForEnd(10s);
  }
  // What it has sent, once all ends of its socket are closed.
  std::string Sent() const {
    std::string sent;
    char buffer[4096];
    for (ssize_t count; (count = read(fSocket.descriptor(), buffer, sizeof buffer)) > 0;)
      sent.append(buffer, count);
    return sent;
  }

  std::unique_ptr<ChildProcess> fChild;
  OpenFile fSocket;
};

TEST_F(ChildProcessTest, TellsWhatTheProgramHasReturned) {
  EXPECT_THAT(Run("exit 7"), Optional(7));
  EXPECT_THAT(Run("kill -KILL $$"), Optional(ChildProcess::kUnknownStatus));
  // The status can be asked for again, and a limit of zero just looks.
  EXPECT_THAT(fChild->waitForEnd(0s), Optional(ChildProcess::kUnknownStatus));
  EXPECT_NE(ChildProcess::start("/no/program", {}, fChild, fSocket), kNoError);
}

TEST_F(ChildProcessTest, WaitsNoLongerThanItIsTold) {
  ASSERT_EQ(Start("read line <&0"), kNoError);
  EXPECT_EQ(fChild->waitForEnd(10ms), std::nullopt);
  fSocket = OpenFile();  // ends the program
  EXPECT_NE(fChild->waitForEnd(10s), std::nullopt);
}

TEST_F(ChildProcessTest, TakesNoSignalSettingsFromTheHost) {
  sigset_t blocked, before;
  // The child would inherit both the blocked signals and the ignored SIGHUP. With either of them
  // the shell would survive its own signal and return 7.
  sigfillset(&blocked);
  pthread_sigmask(SIG_SETMASK, &blocked, &before);
  const auto handler = signal(SIGHUP, SIG_IGN);
  EXPECT_THAT(Run("kill -HUP $$; exit 7"), Optional(ChildProcess::kUnknownStatus));
  signal(SIGHUP, handler);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

// Whoever waits for the host's other children may get this one, too, or the system drops them all.
TEST_F(ChildProcessTest, EndsThoughTheHostCollectsItsChildren) {
  // While SIGCHLD is ignored, the system drops ended children at once, so the 7 is lost.
  const auto handler = signal(SIGCHLD, SIG_IGN);
  EXPECT_THAT(Run("exit 7"), Optional(ChildProcess::kUnknownStatus));
  signal(SIGCHLD, handler);
}

TEST_F(ChildProcessTest, LeavesNothingInTheTableOfProcesses) {
  ASSERT_EQ(Start("read line <&0"), kNoError);
  std::promise<void> hasEnded;
  fChild->whenEnded([&] { hasEnded.set_value(); });
  // The object goes while its program still runs; the block must be called all the same when the
  // closed socket ends the shell.
  fChild = nullptr;
  fSocket = OpenFile();
  hasEnded.get_future().wait();
  // -1 means that there is no child at all; 0 would be one that still runs, and a positive number
  // one that nobody had collected.
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);
}

TEST_F(ChildProcessTest, StartsThoughStandardInputIsClosed) {
  const int input = dup(STDIN_FILENO);
  // The next descriptor made gets the lowest free number, 0, so an end of the socket pair lands
  // there and has to be moved.
  close(STDIN_FILENO);
  EXPECT_THAT(Run("echo here >&0"), Optional(0));
  EXPECT_GT(fSocket.descriptor(), STDERR_FILENO);
  dup2(input, STDIN_FILENO);
  close(input);
  EXPECT_EQ(Sent(), "here\n");
}

TEST_F(ChildProcessTest, FailsWhileNoDescriptorIsFree) {
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  // The lowest free number. The limit is one above the highest number allowed: if `next` is 5, a
  // limit of 5 leaves none free and 6 leaves one, while a socket pair needs two.
  const int next = dup(STDERR_FILENO);
  close(next);
  // Without a descriptor, the sanitizer takes every object with virtual functions for none. So
  // nothing else is called meanwhile.
  ErrorNumber errors[2];
  for (int free = 0; free < 2; ++free) {
    const rlimit limit{.rlim_cur = static_cast<rlim_t>(next + free), .rlim_max = before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &limit);
    errors[free] = ChildProcess::start("/bin/sh", {}, fChild, fSocket);
  }
  setrlimit(RLIMIT_NOFILE, &before);
  EXPECT_THAT(errors, testing::Each(kEMFILE));
  EXPECT_THAT(Run("exit 7"), Optional(7));
}

// -- The child's side, in a process of its own

using ChildProcessDeathTest = ChildProcessTest;

// The iterator holds a descriptor for the folder that it lists, which is taken off again.
size_t CountDescriptors() {
  const std::filesystem::directory_iterator all("/proc/self/fd");
  return std::distance(begin(all), end(all)) - 1;  // without its own
}

// 34 is 10 * 3 + 4: the socket has number 3, and four descriptors are open, 0 to 3. The five
// copies made before must be gone.
TEST_F(ChildProcessDeathTest, TheChildKeepsOnlyTheSocket) {
  EXPECT_EXIT(
      {
        for (int i = 0; i < 5; ++i) std::ignore = dup(STDERR_FILENO);
        const OpenFile socket = TakeSocketFromParent();
        _exit(static_cast<int>(10 * socket.descriptor() + CountDescriptors()));
      },
      testing::ExitedWithCode(34), "");
}

// The signal may come before the thread waits for it. Being blocked, it stays pending and is not
// lost.
TEST_F(ChildProcessDeathTest, ATermSignalIsARequestToEnd) {
  EXPECT_EXIT(
      {
        WhenToldToEnd([] { _exit(7); });
        kill(getpid(), SIGTERM);
        pause();
      },
      testing::ExitedWithCode(7), "");
}

// The middle process leaves once it has read "ready", for by then its child has noted the parent's
// number. Without that word, the parent could be gone before it is noted, and its end would never
// show.
TEST_F(ChildProcessDeathTest, TheEndOfTheParentEndsTheChild) {
  int pair[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, pair), 0);
  fSocket = OpenFile(pair[0]);
  const auto send = [&](const char* word) { EXPECT_EQ(write(pair[1], word, 5), 5); };
  EXPECT_EXIT(
      {
        if (fork() == 0) {
          WhenToldToEnd([&] {
            send("ended");
            _exit(0);
          });
          send("ready");
          pause();
        }
        char word[5];
        _exit(read(pair[0], word, sizeof word) == sizeof word ? 0 : 1);
      },
      testing::ExitedWithCode(0), "");
  // This end would keep the socket open, and Sent() would wait forever.
  close(pair[1]);
  EXPECT_EQ(Sent(), "ended");
}

}  // namespace
