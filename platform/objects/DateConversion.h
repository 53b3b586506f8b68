// Dates as stored files have them: 48-bit seconds since 1904-01-01 00:00:00 UTC and a 16-bit
// fraction.
#pragma once

#include <cstdint>

#include "platform/objects/Values.h"

// Eight bytes in this order, without gaps: stored values are copies of this memory.
#pragma pack(push, 2)
struct UTCDateTime {
  uint16_t highSeconds = 0;
  uint32_t lowSeconds = 0;
  uint16_t fraction = 0;  // in 1/65536 of a second
  friend bool operator==(const UTCDateTime& a, const UTCDateTime& b) {
    return a.highSeconds == b.highSeconds && a.lowSeconds == b.lowSeconds &&
           a.fraction == b.fraction;
  }
};
#pragma pack(pop)
static_assert(sizeof(UTCDateTime) == 8);

// The absolute time of UTCDateTime's zero.
inline constexpr QkAbsoluteTime kUTCDateTimeEpoch = -3061152000.0;

// The status of a time that no UTCDateTime can hold; nothing is then written.
inline constexpr int32_t kDateOutOfRange = -50;

int32_t WzConvertUTCDateTimeToQkAbsoluteTime(const UTCDateTime& date, QkAbsoluteTime& time);
// Rounds to the nearest fraction.
int32_t WzConvertQkAbsoluteTimeToUTCDateTime(QkAbsoluteTime time, UTCDateTime& date);
