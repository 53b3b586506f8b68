#include "platform/threads/Thread.h"

#include <fcntl.h>
#include <pthread.h>
#include <sched.h>
#include <signal.h>
#include <unistd.h>

#include <string>
#include <string_view>
#include <system_error>
#include <thread>

#include "platform/objects/Log.h"

namespace {

// A thread begins with the affinity of the one that starts it, which the host may have pinned.
void TakeAffinityOfProcess() {
  cpu_set_t processors;
  if (sched_getaffinity(getpid(), sizeof processors, &processors) == 0)
    sched_setaffinity(0, sizeof processors, &processors);
}

}  // namespace

bool StartThread(const char* name, std::function<void()> body) {
  // A thread begins with the signals of the one that starts it.
  sigset_t blocked, before;
  sigfillset(&blocked);
  for (const int own : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP, SIGSYS, SIGPROF})
    sigdelset(&blocked, own);
  pthread_sigmask(SIG_BLOCK, &blocked, &before);
  bool started = true;
  try {
    std::thread thread([body = std::move(body)] {
      TakeAffinityOfProcess();
      body();
    });
    pthread_setname_np(thread.native_handle(), name);
    thread.detach();
  } catch (const std::system_error&) {
    started = false;
  }
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  return started;
}

void StartLastingThread(const char* name, const std::function<void()>& body) {
  if (StartThread(name, body)) return;
  LogPlatformError("Cannot start the thread \"%{public}s\"; waiting until it can be started",
                   {name});
  while (!StartThread(name, body)) std::this_thread::sleep_for(kThreadRetryTime);
}

bool IsThreadWaiting(pid_t thread) {
  const std::string path = "/proc/self/task/" + std::to_string(thread) + "/stat";
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return true;
  char buffer[128];
  const ssize_t length = read(file, buffer, sizeof buffer);
  close(file);
  // "number (name) state ...", where the name may hold anything but is short.
  const std::string_view text(buffer, length > 0 ? length : 0);
  const size_t end = text.rfind(") ");
  return end == text.npos || text.substr(end + 2, 1) != "R";
}
