#include "platform/objects/UnfairLock.h"

#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

void UnfairLock::lockSlowly() {
  // The holder is mostly about to leave: sleeping at once costs more than looking a few times.
  for (int i = 0; i < 100; ++i) {
    if (fState.load(std::memory_order_relaxed) == kFree && try_lock()) return;
    __builtin_ia32_pause();
  }
  // From here on the state says "wanted", as others may sleep too.
  while (fState.exchange(kWanted, std::memory_order_acquire) != kFree)
    syscall(SYS_futex, &fState, FUTEX_WAIT_PRIVATE, kWanted, nullptr);
}

void UnfairLock::wakeOne() {
  syscall(SYS_futex, &fState, FUTEX_WAKE_PRIVATE, 1);
}
