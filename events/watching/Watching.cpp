#include "events/watching/Watching.h"

#include "events/NotifierList.h"
#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/Files.h"

namespace {

bool WantsFolderWatch(const TNode& node) {
  const TChildrenList* const children = node.GetChildrenList();
  return node.ChildRegistrationCount() > 0 || (children && children->RegisteredChildrenCount() > 0);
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

void UpdateWatchesNow(const TNodePtr& folder) {
  TNodeWatches& watches = folder->GetExternalRegistration().fWatches;
  const TString oldTree = watches.Update([&] { return WantedWatches(*folder); }).tree;
  const TString tree = watches.Held().tree;
  if (!tree.IsEmpty() && tree != oldTree) RenewSizesOfTree(folder);
}

bool IsMissingOnDisk(const TNode& node) {
  const TString path = node.Path();
  if (path.IsEmpty() || node.IsVolume()) return false;  // the volume observer tells of those
  FileStatus status;
  const ErrorNumber error = Files::Status(path.Str(), status);
  return error == kENOENT || error == kENOTDIR;
}

// When a watched folder, or one above it, is renamed or deleted, the only news is that its path
// leads nowhere. What became of it shows in a listing of the nearest folder that is still there,
// which nobody may be observing.
void FindOutWhereItWent(const TNodePtr& folder) {
  TNodePtr nearest = folder->GetParent();
  while (nearest && IsMissingOnDisk(*nearest)) nearest = nearest->GetParent();
  if (nearest) nearest->HandleSync(kSyncPopulate);
}

}  // namespace

void WatchBeforeListing(const TNodePtr& node) {
  if (node->IsVirtual() || !IsObserved(*node)) return;
  // In this order: a watch on a path that the folder has just left reports nothing.
  UpdateWatchesNow(node);
  if (!IsMissingOnDisk(*node)) return;
  FindOutWhereItWent(node);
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
  if (IsLocalVolume()) return UpdateWatchesNow(this);
  // A server that does not answer holds up only its own queue.
  GetVolumeInfo()->GetSynchingRuvoQueue()->async(
      [folder = TNodePtr(this)] { ExceptionSafeBlock([&] { UpdateWatchesNow(folder); }); });
}

// Each of the tasks moves its folder's watches before it lists.
void TNode::RecursiveSyncOfObserveNodes() {
  for (const TNodePtr& folder : RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    if (IsObserved(*folder))
      folder->RequestSynchronize(folder->ChildRegistrationCount() > 0 ? kSyncPopulate : kNoOptions);
  }
}
