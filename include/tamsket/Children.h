// The children of a folder: listing them, finding one by name, and making virtual ones.
//
// A folder is any node with children, so also a volume, the computer or a list of the sidebar.
//
// A handle that comes back is a new reference, which the caller gives back with QkRelease. Outputs
// are null after a failure. Without an output to fill the answer is kStatusNoValue, for a handle
// without a node kStatusNoItem. While the library is closed there are no children: the answer is
// null or kStatusNoItem.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/PropertyList.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

// -- Listing
//
//   NodeIteratorRef children;
//   if (NodeNewIterator(folder, &children, NULL, kIterateVisibleOnly) == kStatusOK) {
//     for (NodeRef child = NodeIteratorFirst(children); child; child = NodeIteratorNext(children))
//     {
//       ...
//       QkRelease(child);
//     }
//     NodeDisposeIterator(children);
//   }

// The children as they were when the iterator was made: those of a sidebar list in its order, all
// others in any. One thread at a time may use an iterator. A null one has no children.
typedef VK_CLASS TNodeIterator* NodeIteratorRef;

// Without a request, a folder that was never listed is listed now, which may take long. With one it
// is listed in the background, and the iterator has only what is known so far: make another after
// kEventSyncCompleted. An item without children gives 0 and null. A handle without a node is
// kStatusNoValue. The options are those for iterating (RequestOptions.h).
VK_EXPORT VKStatus NodeNewIterator(NodeRef folder, NodeIteratorRef* iterator,
                                   NodeRequestRef request, NodeRequestOptions options);
VK_EXPORT VKStatus NodeNewSortedIterator(NodeRef folder, NodeIteratorRef* iterator,
                                         NodeRequestRef request, NodeRequestOptions options);

// Null at the end. These pass over what was removed since the iterator was made.
VK_EXPORT NodeRef NodeIteratorFirst(NodeIteratorRef iterator);  // begins again
VK_EXPORT NodeRef NodeIteratorNext(NodeIteratorRef iterator);

// These count what was removed, too. An index does not move the iterator.
VK_EXPORT uint64_t NodeIteratorSize(NodeIteratorRef iterator);
VK_EXPORT NodeRef NodeIteratorAtIndex(NodeIteratorRef iterator, uint32_t index);

// False when the folder's first listing had not ended, so that children may be missing.
VK_EXPORT bool NodeIteratorFullyPopulated(NodeIteratorRef iterator);

VK_EXPORT void NodeDisposeIterator(NodeIteratorRef iterator);

// The mounted volumes, also those that are hidden in the computer's own list of children.
VK_EXPORT NodeIteratorRef NewVolumeIterator(void);
VK_EXPORT NodeRef VolumeIteratorFirst(NodeIteratorRef iterator);
VK_EXPORT NodeRef VolumeIteratorNext(NodeIteratorRef iterator);
VK_EXPORT void DisposeVolumeIterator(NodeIteratorRef iterator);

// How many children are known. It lists nothing; an item without children has 0.
VK_EXPORT VKStatus NodeGetChildrenCount(NodeRef folder, uint64_t* count);

// Why a file provider could not list the folder; null when it could. kStatusNoValue for a virtual
// node and for an item without children. The variable must hold null or an error, which is
// released.
VK_EXPORT VKStatus NodeCopyEnumeratorError(NodeRef folder, QkErrorRef* error);

VK_END_C
