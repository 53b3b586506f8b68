// Turns the events of a node into calls of a client's observer.

#include "events/NodeEvent.h"
#include "tamsket/objects/Node.h"
#include "tamsket/objects/NodeObserver.h"

WvNodeObserverProtocol::~WvNodeObserverProtocol() = default;
// The two sync calls have empty bodies, so an observer that has no use for them need not override
// them.
void WvNodeObserverProtocol::nodeOpenSyncStarted(WvNode*) {}
void WvNodeObserverProtocol::nodeOpenSyncCompleted(WvNode*) {}

WvNode::List WvVKNode::nodesToObserve() const {
  return {const_cast<WvVKNode*>(this)};
}

void WvVKNode::dispatchEvent(NodeEventRef handle, WvNodeObserverProtocol& observer) {
  const TNodeEvent& event = handle->_event;
  // The node that the event names, which is not always this one: for the child events it is the
  // child.
  WvNode* const node = WvNode::nodeFromNodeRef(event.fWvNode.get());
  switch (event.fEventKind) {
    case kEventDeleted:
      return observer.nodeDeleted(node);
    case kEventPropertyChanged:
      return observer.nodePropertyChanged(node, event.fProperty);
    case kEventChildAdded:
      // An event names one node, so the list has one element even when several children arrive
      // together.
      return observer.childNodesAdded({node});
    case kEventChildDeleted:
      return observer.childNodesDeleted({node});
    case kEventChildPropertyChanged:
      return observer.childNodePropertyChanged(node, event.fProperty);
    case kEventSyncStarted:
      return observer.nodeOpenSyncStarted(node);
    case kEventSyncCompleted:
      return observer.nodeOpenSyncCompleted(node);
    default:
      // Other kinds have no call and are dropped.
      return;
  }
}
