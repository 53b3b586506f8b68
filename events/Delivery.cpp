// Takes the events of nodes into the queues of the clients that have registered for them.

#include <unordered_map>
#include <utility>

#include "events/EventBatch.h"
#include "events/EventKinds.h"
#include "events/EventQueue.h"
#include "events/NodeEvent.h"
#include "events/NotifierList.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

void Enqueue(const TNodeEvent& event, TVKNotifier& registration) {
  if (registration.RegistrationCount() == 0) return;  // its client would never be woken for it
  if (NeedsChildRegistration(event.fEventKind) && !registration.Holds(kNotifyChildren)) return;
  const TClientChangeNotifier* const client = registration.ClientNotifier();
  TBlockingEventQueue* const queue = client ? client->EventQueue() : nullptr;
  if (!queue || queue->IsRemoved()) return;

  const auto enqueueAbout = [&](NodeRef node) {
    queue->Enqueue(TNodeEventPtr::CreateNodeEvent(event, node, &registration));
  };
  enqueueAbout(event.fWvNode.get());
  if (!GoesToReplicas(event.fEventKind) || !event.fWvNode) return;
  for (const TRef<NodeRef>& replica : event.GetNode()->CopyReplicas()) enqueueAbout(replica.get());
}

// `reached` is called with each registration that was offered the event, and has to tickle it.
void DeliverTo(const TNodePtr& node, const TNodeEvent& event, const auto& reached) {
  const TNotifiers registrations = node ? NotifiersOf(*node) : nullptr;
  if (!registrations) return;
  for (const TRef<TVKNotifier*>& registration : *registrations) {
    Enqueue(event, *registration);
    reached(*registration);
  }
}

// A volume is a child of the folder that holds its mount point, and of the super root too.
bool IsRealVolume(const TNode& node) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  return record->IsVolumeRoot() && !record->IsVirtual();
}

void ForwardEventToParent(const TNodeEvent& event, const auto& reached) {
  const std::optional<NodeEventKind> kind = KindAtParent(event.fEventKind);
  const TNodePtr node = kind ? event.GetNode() : TNodePtr();
  if (!node) return;

  const TNodeEvent forwarded(*kind, node, event.fProperty, event.fPropertyValue);
  const TNodePtr parent = node->GetParent();
  DeliverTo(parent, forwarded, reached);
  if (event.fEventKind == kEventPropertyChanged && IsRealVolume(*node)) {
    const TNodePtr superRoot = TGlobalNodes::GetIfMade(GlobalNode::kRoot);
    if (superRoot != parent) DeliverTo(superRoot, forwarded, reached);
  }
}

void Deliver(const TNodeEvent& event, const TNodePtr& node, const auto& reached) {
  if (!TNode::IsContextOpen()) return;
  DeliverTo(node, event, reached);
  ForwardEventToParent(event, reached);
}

// A client shows a folder when its first listing has ended, so that event must not wait.
bool ForcesWakeUp(const TNodeEvent& event) {
  return event.fEventKind == kEventSyncCompleted;
}

}  // namespace

void TNodeEvent::NotifyNode(const TNodeEvent& event, const TNodePtr& node) {
  Deliver(event, node, [&](TVKNotifier& reached) { reached.Tickle(ForcesWakeUp(event)); });
}

void TNodeEvent::NotifyCommon(const TNodeEvent& event, TVKNotifier& registration) {
  if (!TNode::IsContextOpen()) return;
  Enqueue(event, registration);
  registration.Tickle(ForcesWakeUp(event));
}

void TNode::SendNotification(NodeEventKind kind, const TNodePtr& node, Property property,
                             int32_t status) const {
  TNodeEvent::NotifyNode({kind, node, property, TPropertyValue(status)}, this);
}

void TNodeEventPtrs::SendNotifications() {
  if (fEntries.empty()) return;
  const std::vector<Entry> entries = std::exchange(fEntries, {});
  std::unordered_map<TVKNotifier*, TRef<TVKNotifier*>> toTickle;
  for (const Entry& entry : entries) {
    Deliver({entry.kind, entry.node, entry.property}, entry.to,
            [&](TVKNotifier& reached) { toTickle.try_emplace(&reached, &reached); });
  }
  for (const auto& [registration, held] : toTickle) registration->Tickle(/*force=*/false);
}
