// Deleting items at once, on the calling thread. Operations.h has the deletion that can ask the
// user and tell how far it is.
//
// A folder goes with all that it holds, and a symlink without its target. What was deleted before a
// failure is gone.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// Deletes a node's item, also while somebody has it open, and takes the node out of the graph. What
// is locked stays. kStatusBusy for an application that runs, kStatusSystemRestricted for a folder
// that the user needs, such as the home folder.
VK_EXPORT VKStatus DeleteNode(NodeRef node);

// -- By URL, without a node
//
// The answer is null when everything was deleted. Else it is an error whose code is a VKStatus, for
// the caller to release. An item that the user may not delete is left to the privileged helper,
// once the library is open.

// `deleteLocked` also deletes what the user has locked, `deleteBusy` files that somebody has open.
VK_EXPORT QkErrorRef VK_DeleteItemDeep(QkURLRef item, bool deleteLocked, bool deleteBusy);
VK_EXPORT QkErrorRef VK_DeleteItem(QkURLRef item);  // neither

// The items of an array of URLs in their order, up to the first failure. With an application that
// was made from a template go the data that it has kept.
VK_EXPORT QkErrorRef VK_DeleteItemsDeep(QkArrayRef items, bool deleteLocked, bool deleteBusy);

// -- Trashes

// Has the privileged helper delete what was put into these trash folders before the date. Handles
// that are no real items are passed over, and a failure in one folder does not spare the others.
// kStatusNoOperation when the helper cannot be started.
VK_EXPORT VKStatus NodeRemoveTrashItemsOlderThanDate(uint32_t count, const NodeRef* folders,
                                                     QkAbsoluteTime date);

VK_END_C
