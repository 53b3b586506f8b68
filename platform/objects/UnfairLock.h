// A lock of four bytes for short work, such as copying a field. It may be part of many small
// objects, is free when its bytes are zero, and lets whoever comes first have it. A thread that
// takes it twice waits for ever.
#pragma once

#include <atomic>
#include <cstdint>

class UnfairLock {
 public:
  constexpr UnfairLock() = default;
  UnfairLock(const UnfairLock&) = delete;
  UnfairLock& operator=(const UnfairLock&) = delete;

  void lock() {
    if (!try_lock()) lockSlowly();
  }
  bool try_lock() {
    uint32_t expected = kFree;
    return fState.compare_exchange_strong(expected, kHeld, std::memory_order_acquire,
                                          std::memory_order_relaxed);
  }
  void unlock() {
    if (fState.exchange(kFree, std::memory_order_release) == kWanted) wakeOne();
  }

 private:
  enum State : uint32_t { kFree, kHeld, kWanted };  // wanted: held, and somebody sleeps

  void lockSlowly();
  void wakeOne();

  std::atomic<uint32_t> fState = kFree;
};
