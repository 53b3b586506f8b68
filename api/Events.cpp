/*
 * Gives clients the library's events: queues, notifiers bound to them, registrations of notifiers
 * with nodes, and the reading of single events. A client makes a queue and a notifier, registers
 * the notifier with a node, takes events with NodeEventGetNextEvent and passes them to
 * NodeDispatchEvent, which calls the handler of the operation or the notifier. Most reading
 * functions go through ReadEvent, for what every event has, or ReadEventOfKind, for what depends
 * on the kind.
 */
#include "tamsket/Events.h"

#include <algorithm>
#include <initializer_list>

#include "api/BorrowedEvents.h"
#include "api/Entry.h"
#include "api/PermissionInfo.h"
#include "events/EventQueue.h"
#include "events/Replies.h"
#include "foundation/ClientBlock.h"
#include "operations/Operation.h"
#include "platform/threads/Dispatch.h"

namespace {

// Empty for a null block, and for one without a function.
template <class Function, class Block>
Function FunctionOf(const Block* block) {
  // The block is tested before its function is read. Callers pass the result on unchecked, empty
  // or not.
  return block && block->function ? Function(TClientBlock(*block)) : Function();
}

// A dispatch queue of another type becomes null in obix_cast. The holder returned here becomes the
// client's reference in Entry, to be given back with NodeDisposeNotifier.
TRef<TClientChangeNotifier*> MakeNotifier(OpaqueEventQueue queue, NodeWakeCallback wake,
                                          VKDispatchQueueRef dispatchQueue,
                                          const NodeClientContext& context) {
  return TClientChangeNotifier::Make(context, queue, wake, obix_cast<DispatchQueue>(dispatchQueue));
}

// Null when the handle is no event.
const TNodeEvent* EventOf(NodeEventRef handle) {
  // The result points into the event object, so it is good only as long as the handle's object
  // lives.
  const WvNodeEvent* const object = obix_cast<WvNodeEvent>(handle);
  return object ? &object->_event : nullptr;
}

// What every event has: `read` gives it.
template <class Out, class Read>
VKStatus ReadEvent(NodeEventRef handle, Out* out, const Read& read) {
  // On failure *out stays as it was. HandOver makes a holder give up its reference, so nodes read
  // this way are the client's to release; plain values and pointers pass unchanged.
  return Entry([&] {
    const TNodeEvent* const event = EventOf(handle);
    if (!event || !out) return kStatusNoValue;
    *out = HandOver(read(*event));
    return kStatusOK;
  });
}

// What only some kinds have; the others give null.
template <class Out, class Read>
VKStatus ReadEventOfKind(std::initializer_list<NodeEventKind> kinds, NodeEventRef handle, Out* out,
                         const Read& read) {
  // `read` runs only for the listed kinds. Asking a location event for a string sets *out to null
  // and returns kStatusNoValue. A listed kind returns kStatusOK even if `read` itself finds null.
  // There is no HandOver here, so `read` has to return a plain value or a lent pointer.
  return Entry([&] {
    const TNodeEvent* const event = EventOf(handle);
    if (!event || !out) return kStatusNoValue;
    const bool hasValue = std::ranges::find(kinds, event->fEventKind) != kinds.end();
    *out = hasValue ? read(*event) : Out();
    return hasValue ? kStatusOK : kStatusNoValue;
  });
}

// The event's value as an object of that type, lent by the event; null when it is another.
template <class T>
T ObjectIn(const TNodeEvent& event) {
  return event.fPropertyValue.As<T>().value;
}

// The event's notifier is a registration: it knows the node registered with, the parent given for
// it, and the client's notifier. An event without one gives null here and in the two functions
// below.
TNodePtr RegisteredNode(const TNodeEvent& event) {
  return event.fNotifier ? event.fNotifier->Node() : nullptr;
}

TNodePtr RegistrationParent(const TNodeEvent& event) {
  return event.fNotifier ? event.fNotifier->RegistrationParent() : nullptr;
}

const TClientChangeNotifier* NotifierOf(const TNodeEvent& event) {
  return event.fNotifier ? event.fNotifier->ClientNotifier() : nullptr;
}

// Shared by the readers of the monitor and of the error record, so that both answer for the same
// kinds.
constexpr std::initializer_list<NodeEventKind> kReportsOfOperation = {
    kEventOperationCompleted, kEventOperationStatus, kEventOperationError, kEventOperationConflicts,
    kEventOperationProviderConflict};

// Both are lent by the event.
TOperationErrorRecord* QuestionOf(const TNodeEvent& event) {
  const RefCountedType type = event.fPropertyValue.ReferenceCountedType();
  // The type has to be checked before the value is read as a pointer to this class. Conflicts are
  // error records too and are read through the same class.
  if (type != RefCountedType::ErrorRecord && type != RefCountedType::Conflict) return nullptr;
  return event.fPropertyValue.As<TOperationErrorRecord*>().value.get();
}

const TOperation* OperationOf(const TNodeEvent& event) {
  // An event holds either a question or the operation itself. A question leads to its operation; a
  // value that is neither gives null.
  if (const TOperationErrorRecord* const question = QuestionOf(event)) return question->Operation();
  if (event.fPropertyValue.ReferenceCountedType() != RefCountedType::Operation) return nullptr;
  return event.fPropertyValue.As<TOperation*>().value.get();
}

}  // namespace

