/*
 * Converts between seconds as a double, counted from the platform's own zero, and the 48.16
 * fixed-point form of stored dates. Both directions shift by the same epoch constant.
 */
#include "platform/objects/DateConversion.h"

#include <cmath>

int32_t WzConvertUTCDateTimeToQkAbsoluteTime(const UTCDateTime& date, QkAbsoluteTime& time) {
  const uint64_t seconds = static_cast<uint64_t>(date.highSeconds) << 32 | date.lowSeconds;
  time = static_cast<double>(seconds) + kUTCDateTimeEpoch + date.fraction / 65536.0;
  return 0;
}

int32_t WzConvertQkAbsoluteTimeToUTCDateTime(QkAbsoluteTime time, UTCDateTime& date) {
  // Rounding happens before the split, so a fraction that rounds up to 65536 carries into the
  // seconds.
  const double fractions = std::round((time - kUTCDateTimeEpoch) * 65536.0);
  if (!(fractions >= 0 && fractions < 0x1p64)) return kDateOutOfRange;  // also for NaN
  const auto all = static_cast<uint64_t>(fractions);
  // From the top: 16 bits of high seconds, 32 of low seconds, 16 of fraction.
  date.highSeconds = static_cast<uint16_t>(all >> 48);
  date.lowSeconds = static_cast<uint32_t>(all >> 16);
  date.fraction = static_cast<uint16_t>(all);
  return 0;
}
