/*
 * Checks the date conversion with exact values in both directions, then its rounding and its
 * refusals. The expected doubles are exact, so plain equality is enough.
 */
#include "platform/objects/DateConversion.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(DateConversion, GoesBothWays) {
  const struct {
    UTCDateTime date;
    QkAbsoluteTime time;
  } cases[] = {
      {{0, 0, 0}, -3061152000.0},            // 1904-01-01
      {{0, 3061152000u, 0}, 0},              // 2001-01-01
      {{0, 3061152000u, 0x8000}, 0.5},       //
      {{0, 3061151999u, 0xFFFF}, -0x1p-16},  //
      {{1, 0, 1}, 1233815296 + 0x1p-16},     // 2040-02-06, when 32 bits of seconds are full
  };
  for (const auto& [date, time] : cases) {
    // No case expects 1, so an output that was never written fails.
    QkAbsoluteTime toTime = 1;
    EXPECT_EQ(WzConvertUTCDateTimeToQkAbsoluteTime(date, toTime), 0);
    EXPECT_EQ(toTime, time);
    UTCDateTime toDate;
    EXPECT_EQ(WzConvertQkAbsoluteTimeToUTCDateTime(time, toDate), 0);
    EXPECT_EQ(toDate, date) << time;
  }
}

TEST(DateConversion, RoundsIntoTheNextSecond) {
  UTCDateTime date;
  EXPECT_EQ(WzConvertQkAbsoluteTimeToUTCDateTime(0.999999, date), 0);
  // 0.999999 * 65536 is about 65535.93, which rounds to 65536: one full second and no fraction.
  EXPECT_EQ(date, (UTCDateTime{0, 3061152001u, 0}));
}

TEST(DateConversion, RefusesWhatDoesNotFit) {
  // One second before the earliest date, then one beyond 48 bits once the epoch is taken off.
  for (const QkAbsoluteTime time : {-3061152001.0, 0x1p48, std::numeric_limits<double>::infinity(),
                                    std::numeric_limits<double>::quiet_NaN()}) {
    // Values other than the defaults show that a refusal leaves the output untouched.
    UTCDateTime date{1, 2, 3};
    EXPECT_EQ(WzConvertQkAbsoluteTimeToUTCDateTime(time, date), kDateOutOfRange) << time;
    EXPECT_EQ(date, (UTCDateTime{1, 2, 3}));
  }
}

}  // namespace