// -- Queues

VKStatus NodeNewEventQueue(OpaqueEventQueue* queue) {
  return Entry([&] {
    if (!queue) return kStatusNoValue;
    *queue = TBlockingEventQueue::CreateEventQueue();
    return kStatusOK;
  });
}

OpaqueEventQueue NodeNewEventQueueWithTickleBlock(const NodeTickleBlock* tickle) {
  return Entry([&] {
    // A null block still gives a queue, only without a tickle function.
    return TBlockingEventQueue::CreateEventQueue(
        FunctionOf<TBlockingEventQueue::TickleFunction>(tickle));
  });
}

VKStatus NodeDisposeEventQueue(OpaqueEventQueue queue) {
  return Entry([&] {
    // The queue goes first, then the events that were kept for clients without an autorelease
    // scope. Pointers to such events end with the queue. The result is kStatusOK in any case.
    TBlockingEventQueue::RemoveClientQueue(queue);
    BorrowedEvents::Forget(queue);
    return kStatusOK;
  });
}

// -- Change notifiers

NodeNotifierRef NodeNewChangeNotifier(OpaqueEventQueue queue, NodeWakeCallback wake,
                                      NodeClientContext context) {
  return Entry([&] { return MakeNotifier(queue, wake, nullptr, context); });
}

NodeNotifierRef NodeNewChangeNotifierOnQueue(OpaqueEventQueue queue, NodeWakeCallback wake,
                                             VKDispatchQueueRef dispatchQueue,
                                             NodeClientContext context) {
  return Entry([&] { return MakeNotifier(queue, wake, dispatchQueue, context); });
}

NodeNotifierRef NodeNewChangeHandlerOnQueue(OpaqueEventQueue queue,
                                            const NodeEventHandlerBlock* handler,
                                            VKDispatchQueueRef dispatchQueue, QkStringRef) {
  return Entry([&] {
    // There is neither a context nor a wake function: events reach the client through the handler
    // block alone.
    return TClientChangeNotifier::Make({}, queue, nullptr, obix_cast<DispatchQueue>(dispatchQueue),
                                       FunctionOf<TClientChangeNotifier::Handler>(handler));
  });
}

void NodeDisposeNotifier(NodeNotifierRef notifier) {
  Entry([&] {
    // Gives back the reference that the client got when it made the notifier.
    if (notifier) notifier->RemovePtrReference();
  });
}

// -- Registrations

VKStatus NodeRegisterChangeNotification(NodeRef handle, NodeNotifierRef notifier,
                                        NodeNotificationOptions options) {
  return Entry([&] {
    // A missing argument is told apart from a handle that leads to no node, which gives
    // kStatusNoItem below.
    if (!handle || !notifier) return kStatusNoValue;
    TNode* const node = Weak(handle);
    return node ? node->RegisterChangeNotification(notifier, options) : kStatusNoItem;
  });
}

VKStatus NodeUnregisterChangeNotification(NodeRef handle, NodeNotifierRef notifier,
                                          NodeNotificationOptions options) {
  return Entry([&] {
    if (!notifier) return kStatusNoValue;
    // Weak and not Valid: a notifier can also be taken off a node whose item has left the graph,
    // which Valid would refuse.
    TNode* const node = Weak(handle);
    return node ? node->UnregisterChangeNotification(notifier, node, options) : kStatusNoItem;
  });
}

void NodeStartPopulationIfNeeded(NodeRef handle, NodeRequestOptions options) {
  Entry([&] {
    // Valid and not Weak: for a node that has left the graph nothing is started, and the client is
    // not told.
    if (TNode* const node = Valid(handle)) node->NodeStartPopulationIfNeeded(options);
  });
}

void NodeRestartObserving(NodeRef handle, NodeRequestOptions options) {
  Entry([&] {
    if (TNode* const node = Valid(handle))
      node->RestartCollections(HasAny(options, kRestartDescendants));
  });
}

