#include "events/NotifierList.h"

#include <algorithm>
#include <utility>

#include "events/NodeEvent.h"
#include "events/tasks/TaskKinds.h"
#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/children/ChildrenList.h"

namespace {

constexpr NodeNotificationOptions kWatchOptions =
    kNotifySelf | kNotifyChildren | kNotifyDeepChildren;

// Whether a new observer has the container listed, although its sources may run already.
bool IsListedForEachObserver(const TNode& container) {
  using enum FSInfoVirtualType;
  switch (container.VirtualType()) {
    case None:
      return container.IsPopulated();
    case Devices:
    case Places:
    case Tag:
    case AllTags:
    case AllCloudAccounts:
    case AllCloudLibraries:
    case AllDataSeparatedCloudLibraries:
    case CloudLibrariesInBackup:
    case CloudDrive:
      return true;
    default:
      return false;
  }
}

void UpdateWatchesOf(const TNodePtrs& folders) {
  for (const TNodePtr& folder : folders) folder->UpdateWatches();
}

}  // namespace

// -- Registering

void TNotifierList::Register(TClientChangeNotifier& client, const TNodePtr& registrationParent,
                             NodeNotificationOptions options) {
  const bool leadsToFolder = HasAny(options, kFolderOptions) && fNode.AliasIsContainer();
  if (!leadsToFolder && !fNode.IsContainer()) options &= ~kFolderOptions;

  // What may be a last reference is released after the lock.
  TRef<TVKNotifier*> registration;
  TNotifiers replaced;
  TNodePtrs parents;
  NodeNotificationOptions begunForNode{};
  bool isNewObserverOfChildren = false;
  {
    const StRegistrationLock lock;
    registration = FindRegistration(client, registrationParent.get());
    if (!registration) {
      registration = TVKNotifier::Make(&client, &fNode, registrationParent);
      replaced = AddNotifier(registration.get());
    }
    const NodeNotificationOptions begun = registration->fCounts.Add(options);
    begunForNode = fCounts.Add(options);
    if (HasAny(options, kNotifySelf)) parents = CountInParent();
    if (HasAny(options, kNotifyItemMetadata) && fItemObserverRegistrations++ == 0) {
      fNode.RequestInternalTask(kTaskRegisterForGlimmark);
    }
    isNewObserverOfChildren = HasAny(begun, kNotifyChildren) && !leadsToFolder;
    if (isNewObserverOfChildren) AnnounceRunningPopulation(*registration);
  }

  SwitchSources(begunForNode);
  // Watch first and list second, or a change between the two would never be seen.
  UpdateWatchesOf(parents);
  if (HasAny(options, kWatchOptions)) fNode.UpdateWatches();
  if (isNewObserverOfChildren) RequestChildren(options);
}

// Under the registration lock, so that the end of the listing cannot be announced before this.
void TNotifierList::AnnounceRunningPopulation(TVKNotifier& registration) {
  if (fNode.IsPopulated() || !fNode.IsInitialPopulating()) return;
  TNodeEvent::NotifyCommon({kEventSyncStarted, &fNode}, registration);
}

void TNotifierList::RequestChildren(NodeNotificationOptions options) {
  const bool lists = IsListedForEachObserver(fNode);
  const bool listsInAnotherWay =
      !fNode.IsVirtual() && HasAny(options, kNotifyPrefetch) && fNode.SetPrefetchPropertiesOnSync();
  fNode.RequestInternalTask(kTaskRegisterForNotification, {}, lists ? kFetchNow : kNoOptions);
  if (listsInAnotherWay && !lists) fNode.RequestSynchronize(kNoOptions);
}

// -- Unregistering

void TNotifierList::Unregister(const TClientChangeNotifier& client, const TNode* registrationParent,
                               NodeNotificationOptions options) {
  // What may be a last reference is released after the lock.
  TRef<TVKNotifier*> registration;
  TNotifiers replaced;
  TNodePtrs parents;
  NodeNotificationOptions held{}, ended{};
  {
    const StRegistrationLock lock;
    if (HasAny(options, kNotifyItemMetadata) && --fItemObserverRegistrations == 0) {
      fNode.RequestInternalTask(kTaskUnregisterForGlimmark);
    }
    registration = FindRegistration(client, registrationParent);
    if (!registration) return;

    held = registration->fCounts.Held(options);
    registration->fCounts.Subtract(held);
    ended = fCounts.Subtract(held);
    if (HasAny(ended, kNotifySelf)) parents = CountInParent();
    if (registration->RegistrationCount() == 0) replaced = RemoveNotifier(registration.get());
  }

  SwitchSources(ended);
  UpdateWatchesOf(parents);
  if (HasAny(held, kWatchOptions)) fNode.UpdateWatches();
  if (HasAny(ended, kNotifyChildren)) fNode.RequestInternalTask(kTaskExternalUnRegistration);
  if (HasAny(ended, kNotifyDeepChildren)) ForgetSizes();
}

