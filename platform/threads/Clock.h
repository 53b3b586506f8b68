// The clock that all delays count by. It never jumps, but a test may let time pass at once.
#pragma once

#include <algorithm>
#include <chrono>

using SteadyTime = std::chrono::steady_clock::time_point;

// The longest delay or limit; longer ones mean the same.
inline constexpr std::chrono::nanoseconds kForEver = std::chrono::hours(24 * 365 * 100);

SteadyTime SteadyNow();
inline SteadyTime SteadyAfter(std::chrono::nanoseconds delay) {
  return SteadyNow() + std::min(delay, kForEver);
}

// For tests: timers that become due by this fire at once.
void AdvanceClock(std::chrono::nanoseconds time);
