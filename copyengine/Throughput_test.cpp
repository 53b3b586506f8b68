/*
 * Feeds made-up ticks and totals to the estimator and checks when its rate first shows, by
 * agreement or by time, and that it then follows each new estimate.
 */
#include "copyengine/Throughput.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t kSecond = 60;

TEST(Throughput, IsKnownOnceTwoEstimatesAgree) {
  Throughput throughput(1000);
  throughput.Update(1000 + kSecond, 100, 100);
  throughput.Update(1000 + 2 * kSecond, 200, 100);  // the first estimate
  EXPECT_EQ(throughput.BytesPerSecond(), 0);
  throughput.Update(1000 + 2 * kSecond + 10, 1000, 100);  // too early for another
  // 312 bytes in 180 ticks are 104 a second; against the 100 before, that is a change of 3.8%.
  throughput.Update(1000 + 3 * kSecond, 312, 100);
  EXPECT_EQ(throughput.BytesPerSecond(), 104);
  throughput.Update(1000 + 4 * kSecond, 4000, 100);
  EXPECT_EQ(throughput.BytesPerSecond(), 1000);
}

TEST(Throughput, AnUnsteadyOneIsKnownAfterTenSeconds) {
  Throughput throughput(0);
  uint64_t total = 100;
  for (uint32_t second = 1; second <= 10; ++second) {
    // Tripled totals move the rate by a third or more each second, so no two estimates agree.
    throughput.Update(second * kSecond, total *= 3, 1);
    EXPECT_EQ(throughput.BytesPerSecond(), 0) << second;
  }
  throughput.Update(601, total *= 3, 1);
  EXPECT_EQ(throughput.BytesPerSecond(), 0);  // too soon after the last estimate
  throughput.Update(611, total *= 3, 1);
  EXPECT_EQ(throughput.BytesPerSecond(), static_cast<int64_t>(total * 60 / 611));
}

}  // namespace
