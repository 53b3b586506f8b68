/*
 * Fills events and reads typed values back out of them. The constructors keep the node as a
 * reference, which GetNode() turns back into a node. The other readers go by the event's kind, the
 * type tag of its value, or both, and answer null or kStatusNoValue when these do not fit.
 */
#include "events/NodeEvent.h"

#include "nodes/Node.h"

TNodeEvent::TNodeEvent(NodeEventKind kind, const TNodePtr& node, Property property,
                       TPropertyValue value, std::shared_ptr<TNodeTask> task,
                       TRef<TVKNotifier*> notifier)
    : fEventKind(kind),
      fProperty(property),
      fWvNode(TNode::AsNodeRef(node.get())),
      fPropertyValue(std::move(value)),
      fTask(std::move(task)),
      fNotifier(std::move(notifier)) {}

// The options block and the reply handle are not carried over: they start as null and 0, whereas
// Clone() copies them too.
TNodeEvent::TNodeEvent(const TNodeEvent& event, NodeRef node, TVKNotifier* registration)
    : fEventKind(event.fEventKind),
      fProperty(event.fProperty),
      fWvNode(node),
      fPropertyValue(event.fPropertyValue),
      fTask(event.fTask),
      fNotifier(registration) {}

TNodeEventPtr TNodeEvent::Clone() const {
  return TNodeEventPtr::CreateNodeEvent(*this);
}

TNodePtr TNodeEvent::GetNode() const {
  return TNode::NodeFromNodeRef(fWvNode.get());
}

int32_t TNodeEvent::GetStatus() const {
  switch (fEventKind) {
    case kEventAliasResolved:
    case kEventAliasFailed:
    case kEventPropertyStatus:
      return fPropertyValue.As<int32_t>(kStatusNoValue).value;
    case kEventBookmarkData:
      return kStatusOK;
    default:
      return kStatusNoValue;
  }
}

QkDataRef TNodeEvent::GetBookmarkData() const {
  if (fEventKind != kEventBookmarkData || fPropertyValue.DataType() != "qkda"_4cc) return nullptr;
  return fPropertyValue.As<QkDataRef>().value;
}

TRef<QkFileSecurityRef> TNodeEvent::CopyPermissions() const {
  // The value's type alone decides here, whatever the event's kind.
  if (fPropertyValue.DataType() != "qksr"_4cc) return nullptr;
  return fPropertyValue.As<QkFileSecurityRef>().value;
}
