// Events: how a client hears that a node has changed.
//
// A client makes an event queue and a change notifier, and registers the notifier on the nodes that
// it cares about. The library puts their events into the queue and wakes the client, at most once
// in 0.2 to 4 seconds for each registration. The client then takes all events off the queue:
//
//   NodeEventRef event;
//   while (NodeEventGetNextEvent(&event, queue)) { ... }
//
// Any thread may call. Without an output pointer, a node, a notifier or an event, the answer is
// kStatusNoValue and nothing is written; for a handle that is no node it is kStatusNoItem.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Loop.h"
#include "tamsket/Permissions.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"

// -- What a registration asks for. Combine the options with `|`.
//
// Every registration gets the events that concern the node itself. Options are counted: one that
// was registered twice has to be unregistered twice.

VK_OPTIONS(NodeNotificationOptions)
#define VK_NOTIFY(name, bit) VK_OPTION(NodeNotificationOptions, name, bit)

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

    // About operations. They go to the queue of the operation's options block, and have no node,
    // but for the last: the item that was renamed or made, if any.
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

// -- Queues

// Makes an empty queue.
VK_EXPORT VKStatus NodeNewEventQueue(OpaqueEventQueue* queue);

// The same, for notifiers with a handler: their wake-ups call this block, which may be null.
VK_EXPORT OpaqueEventQueue NodeNewEventQueueWithTickleBlock(const NodeTickleBlock* tickle);

// Lets go of the queue and of what is in it. Its notifiers never wake their client again. Always 0.
VK_EXPORT VKStatus NodeDisposeEventQueue(OpaqueEventQueue queue);

// -- Change notifiers
//
// Each call gives a reference that NodeDisposeNotifier drops, and null when memory ran out. While a
// notifier with the same `info` and the same queues lives, that one is the answer, and the other
// arguments are not used. The queue's events and the registrations hold their notifier too.

typedef VK_CLASS TClientChangeNotifier* NodeNotifierRef;

// `wake`, which may be null, is called on the main loop (Loop.h).
VK_EXPORT NodeNotifierRef NodeNewChangeNotifier(OpaqueEventQueue queue, NodeWakeCallback wake,
                                                NodeClientContext context);

// `wake` is called on the dispatch queue; on the main loop without one.
VK_EXPORT NodeNotifierRef NodeNewChangeNotifierOnQueue(OpaqueEventQueue queue,
                                                       NodeWakeCallback wake,
                                                       VKDispatchQueueRef dispatchQueue,
                                                       NodeClientContext context);

// A notifier whose events go to a handler of its own. Its wake-ups call the tickle block of the
// event queue, which takes the events and gives each to NodeDispatchEvent. So many notifiers can
// share one queue. The name is not used.
VK_EXPORT NodeNotifierRef NodeNewChangeHandlerOnQueue(OpaqueEventQueue queue,
                                                      const NodeEventHandlerBlock* handler,
                                                      VKDispatchQueueRef dispatchQueue,
                                                      QkStringRef name);

// Null is ignored.
VK_EXPORT void NodeDisposeNotifier(NodeNotifierRef notifier);

// -- Registrations

VK_EXPORT VKStatus NodeRegisterChangeNotification(NodeRef node, NodeNotifierRef notifier,
                                                  NodeNotificationOptions options);

// Once the last option is given back, the events that still wait in the queue are dropped.
VK_EXPORT VKStatus NodeUnregisterChangeNotification(NodeRef node, NodeNotifierRef notifier,
                                                    NodeNotificationOptions options);

// Lists a folder in the background, unless that was done before. Its observers get
// kEventSyncCompleted.
VK_EXPORT void NodeStartPopulationIfNeeded(NodeRef node, NodeRequestOptions options);

// Begins anew to observe a folder of a file provider. Does nothing for other nodes.
VK_EXPORT void NodeRestartObserving(NodeRef node, NodeRequestOptions options);

// Tells the node's observers, and those of its folder, that a property has changed.
VK_EXPORT VKStatus NodeEventSendPropertyChangedEvent(NodeRef node, VKProperty property);

// -- Taking events

// Takes the first event off the queue. False, and null, when there is none; it never waits.
//
// The event is lent, and so is what the calls below read from it with a Get. In an autorelease
// scope (Loop.h), as in every callback, it lives until the scope ends. Elsewhere it lives until
// this thread disposes of the queue, or reads it again after an answer of false. QkRetain keeps it
// for longer.
VK_EXPORT bool NodeEventGetNextEvent(NodeEventRef* event, OpaqueEventQueue queue);

