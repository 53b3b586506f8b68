// How fast a copy is, once that has settled. Times are in sixtieths of a second.
#pragma once

#include <cstdint>

class Throughput {
 public:
  explicit Throughput(uint32_t start) : fStart(start) {}

  // Of all bytes written so far, of which the last step was `step`.
  void Update(uint32_t now, uint64_t total, uint64_t step);
  // In bytes a second; 0 until two estimates agree, or ten seconds have passed.
  int64_t BytesPerSecond() const { return fIsStable ? fRate : 0; }

 private:
  const uint32_t fStart;
  uint32_t fLastEstimate = 0;
  uint64_t fLastTotal = 0;
  int64_t fRate = 0;
  bool fIsStable = false;
};
