// Between the times that the machine keeps and the dates of the system. A date object tells steps
// of 120 nanoseconds; a time that went both ways gives the same date again.
#pragma once

#include <cmath>

#include "platform/files/FileStatus.h"
#include "platform/objects/Values.h"

inline QkAbsoluteTime AbsoluteTimeOf(const FileTime& time) {
  return static_cast<double>(time.seconds - kQkAbsoluteTimeIntervalSince1970) +
         time.nanoseconds / 1e9;
}

inline FileTime FileTimeOf(QkAbsoluteTime time) {
  const double seconds = std::floor(time);
  const auto nanoseconds = static_cast<uint32_t>(std::round((time - seconds) * 1e9));
  const bool isNextSecond = nanoseconds == 1'000'000'000;
  return {static_cast<int64_t>(seconds) + kQkAbsoluteTimeIntervalSince1970 + isNextSecond,
          isNextSecond ? 0 : nanoseconds};
}
