// The one thread that waits for all timers. Any thread may call.
#pragma once

#include <condition_variable>
#include <map>
#include <mutex>

#include "platform/threads/Dispatch.h"

class TimerThread {
 public:
  // The first call starts the thread.
  static TimerThread& shared();

  // Holds the timer until it has fired or is removed.
  void add(DispatchTimer* timer);
  void remove(DispatchTimer* timer);
  // The clock was advanced.
  void lookAgain();

 private:
  TimerThread();
  TRef<DispatchTimer*> waitForNext();

  // No timer is released under the lock: what its block captured may make or cancel another.
  std::mutex fLock;
  std::condition_variable fWake;
  std::map<DispatchTimer::Turn, TRef<DispatchTimer*>> fTimers;  // guarded by fLock
};
