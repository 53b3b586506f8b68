// For tests with processes of their own, and for those that can run for long.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

// Runs in a process of its own, which ends with it.
template <class F>
pid_t StartProcess(F work) {
  const pid_t process = fork();
  if (process != 0) return process;
  work();
  _exit(0);
}

// How it ended, as waitpid tells it: 0 when all went well.
inline int WaitForProcess(pid_t process) {
  int status = -1;
  waitpid(process, &status, 0);
  return status;
}

// ./endurance asks for more runs than a test has time for.
inline int Runs(int few) {
  const char* const asked = std::getenv("TAMSKET_RUNS");
  return asked ? std::atoi(asked) : few;
}
