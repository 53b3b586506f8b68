// The request options that a node reads when a property is read or written. Those that it passes on
// to its record stand in fsinfo/RequestOptions.h.
#pragma once

#include "fsinfo/RequestOptions.h"
#include "nodes/sync/SyncOptions.h"

// prChildCount may be the number of the children that are listed already.
inline constexpr NodeRequestOptions kCountKnownChildren{0x40000000};

// The value is written with the store's next change that is to be saved.
inline constexpr NodeRequestOptions kDontMarkStoreDirty{0x80};

// The synchronisation after a write, and for a value that only the record's refresh can tell.
inline constexpr NodeRequestOptions kRefreshRecord = kSyncByClient | kSyncRecordOnly;
