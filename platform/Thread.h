// The layer's own threads.
#pragma once

#include <sys/types.h>

#include <functional>

// Starts a thread that nobody waits for. It leaves signals to the host's threads, but for those
// that tell of a fault of its own. False when the system has no thread left.
bool StartThread(const char* name, std::function<void()> body);

// Whether a thread of this process sleeps, be it for a lock, a disk or another thread.
bool IsThreadWaiting(pid_t thread);
