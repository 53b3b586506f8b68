#include "events/Throttle.h"

#include <gtest/gtest.h>

namespace {

using namespace std::chrono_literals;
using enum TThrottle::Action;

const SteadyTime kStart = SteadyTime() + 1h;

TEST(Throttle, StretchesItsIntervalWhileChangesComeAndShrinksItAfterAPause) {
  const struct {
    std::chrono::milliseconds pause, interval;
  } steps[] = {
      {0ms, 200ms},     {300ms, 400ms},  {900ms, 200ms}, {400ms, 200ms},   {200ms, 400ms},
      {799ms, 800ms},   {800ms, 1600ms}, {2s, 3200ms},   {3200ms, 4000ms}, {7999ms, 4000ms},
      {8000ms, 2000ms}, {1h, 1000ms},    {1h, 500ms},    {1h, 250ms},      {1h, 200ms},
  };
  TThrottle throttle;
  SteadyTime now = kStart;
  for (const auto& [pause, interval] : steps) {
    now += pause;
    EXPECT_EQ(throttle.Tickle(now, /*force=*/false), WakeNow) << pause.count();
    EXPECT_EQ(throttle.Deadline() - now, interval) << pause.count();
  }
}

TEST(Throttle, DefersWhatComesTooEarlyToOneWakeUp) {
  TThrottle throttle;
  throttle.Tickle(kStart, /*force=*/false);
  EXPECT_EQ(throttle.Tickle(kStart + 50ms, /*force=*/false), WakeLater);
  EXPECT_EQ(throttle.Deadline(), kStart + 200ms);
  EXPECT_EQ(throttle.Tickle(kStart + 199ms, /*force=*/false), Nothing);
  throttle.DeadlineReached();
  EXPECT_EQ(throttle.Tickle(kStart + 199ms, /*force=*/false), WakeLater);
}

TEST(Throttle, WakesAtOnceWhenForcedAndKeepsTheDeferredWakeUp) {
  TThrottle throttle;
  throttle.Tickle(kStart, /*force=*/false);
  throttle.Tickle(kStart + 300ms, /*force=*/false);
  EXPECT_EQ(throttle.Tickle(kStart + 301ms, /*force=*/false), WakeLater);
  EXPECT_EQ(throttle.Tickle(kStart + 302ms, /*force=*/true), WakeNow);
  EXPECT_EQ(throttle.Deadline(), kStart + 502ms);
  EXPECT_EQ(throttle.Tickle(kStart + 303ms, /*force=*/false), Nothing);
}

}  // namespace