// Calls the handler that the event is for: that of its notifier, or of its operation. Does nothing
// when there is none.
VK_EXPORT void NodeDispatchEvent(NodeEventRef event);

// -- Reading an event
//
// Nodes come with a reference that NodeDisposeNodeRef drops; where there is none, null and 0 are
// the answers.

VK_EXPORT VKStatus NodeEventGetKind(NodeEventRef event, NodeEventKind* kind);

// The node that the event is about; in an event about a child, the child.
VK_EXPORT VKStatus NodeEventCopyNode(NodeEventRef event, NodeRef* node);

// The node on which the client has registered.
VK_EXPORT VKStatus NodeEventCopyRegistrationParent(NodeEventRef event, NodeRef* node);

// The node on which the registration is: where the library follows an alias for itself, its target.
VK_EXPORT VKStatus NodeEventCopyResolvedParent(NodeEventRef event, NodeRef* node);

// The `info` of the notifier that the event came through, or of the operation's options block.
VK_EXPORT VKStatus NodeEventGetContextInfo(NodeEventRef event, void** info);

// Of kEventPropertyChanged and kEventChildPropertyChanged; else prNullProperty.
VK_EXPORT VKStatus NodeEventGetProperty(NodeEventRef event, VKProperty* property);

// How the request ended that the event answers. kStatusNoValue is written for other kinds than
// kEventAliasResolved, kEventAliasFailed and kEventBookmarkData.
VK_EXPORT VKStatus NodeEventGetStatus(NodeEventRef event, VKStatus* status);

// The next ones answer kStatusNoValue, and null, for an event of another kind.

// Of kEventBookmarkData; null when the bookmark could not be made. For other kinds nothing is
// written.
VK_EXPORT VKStatus NodeEventGetBookmarkData(NodeEventRef event, QkDataRef* data);

// Of kEventMetadataAttributes and kEventMetadataDisplayValues: the values by their attributes'
// names.
VK_EXPORT VKStatus NodeEventGetPwAttributeValues(NodeEventRef event, QkDictionaryRef* values);

// Of the same kinds, for a value that is a string. The library sends dictionaries, so it is null.
VK_EXPORT VKStatus NodeEventGetString(NodeEventRef event, QkStringRef* string);

// Of kEventLocationData: where the location file leads.
VK_EXPORT VKStatus NodeEventGetLocationData(NodeEventRef event, QkURLRef* url);

// Of kEventClippingData: the file type of the clipping, and its contents.
VK_EXPORT VKStatus NodeEventGetClippingData(NodeEventRef event, uint32_t* type,
                                            QkDictionaryRef* contents);

// Of the event for prSecurityRef that answers a request for them. The security in the record is the
// caller's to release.
VK_EXPORT VKStatus NodeEventCopyFSPermissionInfo(NodeEventRef event, FSPermissionInfo* info);

// -- Operations

// Names one report that waits for its reply. It is never 0 and never used again.
typedef uint64_t NodeReplyHandle;

// Lets the operation go on whose report waits for this reply. Write the answer into the error
// record first. kStatusBadParameter when nothing waits for the reply any more.
VK_EXPORT VKStatus NodeEventPostReply(NodeReplyHandle reply);

// The next ones answer kStatusNoValue, and null, for events of other kinds. What they give stands
// in Operations.h, and may be null.
struct OperationErrorRecord;
struct OperationIterator;
struct OperationOptionsBlock;

// The options block of an operation that has ended, reports its status or waits for a reply. First
// the operation's status is copied to where the block's `status` points.
VK_EXPORT VKStatus NodeEventGetMonitor(NodeEventRef event, struct OperationOptionsBlock** options);

// What the operation asks; null when it waits for no reply.
VK_EXPORT VKStatus NodeEventGetErrorRecord(NodeEventRef event,
                                           struct OperationErrorRecord** question);

// The records whose conflicts are reported; null when none are.
VK_EXPORT VKStatus NodeEventGetOperationIterator(NodeEventRef event,
                                                 struct OperationIterator** records);

// The kind of the request that the operation is at; 0 when it takes none.
VK_EXPORT VKStatus NodeEventGetSuboperation(NodeEventRef event, uint32_t* kind);

VK_END_C
