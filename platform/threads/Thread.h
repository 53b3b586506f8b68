// The layer's own threads.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <functional>

// How long to wait before a thread that could not be started is tried again.
inline constexpr std::chrono::milliseconds kThreadRetryTime(10);

// Starts a thread that nobody waits for. It leaves signals to the host's threads, but for those
// that tell of a fault of its own. It has the CPU affinity of the process, that is of its main
// thread, and the nice value of the caller. False when the system has no thread left.
bool StartThread(const char* name, std::function<void()> body);

// The same for a thread that work cannot do without. While the system has no thread left, the
// caller waits: nobody else is there to try again.
void StartLastingThread(const char* name, const std::function<void()>& body);

// Whether a thread of this process sleeps, be it for a lock, a disk or another thread.
bool IsThreadWaiting(pid_t thread);
