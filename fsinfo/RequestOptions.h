// The request options, with what the library adds for itself.
#pragma once

#include "foundation/OptionSets.h"
#include "tamsket/RequestOptions.h"

inline constexpr NodeRequestOptions kElevated{0x400};  // the helper acts with its own rights

// Either of the two says not to touch the disk.
inline constexpr NodeRequestOptions kCachedOnly = kOnlyWhatIsKnown | NodeRequestOptions{0x2};
