// The request options that records read. Some bits mean one thing to one property and another to
// the next.
#pragma once

#include "foundation/OptionSets.h"

inline constexpr NodeRequestOptions kNoOptions{};

// -- Reading
inline constexpr NodeRequestOptions kOnlyWhatIsKnown{0x80};
inline constexpr NodeRequestOptions kCachedOnly{0x80 | 0x2};  // either: do not touch the disk
inline constexpr NodeRequestOptions kFetchNow{0x40000};       // also what is known already
inline constexpr NodeRequestOptions kCountVisibleOnly{0x4};
inline constexpr NodeRequestOptions kFetchSynchronously{
    0x8000000};  // versions; else they are pending

// -- Following aliases
inline constexpr NodeRequestOptions kLocalVolumesOnly{0x2};
inline constexpr NodeRequestOptions kFollowDeeply{0x8};  // also a target that is an alias

// -- Writing
inline constexpr NodeRequestOptions kMayInteract{0x1};  // ask the user, mount, use the helper
inline constexpr NodeRequestOptions kElevated{0x400};   // the helper acts with its own rights
