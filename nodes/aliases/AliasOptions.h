// The request options of TNode::FollowAlias. Those of fsinfo/RequestOptions.h are passed on to the
// record.
#pragma once

#include "foundation/OptionSets.h"

// An alias that lies in a trash, or whose target does, leads nowhere.
inline constexpr NodeRequestOptions kRefuseTrashedTarget{0x20000};
// Ignores the known target, and resolves on the caller's thread even with a request.
inline constexpr NodeRequestOptions kResolveAgain{0x40000};
// With a request: a folder counts as resolved only once its store is open.
inline constexpr NodeRequestOptions kOpenStoreOfTarget{0x8000};
inline constexpr NodeRequestOptions kKnownTargetOnly{0x40000000};
// Resolves in a task even without a request.
inline constexpr NodeRequestOptions kResolveInBackground{0x80000000};
