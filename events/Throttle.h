// How often one registration wakes its client: at once after a quiet time, and less and less often
// while changes keep coming. Its owner guards it, and tells it the time.
#pragma once

#include <algorithm>
#include <chrono>

#include "platform/threads/Clock.h"

inline constexpr std::chrono::microseconds kMinimumTickleDelta{200'000};
inline constexpr std::chrono::microseconds kMaximumTickleDelta{4'000'000};

class TThrottle {
 public:
  enum class Action {
    WakeNow,
    WakeLater,  // at Deadline; then call DeadlineReached, before the client looks at its queue
    Nothing,    // a later wake-up is planned already
  };

  Action Tickle(SteadyTime now, bool force) {
    const auto elapsed = now - fLastTickle;
    if (force) {
      fTickleDelta = kMinimumTickleDelta;
    } else if (elapsed < fTickleDelta) {
      if (fDeferredTicklePending) return Action::Nothing;
      fDeferredTicklePending = true;
      return Action::WakeLater;
    } else if (elapsed < 2 * fTickleDelta) {
      fTickleDelta = std::min(2 * fTickleDelta, kMaximumTickleDelta);
    } else {
      fTickleDelta = std::max(fTickleDelta / 2, kMinimumTickleDelta);
    }
    fLastTickle = now;
    return Action::WakeNow;
  }

  SteadyTime Deadline() const { return fLastTickle + fTickleDelta; }
  void DeadlineReached() { fDeferredTicklePending = false; }

 private:
  SteadyTime fLastTickle;
  std::chrono::microseconds fTickleDelta = kMinimumTickleDelta;
  bool fDeferredTicklePending = false;
};
