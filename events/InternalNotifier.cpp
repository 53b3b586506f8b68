// The library as its own client: an alias, a symlink or a sidebar entry registers on its target,
// and follows what happens there.

#include "events/EventQueue.h"
#include "events/NotifierList.h"
#include "events/tasks/TaskKinds.h"
#include "events/watching/SystemNotifications.h"
#include "nodes/Node.h"
#include "nodes/volumes/VolumeFavorites.h"

namespace {

// No node counts as no, so an event's node can be passed as it is.
bool IsOfMediaDevice(const TNodePtr& node) {
  return node && node->NodeIs(kNodeIsOfMediaDevice);
}

// The watcher loses its target in each case. Only the notice depends on the kinds of watcher and
// deleted node.
void HandleTargetDeleted(TNode& watcher, const TNodePtr& deleted) {
  const FSInfoVirtualType kind = watcher.VirtualType();
  const bool notify = kind == FSInfoVirtualType::Places || kind == FSInfoVirtualType::CloudDrive ||
                      IsOfMediaDevice(deleted);
  if (kind == FSInfoVirtualType::Places) HideSidebarFavoriteIfVolumeIsGone(watcher);
  watcher.ClearAliasTarget(notify);
}

// A symlink names a path, which the target has left. An alias follows it, but not into the trash.
void HandleTargetMoved(TNode& watcher, const TNode& target) {
  if (watcher.IsSymlink() || (watcher.IsAlias() && target.IsInTrash())) {
    watcher.ClearAliasTarget(/*notify=*/true);
  }
}

// The first case that fits decides. A new name makes a symlink let go, while an alias file whose
// target is renamed goes on to the later cases.
void HandleTargetChanged(const TNodePtr& watcher, Property property) {
  if (property == prName && watcher->IsSymlink()) {
    watcher->ClearAliasTarget(/*notify=*/true);  // as after a move
  } else if (property == prIsTopLevelSharedItem) {
    watcher->SendNotification(kEventPropertyChanged, watcher, prIconRef);
  } else if (IsOfMediaDevice(watcher)) {
    watcher->ResolveSharedFileListAliasIfNeeded();
    watcher->SendNotification(kEventPropertyChanged, watcher, property);
  } else {
    // Left to a task of the watcher, not done while the events are being handled.
    watcher->RequestInternalTask(kTaskTargetPropertyChanged, TPropertyValue(property));
  }
}

void Handle(const TNodeEvent& event) {
  // The registration parent is the node that follows the target. It may be gone by now, and the
  // event is then ignored.
  const TNodePtr watcher = event.fNotifier->RegistrationParent();
  if (!watcher || (!watcher->IsVirtual() && !watcher->IsAlias())) return;
  const TNodePtr target = watcher->GetAliasTarget();
  // An earlier event may have cleared the target: if a symlink's target is moved and then deleted,
  // the second event ends here.
  if (!target) return;

  if (event.fEventKind == kEventDeleted || event.fEventKind == kEventChildDeleted) {
    HandleTargetDeleted(*watcher, event.GetNode());
  } else if (event.fEventKind == kEventMoved) {
    HandleTargetMoved(*watcher, *target);
  } else if (event.fProperty != prNullProperty) {
    HandleTargetChanged(watcher, event.fProperty);
  }
}

// Takes events until none is left, so one call may handle several and a later one may find
// nothing. The queue must still be registered, as the pointer is not checked.
void HandleInternalEvent(OpaqueEventQueue handle) {
  const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(handle);
  while (const TNodeEventPtr event = queue->TakeNextEvent()) Handle(*event);
}

}  // namespace

TClientChangeNotifier* TNodeEvent::GetInternalClientNotifier() {
  // Made once, by whichever thread comes first, and detached from its owner, so it stays for the
  // life of the process.
  static TClientChangeNotifier* const notifier =
      TClientChangeNotifier::Make({}, TBlockingEventQueue::CreateEventQueue(), HandleInternalEvent,
                                  TSystemNotificationTask::SystemNotificationQueue())
          .detach();
  return notifier;
}

void TNode::RegisterForInternalNotifications(const TNodePtr& watcher,
                                             NodeNotificationOptions options) {
  // Registers on this node, the target, with the watcher as registration parent. That is how
  // Handle gets from an event back to the watcher.
  GetNotifierList().Register(*TNodeEvent::GetInternalClientNotifier(), watcher, options);
}

void TNode::UnRegisterForInternalNotifications(const TNodePtr& watcher,
                                               NodeNotificationOptions options) {
  UnregisterChangeNotification(TNodeEvent::GetInternalClientNotifier(), watcher, options);
}
