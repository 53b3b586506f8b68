// How much an item holds, counted on the calling thread. The functions take URLs and touch no node;
// the library need not be open. What the live graph knows of a folder's size stands in
// Properties.h.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Loop.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// The item itself is among the items, and among the folders if it is one.
typedef struct NodeSizingResultsV2 {
  uint32_t version;  // the caller's, and 0
  int64_t items;
  int64_t visibleItems;  // to the user, for whom a package is one
  int64_t logicalBytes;
  int64_t estimatedBytes;  // as logicalBytes, with compressed files at about half their size
  int64_t physicalBytes;   // in whole blocks of the volume
  int64_t skippedItems;
  int64_t folders;
} NodeSizingResultsV2;

// Both functions may be null. They get the `info` of the client's context last.
typedef struct NodeSizingCallbacks {
  const void* reserved;  // null
  // True leaves an item out, with all that it holds. With this function, trashes are left out too.
  bool (*skip)(QkURLRef item, QkURLRef folder, void* info);
  bool (*cancel)(void* info);  // asked after each item; true ends with kStatusCancelled
} NodeSizingCallbacks;

// With a destination, which may be null, the physical bytes are those of a copy there. The context
// may be null, too.
//
// Without `skip`, a package is not counted again while its folder is unchanged since the live graph
// has sized it. All bytes are then the physical ones, and it is one item.
//
// What may not be read is passed over; only for root it is a failure. After a failure the results
// are as they were. kStatusNoValue without an item or results, or with results of another version.
VK_EXPORT VKStatus _NodeSizingV2(QkURLRef item, QkURLRef destination,
                                 const NodeClientContext* context, NodeSizingResultsV2* results,
                                 NodeSizingCallbacks callbacks);

VK_END_C
