// The request options that a synchronisation reads. One word travels from the caller through the
// task into the run.
#pragma once

#include "fsinfo/RequestOptions.h"

// -- The node's own record
inline constexpr NodeRequestOptions kSyncChildrenOnly{0x100};  // it is not refreshed
inline constexpr NodeRequestOptions kSyncProviderDomain{0x8000};
inline constexpr NodeRequestOptions kSyncKeepQueryUpdates{0x20000000};  // while a hit is refreshed

// -- The children
inline constexpr NodeRequestOptions kSyncRecordOnly{0x80000};  // but for a first population
inline constexpr NodeRequestOptions kSyncQueryResults{0x200000};
inline constexpr NodeRequestOptions kSyncPopulate{0x1000000};   // also when nobody observes them
inline constexpr NodeRequestOptions kSyncScavenge{0x4000000};   // clean the folder's store
inline constexpr NodeRequestOptions kSyncPrefetch{0x40000000};  // never list only the names

// -- The run. Either of these two has it report its end, in place of each child that it adds.
inline constexpr NodeRequestOptions kSyncForce{0x400000};  // it joins no request that waits
inline constexpr NodeRequestOptions kSyncReportCompletion{0x800000};

inline constexpr NodeRequestOptions kSyncByClient{0x10000000};

// After a write, and for a value that only the record's refresh can tell.
inline constexpr NodeRequestOptions kRefreshRecord = kSyncByClient | kSyncRecordOnly;
