/*
 * Averages the bytes over all the time since the start, and lets the rate count once two estimates
 * in a row differ by less than 5%, or 601 ticks have passed.
 */
#include "copyengine/Throughput.h"

#include <cmath>

void Throughput::Update(uint32_t now, uint64_t total, uint64_t step) {
  constexpr uint32_t kPause = 11;
  constexpr uint32_t kLongEnough = 601;
  constexpr double kAgreement = 0.05;
  if (total == fLastTotal) return;
  fLastTotal = total;
  if (total <= step || now == fStart || now - fLastEstimate < kPause) return;
  fLastEstimate = now;

  const uint32_t elapsed = now - fStart;
  const auto rate = static_cast<int64_t>(total * 60 / elapsed);
  // This makes the rate at least 1, so the division below is never by zero.
  if (!fIsStable && total * 60 >= elapsed) {
    const double change = static_cast<double>(std::abs(rate - fRate)) / static_cast<double>(rate);
    fIsStable = (fRate != 0 && change < kAgreement) || elapsed >= kLongEnough;
  }
  fRate = rate;
}
