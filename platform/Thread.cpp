/*
 * Starts detached threads that keep most signals blocked, and reads from /proc whether a thread is
 * running.
 */
#include "platform/Thread.h"

#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include <string>
#include <string_view>
#include <system_error>
#include <thread>

bool StartThread(const char* name, std::function<void()> body) {
  // A thread begins with the signals of the one that starts it.
  sigset_t blocked, before;
  sigfillset(&blocked);
  for (const int own : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP, SIGSYS, SIGPROF})
    sigdelset(&blocked, own);
  pthread_sigmask(SIG_BLOCK, &blocked, &before);
  bool started = true;
  try {
    std::thread thread(std::move(body));
    // Before detach(), after which the handle is no longer valid.
    pthread_setname_np(thread.native_handle(), name);
    thread.detach();
  } catch (const std::system_error&) {
    started = false;
  }
  // Reached after a failed start too, so the caller gets its own mask back either way.
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  return started;
}

bool IsThreadWaiting(pid_t thread) {
  const std::string path = "/proc/self/task/" + std::to_string(thread) + "/stat";
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  // A thread that has ended has no file and counts as waiting.
  if (file < 0) return true;
  char buffer[128];
  const ssize_t length = read(file, buffer, sizeof buffer);
  close(file);
  // "number (name) state ...", where the name may hold anything but is short.
  const std::string_view text(buffer, length > 0 ? length : 0);
  // The last ") " ends the name, even if the name holds one: "7 (a) b) R 1" gives "R".
  const size_t end = text.rfind(") ");
  return end == text.npos || text.substr(end + 2, 1) != "R";
}
