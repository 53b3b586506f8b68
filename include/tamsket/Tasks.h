// Requests, and the tasks behind them: what they do, and how far they are.
//
// A call that is given a request does not wait. What cannot be answered at once becomes a task,
// which runs in the background. Its result comes as an event, or stands in the task; the call says
// which. One request serves many calls, one after the other, and knows the task of the latest.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Events.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/Status.h"

typedef VK_CLASS OpaqueNodeRequest* NodeRequestRef;

// An object as those of Core.h.
typedef VK_CLASS WvNodeTask* NodeTaskRef;

VK_ENUM(NodeTaskKind){
    kTaskNone = 0,

    kTaskFetchProperty = 1,
    kTaskStoreProperty = 2,
    kTaskFetchAttribute = 3,  // of the item's metadata
    kTaskFetchLocationData = 5,
    kTaskFetchClippingData = 6,
    kTaskFetchBookmarkData = 8,
    kTaskFetchPermissionInfo = 16,
    kTaskSetPermissionInfo = 17,
    kTaskSizeFolder = 102,

    // When one of these succeeds, the task's node is the node that it found.
    kTaskResolveAlias = 10,
    kTaskFetchNode = 11,  // by path, URL or bookmark data
    kTaskFindChild = 12,

    kTaskSetAliasTarget = 13,
    kTaskSetVirtualChildAtIndex = 14,
    kTaskSetVirtualIndex = 15,

    kTaskCreateFolder = 20,
    kTaskCreateAlias = 21,
    kTaskCreateFile = 24,  // also a location or a clipping

    kTaskEjectVolume = 30,
    kTaskUnmountVolume = 31,

    kTaskOpenScreenShare = 32,
    kTaskOpenServer = 33,
    kTaskDisconnectShare = 34,
    kTaskAddServerToSidebar = 35,
    kTaskRemoveServerFromSidebar = 36,
};

// The status of a task that has not finished. Afterwards it is 0 or negative, and stays so.
VK_CONSTANT(VKStatus, kTaskQueued, 1001);
VK_CONSTANT(VKStatus, kTaskRunning, 1002);
VK_CONSTANT(VKStatus, kTaskCancelled, 1003);  // it ends with kStatusCancelled, unless it had begun

VK_BEGIN_C

// -- Requests. Any thread may call.

// A new request, which the caller disposes of; null when memory ran out. The notifier, which may be
// null, lives at least as long. It hears of results only on nodes on which it is registered.
VK_EXPORT NodeRequestRef NodeCreateNewRequest(NodeNotifierRef notifier);

// The same request with one more reference. Null gives null.
VK_EXPORT NodeRequestRef NodeCopyRequest(NodeRequestRef request);

// Drops the caller's reference. The request's tasks go on. Null is ignored.
VK_EXPORT void NodeDisposeRequest(NodeRequestRef request);

// The task of the latest call; before the first, one that does nothing. Null without a request.
//
// The task is lent. In an autorelease scope (Loop.h) it lives until the scope ends, elsewhere until
// the request gets its next task or ends. QkRetain keeps it for longer.
VK_EXPORT NodeTaskRef NodeRequestGetTask(NodeRequestRef request);

// -- Tasks. For null, and for a task that does nothing, the answer is 0 unless it says otherwise.

VK_EXPORT NodeTaskKind NodeTaskGetType(NodeTaskRef task);

// The node that the task works on, or has found. The caller disposes of it.
VK_EXPORT NodeRef NodeTaskGetNode(NodeTaskRef task);

// One of the three above until the task has finished, then how it ended. kStatusNoValue without a
// task.
VK_EXPORT VKStatus NodeTaskGetStatus(NodeTaskRef task);

// The property that the task reads or writes.
VK_EXPORT VKProperty NodeTaskGetProperty(NodeTaskRef task);

// A task that has begun still ends as it would have.
VK_EXPORT void NodeTaskCancel(NodeTaskRef task);

VK_END_C
