// How a client wants a call to be carried out. Combine the options with `|`.
//
// Each group says which calls read its options. The others ignore them, or give the same bit
// another meaning, so pass a call only options of its own group.
#pragma once

#include "tamsket/Export.h"

VK_OPTIONS(NodeRequestOptions)
#define VK_REQUEST(name, bit) VK_OPTION(NodeRequestOptions, name, bit)

VK_REQUEST(kNoOptions, 0);

// -- Reading a property
VK_REQUEST(kOnlyWhatIsKnown, 0x80);            // does not touch the disk
VK_REQUEST(kFetchNow, 0x40000);                // metadata attributes: reads them again
VK_REQUEST(kFetchSynchronously, 0x8000000);    // versions; else they are pending
VK_REQUEST(kCountVisibleOnly, 0x4);            // prChildCount
VK_REQUEST(kCountKnownChildren, 0x40000000u);  // prChildCount: those that are listed already

// -- Writing a property
VK_REQUEST(kDontMarkStoreDirty, 0x80);  // it is written with the folder store's next change

// -- Following an alias
VK_REQUEST(kMayInteract, 0x1);  // ask the user, mount
VK_REQUEST(kLocalVolumesOnly, 0x2);
VK_REQUEST(kFollowDeeply, 0x8);             // also a target that is an alias
VK_REQUEST(kRefuseTrashedTarget, 0x20000);  // an alias from or into a trash leads nowhere
VK_REQUEST(kResolveAgain, 0x40000);         // at once, and without looking at the known target
VK_REQUEST(kOpenStoreOfTarget, 0x8000);     // a folder counts as resolved once its store is open
VK_REQUEST(kKnownTargetOnly, 0x40000000u);  // or nothing
VK_REQUEST(kResolveInBackground, 0x80000000u);  // also without a request

// -- From a path or a URL to its node
VK_REQUEST(kLookupWithoutWaiting, 0x2);       // for a network browser
VK_REQUEST(kLookupWithoutChecking, 0x80);     // trust the nodes that exist
VK_REQUEST(kLookupSyncsMountFolders, 0x200);  // list each folder on the way that holds mount points
VK_REQUEST(kLookupSyncsResult, 0x2000);       // bring the node up to date with the disk
VK_REQUEST(kLookupOpensStore, 0x8000);        // the one with the node's values
VK_REQUEST(kLookupSyncsEveryFolder, 0x40000);

// -- Iterating over a folder's children
VK_REQUEST(kIterateVisibleOnly, 0x4);
VK_REQUEST(kIterateCloudDriveEntry, 0x100000);  // which the favourites leave out otherwise

// -- NodeSynchronize
VK_REQUEST(kSyncWithoutChildren, 0x10000);

// -- NodeStartPopulationIfNeeded
VK_REQUEST(kPopulateWithProperties, 0x1000000);  // reads the children's properties while listing

// -- NodeRestartObserving
VK_REQUEST(kRestartDescendants, 0x1000000);  // also in the observed folders below

#undef VK_REQUEST
