// The request options, with what the library adds for itself.
#pragma once

#include "foundation/OptionSets.h"
#include "tamsket/RequestOptions.h"

// Either of the two says not to touch the disk.
inline constexpr NodeRequestOptions kCachedOnly = kOnlyWhatIsKnown | NodeRequestOptions{0x2};
