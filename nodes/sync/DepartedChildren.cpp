#include "nodes/sync/DepartedChildren.h"

#include <ranges>

#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/volumes/VolumeFavorites.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

// The folder stays on the disk, as an ordinary one.
void DetachStorage(QkURLRef root) {
  TNodePtr folder;
  if (TNode::GetNodeFromURL(root, folder, kLookupWithoutChecking) != kStatusOK || !folder) return;
  folder->DetachYBItemsMetadata();
  folder->HandleSync(kSyncPopulate | kFetchNow);
  if (folder->GetYBItem()) folder->GetFSInfo()->SetYBItem(nullptr);
}

void ForgetLibraries(const YBProviderDomain& cloudDrive) {
  const TNodePtr libraries = cloudDrive.isDataSeparatedDomain()
                                 ? TGlobalNodes::DataSeparatedOstrelLibrariesContainerNode()
                                 : TGlobalNodes::OstrelLibrariesContainerNode();
  if (!libraries) return;
  libraries->RemoveAllChildren({}, /*events=*/nullptr);
  libraries->Set(NodeFlag::kInitialPopulating, false);
  libraries->Set(NodeFlag::kPopulated, false);
}

void ForgetDomain(const YBProviderDomain* domain) {
  const TRef<ZvURL*> root = domain ? domain->rootURL() : nullptr;
  if (!root) return;
  DetachStorage(root.get());
  if (domain->isOstrelDriveProvider()) ForgetLibraries(*domain);
}

}  // namespace

void FinishRemovalOf(const TNodePtrs& departed, const TNodePtr& container, TNodeEventPtrs& events) {
  for (const TNodePtr& child : departed | std::views::reverse) {
    const TFSInfo::Ptr record = child->GetFSInfo();
    if (record->IsVolumeRoot() && child->IsLocalVolume())
      HideSidebarFavoritesForVolumeGoingAway(child->GetVRefNum());
    if (record->VirtualType() == FSInfoVirtualType::ProviderDomain)
      ForgetDomain(record->GetYBProvider().get());
    // LATER(network browsers): close the child's browser, if it has one.
    child->FinishRemoval(container, &events);
  }
}
