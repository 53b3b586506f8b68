// Adding, finding and removing the nodes of volumes. Such a node is in two lists: that of the
// folder that holds its mount point, which is its parent, and the super root's.
#include <chrono>
#include <thread>

#include "events/EventBatch.h"
#include "events/tasks/NodeTask.h"
#include "foundation/Log.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/NodeIterator.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/volumes/LastVolumeNodes.h"
#include "nodes/volumes/VolumeFavorites.h"
#include "platform/system/MissingServices.h"

namespace {

constexpr int kMountAttempts = 10;
constexpr std::chrono::milliseconds kMountPause(100);

// A look-up that checks would turn the node of the folder beneath into that of the volume.
TNodePtr NodeAt(QkURLRef url) {
  TNodePtr node;
  return TNode::GetNodeFromURL(url, node, kLookupWithoutChecking) == kStatusOK ? node : TNodePtr();
}

// The graph may still have what was at the mount point before: the folder beneath, or the root of
// another volume. Listing the parent replaces that.
TNodePtr FindRootOf(const TFSVolumeInfo& volume) {
  for (int attempt = 0;; ++attempt) {
    const TRef<QkURLRef> mountPoint = TFSVolumeInfo::CopyVolumeURLForVRefnum(volume.VRefNum());
    const TNodePtr node = mountPoint ? NodeAt(mountPoint.get()) : TNodePtr();
    if (!node) return {};
    const TNodePtr parent = node->GetParent();
    if (parent) parent->SetPrefetchPropertiesOnSync();
    if (node->IsVolume() && node->GetVRefNum() == volume.VRefNum()) return node;

    if (attempt == kMountAttempts) return {};
    if (attempt > 0) std::this_thread::sleep_for(kMountPause);
    if (parent) parent->HandleSync(kSyncByClient | kSyncPopulate);
  }
}

int32_t AddMountedVolume(QkURLRef root, TNodePtr& node) {
  if (const int32_t status = TNode::AddVolume(root, FSInfoVirtualType::None, node)) return status;
  const TNode::Volume volume = node->GetVolumeInfo();
  const bool devicesChange = volume->SetIsNetworkRemoteDisk(RzIsOpticalDisk(volume->VRefNum()));
  TNode::AddVolumeToSuperRoot(node, devicesChange);
  return node ? kStatusOK : kStatusNotFound;
}

int32_t RemoveVolumeNumbered(int16_t vRefNum) {
  const TNodePtr node = TNode::GetVolumeNode(vRefNum, /*add=*/false);
  const TNodePtr parent = node ? node->GetParent() : TNodePtr();
  if (!parent) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::General, QkLogLevel::Error,
                 "TNode::RemoveVolume: Couldn't find volume %d", vRefNum);
    }
    return kStatusNoSuchThing;
  }
  parent->HandleSync(kSyncPopulate);

  // A parent that cannot be listed, or is gone itself, has not noticed.
  if (!node->IsRemoved() && !TFSVolumeInfo::CopyVolumeURLForVRefnum(vRefNum)) {
    TNodeEventPtrs events;
    node->Remove(/*removeStoreProperties=*/false, &events);
    events.SendNotifications();
  }
  return kStatusOK;
}

}  // namespace

// -- Adding and removing

int32_t TNode::AddVolume(QkURLRef root, FSInfoVirtualType type, TNodePtr& node) {
  node = {};
  Volume volume;
  const int32_t status = TFSVolumeInfo::AddVolume(root, type, volume);
  if (status != kStatusOK && status != kStatusNothingChanged) return status;
  if (volume->RootInfo()) node = FindRootOf(*volume);
  if (!node) return kStatusNotFound;
  node->SetVolumeInfo(std::move(volume));
  return kStatusOK;
}

void TNode::AddVolumeToSuperRoot(TNodePtr& node, bool synchronizeDevices) {
  const TNodePtr root = TGlobalNodes::RootNode();
  bool isNew = false;
  node =
      root->AddNewChild(node, isNew, /*syncMetadataAttributes=*/true, /*createProviderItem=*/true);
  if (node) NoteLastNodeOfVolume(node);
  if (!isNew) return;
  node->OpenVKStoreIfPossible();
  root->SendNotification(kEventChildAdded, node);
  if (const TNodePtr devices = synchronizeDevices ? TGlobalNodes::DevicesNode() : TNodePtr())
    devices->RequestInternalTask(kTaskSynchronize);
}

int32_t TNode::RemoveVolume(ROSPVolumeID volume) {
  return RemoveVolumeNumbered(volume.VRefNum());
}

int32_t TNode::HandleVolumeAdded(const std::shared_ptr<TNodeTask>& task, bool announce) {
  const TRef<QkURLRef> url = task->Value().As<QkURLRef>().value;
  if (!url) return kStatusNotFound;
  TNodePtr node;
  if (const int32_t status = AddMountedVolume(url.get(), node)) return status;
  if (announce) TGlobalNodes::RootNode()->SendNotification(kEventVolumeAdded, node);
  ResolveHiddenSidebarFavorites();
  return kStatusOK;
}

// The node's URL is of no use here: it now leads to the volume that held the mount point.
int32_t TNode::HandleVolumeDeleted(const std::shared_ptr<TNodeTask>& task, const TNodePtr& node) {
  return RemoveVolumeNumbered(task->Value().As<int16_t>(node->GetVRefNum()).value);
}

// -- Finding

TNodePtr TNode::GetVolumeNode(int16_t vRefNum, bool add) {
  for (TNodePtr& node : TGlobalNodes::RootNode()->CopyChildren()) {
    if (node->GetVRefNum() == vRefNum && !node->IsVirtual() && !node->IsRemoved())
      return std::move(node);
  }
  TNodePtr node;
  if (const TRef<QkURLRef> root = add ? TFSVolumeInfo::CopyVolumeURLForVRefnum(vRefNum) : nullptr)
    AddMountedVolume(root.get(), node);
  return node;
}

TNodePtr TNode::GetVolumeNode(ROSPVolumeID volume, bool add) {
  return GetVolumeNode(volume.VRefNum(), add);
}

TNodePtr TNode::GetVolume(const TString& displayName) {
  return TGlobalNodes::RootNode()->GetChildrenList()->FindDisplayName(displayName);
}

TNodePtr TNode::GetVolume(bool byNumber) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVolumeRoot()) return this;
  if (byNumber || record->IsQueryHit()) return GetVolumeNode(record->GetVRefNum(), /*add=*/false);

  TNodePtr ancestor = GetParent();
  while (ancestor && !ancestor->IsVolume()) ancestor = ancestor->GetParent();
  return ancestor;
}

std::unique_ptr<TNodeIterator> TNode::NewVolumeIterator() {
  return std::make_unique<TNodeIterator>(TGlobalNodes::RootNode(),
                                         TNodeIterator::Options{.opensStores = true});
}
