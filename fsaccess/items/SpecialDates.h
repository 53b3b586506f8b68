// The dates that stand for a state of an item rather than for a time.
#pragma once

#include "tamsket/PropertyValues.h"

// Creation dates of items that a copy is still writing.
inline constexpr QkAbsoluteTime kZeroCreationDate = -3061152000.0;  // 1904-01-01
inline constexpr QkAbsoluteTime kBusyFolderDate = -534528000.0;     // 1984-01-24 08:00:00 UTC