// Nobody shows the sizes of the children any more, so a change no longer has them computed. The
// folder's own size is the business of those who observe its parent.
void TNotifierList::ForgetSizes() {
  const TNode::Volume volume = fNode.GetVolumeInfo();
  if (const auto thread = volume ? volume->GetVolumeSyncThread() : nullptr) {
    thread->GetSynchingRuvoQueue()->async([folder = TNodePtr(&fNode)] {
      const TChildrenList* const children = folder->GetChildrenList();
      if (!children || folder->DeepChildRegistrationCount() > 0) return;  // observed again
      ExceptionSafeBlock([&] { children->ClearSizesFetchedForUnobservedNodes(); });
    });
  }
  if (!fNode.GetParent()) fNode.GetFSInfo()->Set(RecordFlag::kSizesWanted, false);
}

// -- What both share

// Switches the sources of those options on or off, by their counts. The cloud's observers are
// called, so no lock keeps two threads in order: whoever has been overtaken switches again.
void TNotifierList::SwitchSources(NodeNotificationOptions options) {
  NodeNotificationOptions on{};
  do {
    on = fCounts.Held(options);
    if (HasAny(options, kNotifyChildMetadata))
      fNode.SetSyncGlimmarkAttributes(HasAny(on, kNotifyChildMetadata));
    if (HasAny(options, kNotifyCloudStatus))
      fNode.SetShouldSyncUbiquityAttributes(HasAny(on, kNotifyCloudStatus));
  } while (on != fCounts.Held(options));
}

void TNotifierList::FollowToNewParent() {
  TNodePtrs parents;
  {
    const StRegistrationLock lock;
    parents = CountInParent();
  }
  UpdateWatchesOf(parents);
}

// A folder is watched and listed while it counts a child that is observed by itself. This has the
// node counted by its present parent, or by none. Gives the folders whose watches may have to
// change, the present parent first.
TNodePtrs TNotifierList::CountInParent() {
  TNodePtr parent = Count(kNotifySelf) > 0 ? fNode.GetParent() : TNodePtr();
  TNodePtr former = std::exchange(fCountingParent, TWeakNodePtr(parent)).Lock();

  TNodePtrs folders;
  if (parent) {
    if (TChildrenList* list = parent->GetChildrenList()) list->IncrementRegisteredChildrenCount();
    folders.push_back(std::move(parent));
  }
  if (former) {
    if (TChildrenList* list = former->GetChildrenList()) list->DecrementRegisteredChildrenCount();
    folders.push_back(std::move(former));
  }
  return folders;
}

// -- The list

TNotifiers NotifiersOf(const TNode& node) {
  const TNotifierList* const list = node.FindNotifierList();
  return list ? list->Notifiers() : nullptr;
}

TNotifiers TNotifierList::Notifiers() const {
  const std::lock_guard guard(fLock);
  return fNotifiers;
}

TRef<TVKNotifier*> TNotifierList::FindRegistration(const TClientChangeNotifier& client,
                                                   const TNode* registrationParent) const {
  const TNotifiers registrations = Notifiers();
  if (!registrations) return nullptr;
  for (const TRef<TVKNotifier*>& registration : *registrations) {
    const TClientChangeNotifier& other = *registration->ClientNotifier();
    if (!client.IsSameClient(other)) continue;
    if (!client.EventQueueID()) return registration;
    if (client.EventQueueID() == other.EventQueueID() &&
        registration->HasRegistrationParent(registrationParent)) {
      return registration;
    }
  }
  return nullptr;
}

TNotifiers TNotifierList::AddNotifier(TVKNotifier* registration) {
  std::vector<TRef<TVKNotifier*>> registrations;
  if (const TNotifiers present = Notifiers()) registrations = *present;
  registrations.emplace_back(registration);
  return Exchange(std::move(registrations));
}

TNotifiers TNotifierList::RemoveNotifier(TVKNotifier* registration) {
  std::vector<TRef<TVKNotifier*>> registrations = *Notifiers();
  std::erase(registrations, registration);
  return Exchange(std::move(registrations));
}

TNotifiers TNotifierList::Exchange(std::vector<TRef<TVKNotifier*>> registrations) {
  TNotifiers notifiers;
  if (!registrations.empty()) {
    notifiers = std::make_shared<TNotifiers::element_type>(std::move(registrations));
  }
  const std::lock_guard guard(fLock);
  return std::exchange(fNotifiers, std::move(notifiers));
}
