// One change in the graph, one answer to a request, or one report of an operation.
//
// TNodeEvent is a plain value that the sender fills. Delivery makes a WvNodeEvent of it for each
// registration that wants it; that object never changes, and is the client's handle.
//
//   node->SendNotification(kEventPropertyChanged, node, prName);  // most events
//   TNodeEvent::NotifyNode({kEventBookmarkData, node, prNullProperty, data, task}, node);
//
// Any thread may send. Sending calls no client and waits for nothing, except where it says so.
// Nothing is delivered while no context is open.
#pragma once

#include <memory>
#include <utility>

#include "events/Registration.h"
#include "foundation/Property.h"
#include "foundation/PropertyValue.h"
#include "nodes/NodePtr.h"
#include "tamsket/Events.h"

class TNodeEventPtr;
class TNodeTask;
struct OperationOptionsBlock;

class TNodeEvent {
 public:
  TNodeEvent(NodeEventKind kind, const TNodePtr& node, Property property = prNullProperty,
             TPropertyValue value = {}, std::shared_ptr<TNodeTask> task = nullptr,
             TRef<TVKNotifier*> notifier = nullptr);

  // A copy for one registration, about the same node or a replica of it.
  TNodeEvent(const TNodeEvent& event, NodeRef node, TVKNotifier* registration);

  TNodeEventPtr Clone() const;

  // -- Reading

  TNodePtr GetNode() const;  // of a replica: the node that it stands for
  // The outcome of resolving an alias; 0 for bookmark data; kStatusNoValue for the other kinds.
  int32_t GetStatus() const;
  QkDataRef GetBookmarkData() const;  // borrowed; null for other kinds, and after a failure
  TRef<QkFileSecurityRef> CopyPermissions() const;
  // Null unless an operation sent the event.
  OperationOptionsBlock* GetMonitor() const { return fOptionsBlock; }

  // -- Events of nodes (Delivery.cpp)

  // Queues the event for the registrations on `node` and tickles them. The parent of the event's
  // own node hears of a deletion or a changed property too.
  static void NotifyNode(const TNodeEvent& event, const TNodePtr& node);
  // The same for one registration, without the parent.
  static void NotifyCommon(const TNodeEvent& event, TVKNotifier& registration);

  // -- Events of operations (Replies.cpp). They go to the queue that the block names, and the
  // block's callback is called on this thread.

  static void Notify(TNodeEvent event, OperationOptionsBlock& options);
  // Waits, without a limit, until the client has posted its reply. False when none can come: the
  // context is closed, or the queue went before the client had seen the event.
  static bool NotifyAndWait(TNodeEvent event, OperationOptionsBlock& options);

  // -- The library as its own client (InternalNotifier.cpp)

  // Keeps aliases and sidebar entries in step with their targets. It lives as long as the process.
  static TClientChangeNotifier* GetInternalClientNotifier();

  NodeEventKind fEventKind;
  Property fProperty;
  TRef<NodeRef> fWvNode;  // the child, in an event about a child; null in that of an operation
  TPropertyValue fPropertyValue;
  std::shared_ptr<TNodeTask> fTask;
  TRef<TVKNotifier*> fNotifier;  // the registration that a queued event is for

  OperationOptionsBlock* fOptionsBlock = nullptr;
  NodeReplyHandle fReply = 0;  // of an event whose sender waits
};

class WvNodeEvent final : public ZvObject {
 public:
  template <class... Args>
  explicit WvNodeEvent(Args&&... args) : _event(std::forward<Args>(args)...) {}

  const TNodeEvent _event;
};

class TNodeEventPtr {
 public:
  TNodeEventPtr() = default;
  explicit TNodeEventPtr(NodeEventRef object) : fObject(object) {}

  // Takes what a constructor of TNodeEvent takes.
  template <class... Args>
  static TNodeEventPtr CreateNodeEvent(Args&&... args) {
    TNodeEventPtr event;
    event.fObject = TAutoRef(new WvNodeEvent(std::forward<Args>(args)...));
    return event;
  }

  const TNodeEvent* get() const { return fObject ? &fObject->_event : nullptr; }
  const TNodeEvent* operator->() const { return get(); }
  const TNodeEvent& operator*() const { return *get(); }
  explicit operator bool() const { return static_cast<bool>(fObject); }

  NodeEventRef AsEventRef() const { return fObject.get(); }  // borrowed

 private:
  TRef<NodeEventRef> fObject;
};
