/*
 * Counts free permits in fCount. A signal that finds somebody waiting moves one from fWaiting to
 * fWoken instead, and a waiter that sees fWoken above zero uses it up.
 */
#include "platform/threads/Dispatch.h"

TRef<DispatchSemaphore*> DispatchSemaphore::make(int count) {
  return TAutoRef(new DispatchSemaphore(count));
}

void DispatchSemaphore::wait() {
  wait(kForEver);
}

bool DispatchSemaphore::wait(std::chrono::nanoseconds limit) {
  std::unique_lock guard(fLock);
  if (fCount > 0) {
    --fCount;
    return true;
  }
  ++fWaiting;
  if (fWake.wait_for(guard, std::min(limit, kForEver), [this] { return fWoken > 0; })) {
    --fWoken;
    return true;
  }
  // Only after a timeout; for a woken waiter signal() has already done this.
  --fWaiting;
  return false;
}

bool DispatchSemaphore::signal() {
  std::lock_guard guard(fLock);
  if (fWaiting == 0) {
    ++fCount;
    return false;
  }
  --fWaiting;
  ++fWoken;
  fWake.notify_one();
  return true;
}
