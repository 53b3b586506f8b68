#include "events/watching/Watching.h"

#include <algorithm>

#include "events/EventBatch.h"
#include "events/ExternalProgress.h"
#include "events/NotifierList.h"
#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/Files.h"
#include "platform/volumes/Mounts.h"

namespace {

// A client of the folder itself hears of its date, which changes with its items. An alias that
// follows the folder needs no more than the watch on its parent.
bool HasClientOfItsOwn(const TNode& node) {
  const TNotifiers registrations = NotifiersOf(node);
  return registrations && std::ranges::any_of(*registrations, [&](const auto& registration) {
           return registration->Holds(kNotifySelf) && registration->HasRegistrationParent(&node);
         });
}

bool WantsFolderWatch(const TNode& node) {
  const TChildrenList* const children = node.GetChildrenList();
  return node.ChildRegistrationCount() > 0 ||
         (children && children->RegisteredChildrenCount() > 0) || HasClientOfItsOwn(node);
}

bool IsObserved(const TNode& node) {
  return WantsFolderWatch(node) || node.DeepChildRegistrationCount() > 0;
}

TNodeWatches::Paths WantedWatches(const TNode& node) {
  if (!IsObserved(node) || node.IsVirtual() || node.IsRemoved()) return {};
  const TString path = node.Path();
  return {.folder = WantsFolderWatch(node) ? path : TString(),
          .tree = node.DeepChildRegistrationCount() > 0 ? path : TString()};
}

// A symlink names a path, and the children of a folder that has moved have left theirs.
void ForgetAsTargetsOfSymlinks(const TNodePtrs& children) {
  for (const TNodePtr& child : children) {
    const TNotifiers registrations = NotifiersOf(*child);
    if (!registrations) continue;
    for (const TRef<TVKNotifier*>& registration : *registrations) {
      const TNodePtr link = registration->RegistrationParent();
      if (link && link->IsSymlink() && link->GetAliasTarget() == child)
        link->ClearAliasTarget(/*notify=*/true);
    }
  }
}

void UpdateWatchesNow(const TNodePtr& folder) {
  TNodeWatches& watches = folder->GetExternalRegistration().fWatches;
  const TNodeWatches::Paths old = watches.Update([&] { return WantedWatches(*folder); });
  const TNodeWatches::Paths now = watches.Held();
  if (!now.tree.IsEmpty() && now.tree != old.tree) RenewSizesOfTree(folder);
  if (old.folder.IsEmpty() || now.folder.IsEmpty() || now.folder == old.folder) return;
  ForgetAsTargetsOfSymlinks(folder->CopyChildren());
  const std::atomic<bool>& sourcesRun = folder->GetExternalRegistration().fSourcesRun;
  if (!sourcesRun) return;
  SubscribeToPublishedProgress(*folder);  // which goes by path, too
  if (!sourcesRun) UnsubscribeFromPublishedProgress(*folder);
}

// Whether the folder's path leads nowhere now, or to a file or a symlink.
bool HasLeftItsPath(const TNode& folder) {
  const TString path = folder.Path();
  if (path.IsEmpty() || !folder.IsContainer()) return false;
  FileStatus status;
  const ErrorNumber error = Files::Status(path.Str(), status);
  return error ? error == kENOENT || error == kENOTDIR : status.kind != ItemKind::Folder;
}

// The outermost folder that has left its path, at or above this one. Each on its volume is asked,
// since a symlink in the place of one may lead on to folders with the same names.
TNodePtr FindDeparted(const TNodePtr& folder) {
  TNodePtr departed;
  for (TNodePtr node = folder; node; node = node->GetParent()) {
    if (HasLeftItsPath(*node)) departed = node;
    if (!node->IsVolume()) continue;
    if (departed != node) break;
    MountTable::readAgain();  // the mount point may have moved with a folder above it
  }
  return departed;
}

// When a watched folder, or one above it, is renamed or deleted, the only news is that it has left
// its path. What became of it shows in a listing of its parent, which nobody may be observing.
void FindOutWhereItWent(const TNodePtr& departed) {
  const TNodePtr parent = departed->GetParent();
  if (!parent || departed->IsVolume()) return;  // the volume observer tells of those
  parent->HandleSync(kSyncPopulate);
  if (!parent->Has(NodeFlag::kListingFailed) || FindDeparted(departed) != departed) return;

  // In a folder that may be searched but not read, it cannot be followed.
  TNodeEventPtrs events;
  departed->Remove(/*removeStoreProperties=*/false, &events);
  events.SendNotifications();
}

}  // namespace

void WatchBeforeListing(const TNodePtr& node) {
  if (node->IsVirtual() || !IsObserved(*node)) return;
  // In this order: a watch on a path that the folder has just left reports nothing.
  UpdateWatchesNow(node);
  const TNodePtr departed = FindDeparted(node);
  if (!departed) return;
  FindOutWhereItWent(departed);
  UpdateWatchesNow(node);
}

void RenewSizesOfTree(const TNodePtr& top) {
  if (!top->IsVolume() && IsInWatchedTree(top->GetParent())) return;
  for (const TNodePtr& folder : top->RecursiveChildrenAndSelf(/*observedOnly=*/false))
    folder->HandleRecursiveListeners();
}

bool IsInWatchedTree(const TNodePtr& folder) {
  for (TNodePtr node = folder; node; node = node->GetParent()) {
    TNotifierList* const registrations = node->FindNotifierList();
    if (registrations && !registrations->External().fWatches.Held().tree.IsEmpty()) return true;
    if (node->IsVolume()) break;  // a watch ends at a mount point
  }
  return false;
}

void TNode::UpdateWatches() {
  if (IsVirtual() || !GetChildrenList()) return;
  const auto update = [folder = TNodePtr(this)] {
    UpdateWatchesNow(folder);
    // What changed before, nobody has reported. Observers of the children have the folder listed
    // anyway.
    if (folder->ChildRegistrationCount() == 0 &&
        folder->GetExternalRegistration().fWatches.TakeIsNew())
      folder->RequestSynchronize(kNoOptions);
  };
  if (IsLocalVolume()) return update();
  // A server that does not answer holds up only its own queue.
  GetVolumeInfo()->GetSynchingRuvoQueue()->async([update] { ExceptionSafeBlock(update); });
}

// Each of the tasks moves its folder's watches before it lists.
void TNode::RecursiveSyncOfObserveNodes() {
  for (const TNodePtr& folder : RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    if (folder->IsVolume() && folder != this) MountTable::readAgain();  // it has moved along
    if (IsObserved(*folder))
      folder->RequestSynchronize(folder->ChildRegistrationCount() > 0 ? kSyncPopulate : kNoOptions);
  }
}
