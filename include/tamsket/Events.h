// Events: how a client hears that a node has changed.
//
// A client makes an event queue and a change notifier, and registers the notifier on the nodes that
// it cares about. The library puts their events into the queue and wakes the client, at most once
// in 0.2 to 4 seconds for each registration. The client then takes all events off the queue.
#pragma once

#include "tamsket/Export.h"
#include "tamsket/Loop.h"

// -- What a registration asks for. Combine the options with `|`.
//
// Every registration gets the events that concern the node itself. Options are counted: one that
// was registered twice has to be unregistered twice.

#ifdef __cplusplus
enum class NodeNotificationOptions : uint32_t;
constexpr NodeNotificationOptions operator|(NodeNotificationOptions a, NodeNotificationOptions b) {
  return NodeNotificationOptions(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}
#define VK_NOTIFY(name, bit) constexpr NodeNotificationOptions name = NodeNotificationOptions(bit)
#else
typedef uint32_t NodeNotificationOptions;
#define VK_NOTIFY(name, bit) enum { name = bit }
#endif

VK_NOTIFY(kNotifySelf, 0x1);  // keep the node current, though nobody observes its folder
// These three are ignored for all but folders and other containers.
VK_NOTIFY(kNotifyChildren, 0x2);       // list the children, keep them current and report on them
VK_NOTIFY(kNotifyDeepChildren, 0x4);   // watch the whole tree, to keep folder sizes current
VK_NOTIFY(kNotifyChildMetadata, 0x8);  // keep the metadata attributes of the children current
VK_NOTIFY(kNotifyCloudStatus, 0x10);
// A registration needs one of the options above to get events. These only add to it.
VK_NOTIFY(kNotifyPrefetch, 0x20);      // with kNotifyChildren: read properties while listing
VK_NOTIFY(kNotifyItemMetadata, 0x40);  // keep the node's own metadata attributes current

#undef VK_NOTIFY

VK_BEGIN_C

// -- What an event says

VK_ENUM(NodeEventKind){
    // About the observed node.
    kEventDeleted = 1,
    kEventPropertyChanged = 2,
    kEventMoved = 5,

    // For registrations with kNotifyChildren. The node of the first three is the child. A folder's
    // first listing sends no kEventChildAdded: iterate the children after kEventSyncCompleted, or
    // at once when the folder was listed before.
    kEventChildAdded = 3,
    kEventChildDeleted = 4,
    kEventChildPropertyChanged = 6,
    kEventSyncCompleted = 8,  // the first listing has ended; the client is woken at once
    kEventSyncStarted = 9,
    kEventListUpdated = 20,  // the members of a virtual container, or their order
    kEventIconPositionsWritten = 50,

    // About volumes. The event's node is the volume.
    kEventVolumeAdded = 10,
    kEventVolumeChanged = 11,  // it was unmounted

    // Answers to requests. They go to the registrations on the node that was asked.
    kEventAliasResolved = 21,
    kEventMetadataAttributes = 22,
    kEventMetadataDisplayValues = 23,
    kEventAliasFailed = 24,
    kEventBookmarkData = 25,
    kEventLocationData = 26,
    kEventClippingData = 27,
    kEventPropertyStatus = 29,  // reserved: the library never sends it

    // About searches.
    kEventQueryCancelled = 32,
    kEventAttributeQueryFinished = 33,
    kEventQueryReplaced = 34,

    // About operations. They have no node, and go to the queue of the operation's options block.
    kEventOperationCompleted = 100,
    kEventOperationStatus = 101,
    kEventOperationError = 102,  // this and the next two wait for a reply
    kEventOperationConflicts = 103,
    kEventOperationProviderConflict = 104,
    kEventOperationStepBegan = 110,
    kEventOperationStepEnded = 111,
};

// An object as those of Core.h.
typedef VK_CLASS WvNodeEvent* NodeEventRef;

// -- How a client is called

// A number that is never 0 and never used again, so the handle of a disposed queue does no harm.
typedef uint64_t OpaqueEventQueue;

// Both say that the queue may have events.
typedef void (*NodeWakeCallback)(OpaqueEventQueue queue);
typedef struct NodeTickleBlock {
  void (*function)(void* info, OpaqueEventQueue queue);
  NodeClientContext context;
} NodeTickleBlock;

typedef struct NodeEventHandlerBlock {
  void (*function)(void* info, NodeEventRef event);
  NodeClientContext context;
} NodeEventHandlerBlock;

// -- Operations

// Names one report that waits for its reply. It is never 0 and never used again.
typedef uint64_t NodeReplyHandle;

// The reply to an error or a conflict. The library cancels when nobody is left to ask.
typedef uint32_t OperationResolution;
VK_CONSTANT(OperationResolution, kResolutionNone, 0);
VK_CONSTANT(OperationResolution, kResolutionCancel, 5);

struct BrindaUniStr255;
struct OperationStatus;

typedef struct NodeNameSyntaxHint {
  uint32_t maximumLength;  // 255
  uint32_t reserved1;      // 1
  uint8_t reserved2;       // 1
} NodeNameSyntaxHint;

// Makes the next name to try when `currentName` is taken. Returns a status.
typedef VKStatus (*NodeUniqueNameCallback)(const struct BrindaUniStr255* currentName,
                                           const struct BrindaUniStr255* suffix,
                                           NodeNameSyntaxHint hint,
                                           struct BrindaUniStr255* newName);

// What a client and a running operation share. The client owns it, zeroes what it does not use, and
// keeps it as long as the operation and its events live.
typedef struct OperationOptionsBlock {
  void* info;                      // the client's own
  uint8_t cancelled;               // 1 asks the operation to stop
  struct OperationStatus* status;  // the initial status, and where an event's status is copied to
  uint32_t reserved1;
  uint32_t statusInterval;  // the least time between status reports, in sixtieths of a second
  NodeReplyHandle reply;    // the library's: the report that waits, or 0
  OpaqueEventQueue eventQueue;
  NodeWakeCallback wake;  // called on the operation's thread after each event
  NodeUniqueNameCallback uniqueName;
  void* reserved2;
  const NodeEventHandlerBlock* handler;  // gets the operation's events when they are dispatched
} OperationOptionsBlock;

VK_END_C
