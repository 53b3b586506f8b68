// Statuses of the library's own, by name. A status is a signed 32-bit number, 0 for success; those
// of the platform pass through.
#pragma once

#include <cstdint>

inline constexpr int32_t kStatusWrongType = -8050;       // the value does not convert
inline constexpr int32_t kStatusBufferTooSmall = -8063;  // its length then tells the size needed
inline constexpr int32_t kStatusNoValue = -8072;         // an argument or a value is missing
