// Counters and flag bits that any thread may change.
#pragma once

#include <atomic>

class TAtomic {
 public:
  // The value before.
  static int Increment(int* value) { return std::atomic_ref(*value).fetch_add(1); }

  // Both tell whether the bit was set before. Bit 0 is the highest bit of the first byte.
  static bool TestAndSetFlag(unsigned n, unsigned char* bits) {
    return std::atomic_ref(bits[n / 8]).fetch_or(Mask(n)) & Mask(n);
  }
  static bool TestAndClearFlag(unsigned n, unsigned char* bits) {
    return std::atomic_ref(bits[n / 8]).fetch_and(static_cast<unsigned char>(~Mask(n))) & Mask(n);
  }

 private:
  static constexpr unsigned char Mask(unsigned n) { return 0x80 >> (n % 8); }
};