VKStatus NodeEventSendPropertyChangedEvent(NodeRef handle, VKProperty property) {
  return Entry([&] {
    TNode* const node = Weak(handle);
    if (!node) return kStatusNoItem;
    // The node is both the one that sends and the one that the event is about.
    node->SendNotification(kEventPropertyChanged, node, Property(property));
    return kStatusOK;
  });
}

// -- Taking events

bool NodeEventGetNextEvent(NodeEventRef* event, OpaqueEventQueue handle) {
  // Without a place for the event none is taken, so the queue loses nothing.
  if (!event) return false;
  // This must be asked before Entry, which opens a scope of its own: inside it the answer would
  // always be yes.
  const bool isInScope = StAutoreleaseScope::IsOpen();
  bool isKept = false;
  // Entry hands out one reference and TAutoRef takes it over, so the event stays alive between the
  // end of Entry's scope and the moment it is lent to the client below.
  TRef<NodeEventRef> next = TAutoRef(Entry([&] {
    // A client without a scope has nothing that would release a lent event later. BorrowedEvents
    // keeps such events for it, by queue and in rounds.
    if (!isInScope) BorrowedEvents::BeginRound(handle);
    const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(handle);
    // An unknown handle gives no queue and is treated like an empty one.
    const TNodeEventPtr taken = queue ? queue->TakeNextEvent() : TNodeEventPtr();
    if (!taken) {
      // An empty queue ends the round, whether or not the client has a scope.
      BorrowedEvents::EndRound(handle);
    } else if (!isInScope) {
      isKept = BorrowedEvents::Keep(handle, taken.AsEventRef());
    }
    return TRef(taken.AsEventRef());
  }));
  *event = isKept ? next.get() : Lend(std::move(next));
  // When nothing was taken *event is null and the result false, so a client can loop until then.
  return *event;
}

void NodeDispatchEvent(NodeEventRef handle) {
  Entry([&] {
    // The handler may dispose of the queue, and of the event with it.
    const TRef event(obix_cast<WvNodeEvent>(handle));
    if (!event) return;
    // The options of an operation come before a notifier. If they have no handler, the event is
    // dropped and no notifier is asked instead.
    if (const OperationOptionsBlock* const options = event->_event.GetMonitor()) {
      const NodeEventHandlerBlock* const handler = options->handler;
      if (handler && handler->function) handler->function(handler->context.info, handle);
    } else if (const TClientChangeNotifier* const notifier = NotifierOf(event->_event)) {
      notifier->DispatchEvent(handle);
    }
  });
}

// -- Reading an event

VKStatus NodeEventGetKind(NodeEventRef event, NodeEventKind* kind) {
  return ReadEvent(event, kind, [](const TNodeEvent& read) { return read.fEventKind; });
}

VKStatus NodeEventCopyNode(NodeEventRef event, NodeRef* node) {
  return ReadEvent(event, node, [](const TNodeEvent& read) { return read.fWvNode; });
}

VKStatus NodeEventCopyRegistrationParent(NodeEventRef event, NodeRef* node) {
  return ReadEvent(event, node, RegistrationParent);
}

VKStatus NodeEventCopyResolvedParent(NodeEventRef event, NodeRef* node) {
  // The node that the notifier was registered with, whereas the function above gives the parent
  // named in the registration.
  return ReadEvent(event, node, RegisteredNode);
}

VKStatus NodeEventGetContextInfo(NodeEventRef event, void** info) {
  return ReadEvent(event, info, [](const TNodeEvent& read) -> void* {
    // The same order as in NodeDispatchEvent, so that the info belongs to the one whose handler is
    // called. With neither, the info is null and the status still kStatusOK.
    if (const OperationOptionsBlock* const options = read.GetMonitor()) return options->info;
    const TClientChangeNotifier* const notifier = NotifierOf(read);
    return notifier ? notifier->Info() : nullptr;
  });
}

VKStatus NodeEventGetProperty(NodeEventRef event, VKProperty* property) {
  return ReadEvent(event, property, [](const TNodeEvent& read) {
    // Other kinds may use fProperty for something else: a clipping event keeps its type there.
    // They answer prNullProperty, with kStatusOK.
    switch (read.fEventKind) {
      case kEventPropertyChanged:
      case kEventChildPropertyChanged:
      case kEventPropertyStatus:
        return read.fProperty;
      default:
        return prNullProperty;
    }
  });
}

VKStatus NodeEventGetStatus(NodeEventRef event, VKStatus* status) {
  // Two statuses are in play: the event's own goes to *status, and the returned one only tells
  // whether the event could be read.
  return ReadEvent(event, status, [](const TNodeEvent& read) { return read.GetStatus(); });
}

