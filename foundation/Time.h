// The clock that operations pace and measure themselves by. It runs from the start of the machine
// and never jumps. Any thread may read it.
#pragma once

#include <chrono>
#include <cstdint>

#include "platform/threads/Clock.h"

class TTime {
 public:
  static uint64_t MicrosecondsSinceStartup() {
    return static_cast<uint64_t>(
        std::chrono::duration_cast<std::chrono::microseconds>(SinceStartup()).count());
  }

  // In sixtieths of a second. Begins again at 0 after 828 days.
  static uint32_t TickCount() { return Ticks(SinceStartup()); }
  static constexpr uint32_t Ticks(std::chrono::nanoseconds time) {
    using Sixtieths = std::chrono::duration<int64_t, std::ratio<1, 60>>;
    return static_cast<uint32_t>(std::chrono::duration_cast<Sixtieths>(time).count());
  }

 private:
  static std::chrono::nanoseconds SinceStartup() { return SteadyNow().time_since_epoch(); }
};
