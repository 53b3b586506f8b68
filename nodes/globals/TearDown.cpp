// What the last close takes out of the graph. It is complete on return, so that it cannot meet the
// next open, and it sends no events and leaves the folders' stores as they are.
#include <ranges>

#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/globals/ThrottledApplications.h"
#include "nodes/sidebar/SidebarLists.h"

namespace {

bool IsWellKnown(const TNodePtr& node) {
  for (size_t i = 0; i < kGlobalNodeCount; ++i) {
    if (TGlobalNodes::Is(static_cast<GlobalNode>(i), node)) return true;
  }
  return false;
}

void MarkUnpopulated(TNode& folder) {
  folder.Set(NodeFlag::kPopulated, false);
  folder.Set(NodeFlag::kInitialPopulating, false);
}

// Removes all below the node but observed folders with their children, the well-known folders,
// which are not looked up a second time, and the folders above those. Whether the node itself may
// go.
bool Prune(const TNodePtr& node) {
  TChildrenList* const list = node->GetChildrenList();
  if (!list) return true;

  const uint32_t generation = list->GenerationCount();
  TNodePtrs unused = list->CopyChildren();
  std::erase_if(unused, [](const TNodePtr& child) { return !Prune(child) || IsWellKnown(child); });
  if (node->ChildRegistrationCount() > 0) return false;
  const TNodePtrs removed = list->Apply(unused, {}, generation).removed;
  for (const TNodePtr& child : removed | std::views::reverse) child->FinishRemoval(node, nullptr);
  MarkUnpopulated(*node);
  return list->ChildrenCount() == 0;
}

void ForgetRemoteDiskTargets(const TNodePtr& devices) {
  for (const TNodePtr& device : devices->CopyChildren()) {
    if (device->VirtualType() == FSInfoVirtualType::NetworkRemoteDisk)
      device->ClearAliasTarget(/*notify=*/true);
  }
}

void StopObservingLibraries(const TNodePtr& libraries) {
  using enum NodeFlag;
  libraries->UnRegisterForUbiquityAttributes();
  for (const NodeFlag flag : {kTransferring, kListingFailed, kInitialPopulating, kPopulated,
                              kInitialPopulationDeferred, kSizingRequested, kPackageSizesWanted})
    libraries->Set(flag, false);
}

}  // namespace

void TGlobalNodes::FinalizeGlobalNode(const TNodePtr& node) {
  if (!node) return;
  const Block end = [node] {
    node->UnRegisterForInternalNotifications(node, kNotifySelf | kNotifyChildren);
    node->RemoveAllChildren({}, nullptr);
    node->RemoveSelf(nullptr);
  };
  end();
  // Tasks that still wait would register it and fill it again, and it would then never be freed.
  node->GetVolumeInfo()->GetSynchingRuvoQueue()->async([end] { ExceptionSafeBlock(end); });
}

void TGlobalNodes::FinalizeNodes() {
  for (const GlobalNode which : {kNetworkNearby, kSkimlet, kNetworkSidebar})
    FinalizeGlobalNode(Take(which));
  for (const GlobalNode which : {kDataSeparatedCloudLibraries, kCloudLibraries}) {
    if (const TNodePtr libraries = GetIfMade(which)) StopObservingLibraries(libraries);
  }

  if (const TNodePtr devices = GetIfMade(kDevices)) ForgetRemoteDiskTargets(devices);
  // LATER(network browsers): unregister this container's browser, on its volume's sync queue.
  FinalizeGlobalNode(Take(kNetworkRemoteDisk));

  ReleaseSidebarLists();
  for (const GlobalNode which :
       {kPublishedFolders, kDevices, kPlaces, kProjects, kRecentDocuments, kCloudDrive})
    FinalizeGlobalNode(Take(which));
  TFSVolumeInfo::GarbageCollect();
}

void TNode::Finalize() {
  ForgetThrottledApplications();
  // The sidebar goes first: its entries observe their targets, which would then be spared.
  TGlobalNodes::FinalizeNodes();
  // The next open's observer reports the volumes again. All of them lie below the boot volume.
  TGlobalNodes::RootNode()->GetChildrenList()->Clear();
  if (const TNodePtr boot = TGlobalNodes::BootNode()) Prune(boot);
  // LATER(network browsers): FinalizeNWMaps.
  TFSInfo::Finalize();
}
