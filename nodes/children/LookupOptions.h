// The request options that look-ups and iterators read.
#pragma once

#include "foundation/OptionSets.h"

// -- From a path or a URL to its node
inline constexpr NodeRequestOptions kLookupWithoutWaiting{0x2};    // for a network browser
inline constexpr NodeRequestOptions kLookupWithoutChecking{0x80};  // trust the nodes that exist
// List each folder on the way that holds mount points.
inline constexpr NodeRequestOptions kLookupSyncsMountFolders{0x200};
inline constexpr NodeRequestOptions kLookupSyncsResult{0x2000};
inline constexpr NodeRequestOptions kLookupOpensStore{0x8000};  // the one with the node's values
inline constexpr NodeRequestOptions kLookupSyncsEveryFolder{0x40000};

// -- Iterating over a folder's children
inline constexpr NodeRequestOptions kIterateVisibleOnly{0x4};
// The favourites leave the entry of the cloud drive out unless it is asked for.
inline constexpr NodeRequestOptions kIterateCloudDriveEntry{0x100000};