VKStatus NodeEventGetBookmarkData(NodeEventRef handle, QkDataRef* data) {
  return Entry([&] {
    const TNodeEvent* const event = EventOf(handle);
    // Unlike in ReadEventOfKind, an event of another kind leaves *data as it was.
    if (!event || !data || event->fEventKind != kEventBookmarkData) return kStatusNoValue;
    *data = event->GetBookmarkData();
    return kStatusOK;
  });
}

VKStatus NodeEventGetPwAttributeValues(NodeEventRef event, QkDictionaryRef* values) {
  // The value of these kinds may be a dictionary or a string. This function and NodeEventGetString
  // accept the same kinds, and the one that does not fit the value gives null with kStatusOK.
  return ReadEventOfKind({kEventMetadataAttributes, kEventMetadataDisplayValues}, event, values,
                         ObjectIn<QkDictionaryRef>);
}

VKStatus NodeEventGetString(NodeEventRef event, QkStringRef* string) {
  return ReadEventOfKind({kEventMetadataAttributes, kEventMetadataDisplayValues}, event, string,
                         ObjectIn<QkStringRef>);
}

VKStatus NodeEventGetLocationData(NodeEventRef event, QkURLRef* url) {
  return ReadEventOfKind({kEventLocationData}, event, url, ObjectIn<QkURLRef>);
}

VKStatus NodeEventGetClippingData(NodeEventRef handle, uint32_t* type, QkDictionaryRef* contents) {
  return Entry([&] {
    const TNodeEvent* const event = EventOf(handle);
    if (!event || !type || !contents) return kStatusNoValue;
    // The type is kept in fProperty and the contents in the value. For another kind both results
    // are still written, as prNullProperty and null.
    const bool isClipping = event->fEventKind == kEventClippingData;
    *type = isClipping ? event->fProperty : prNullProperty;
    *contents = isClipping ? ObjectIn<QkDictionaryRef>(*event) : nullptr;
    return isClipping ? kStatusOK : kStatusNoValue;
  });
}

VKStatus NodeEventCopyFSPermissionInfo(NodeEventRef handle, FSPermissionInfo* info) {
  return Entry([&] {
    const TNodeEvent* const event = EventOf(handle);
    if (!event || !info) return kStatusNoValue;
    TRef<QkFileSecurityRef> security = event->CopyPermissions();
    // An event without permissions leaves *info untouched.
    if (!security) return kStatusNoValue;
    FillPermissionInfo(*info, std::move(security));
    return kStatusOK;
  });
}

// -- Operations

VKStatus NodeEventGetMonitor(NodeEventRef event, OperationOptionsBlock** options) {
  return ReadEventOfKind(kReportsOfOperation, event, options, [](const TNodeEvent& read) {
    OperationOptionsBlock* const block = read.GetMonitor();
    const TOperation* const operation = OperationOf(read);
    // Reading the monitor also brings the client's status record up to date, if its options name
    // one. The status is that of the operation at the time of this call.
    if (block && block->status && operation) *block->status = operation->Status();
    return block;
  });
}

VKStatus NodeEventGetErrorRecord(NodeEventRef event, OperationErrorRecord** question) {
  return ReadEventOfKind(kReportsOfOperation, event, question, [](const TNodeEvent& read) {
    TOperationErrorRecord* const record = QuestionOf(read);
    // Events that carry an operation and no question, such as plain progress, give null with
    // kStatusOK. The record is lent by the event.
    return record ? &record->Body() : nullptr;
  });
}

VKStatus NodeEventGetOperationIterator(NodeEventRef event, OperationIterator** records) {
  // Fewer kinds than in kReportsOfOperation: a status report gives kStatusNoValue here, not null
  // with kStatusOK.
  return ReadEventOfKind({kEventOperationCompleted, kEventOperationError, kEventOperationConflicts},
                         event, records, [](const TNodeEvent& read) {
                           const TOperationErrorRecord* const record = QuestionOf(read);
                           return record ? record->Records() : nullptr;
                         });
}

VKStatus NodeEventGetSuboperation(NodeEventRef event, uint32_t* kind) {
  return ReadEventOfKind(
      {kEventOperationCompleted, kEventOperationStatus, kEventOperationError,
       kEventOperationConflicts, kEventOperationStepBegan, kEventOperationStepEnded},
      event, kind, [](const TNodeEvent& read) {
        const TOperation* const operation = OperationOf(read);
        // 0 when the event's value leads to no operation; the status is kStatusOK then as well.
        return operation ? operation->GetSuboperation() : 0;
      });
}

VKStatus NodeEventPostReply(NodeReplyHandle reply) {
  // The client receives the status of the posting itself, or that of an exception caught by Entry.
  return Entry([&] { return TPendingReply::PostReply(reply); });
}
