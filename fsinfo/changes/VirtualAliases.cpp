#include "fsinfo/changes/VirtualAliases.h"

#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/VirtualKinds.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/icons/ItemIcons.h"

namespace {

TFSInfo::Ptr RootOfVirtualVolume(FSInfoVirtualType kind) {
  return RootRecordOf(TFSVolumeInfo::GetVolumeInfoFor(kind));
}

TFSInfo::Ptr TargetOfNetworkRecord(const TFSInfo& record) {
  const std::shared_ptr<TNWNode> node = record.GetNWNode();
  if (!node) return nullptr;
  if (!node->GetHqNode() && !(TFSVolumeInfo::UseNWBrowserForSkimlet() && node->GetEndpoint()))
    return nullptr;
  if (!record.IsServer() && !record.IsSharePoint() && !record.IsNetworkNeighborhood())
    return nullptr;
  if (node->Has(TNWNode::kAll)) return RootOfVirtualVolume(FSInfoVirtualType::NetworkNearby);
  if (node->Has(TNWNode::kSkimlet)) return RootOfVirtualVolume(FSInfoVirtualType::PeerSharing);
  // LATER(network browsers): the record of the URL that the node's NetworkResolveContext finds.
  return nullptr;
}

TFSInfo::Ptr TargetOfHit(const TFSInfo& hit) {
  const TRef<PwItemRef> item = hit.CachedPwItem();
  return item ? std::make_shared<TFSInfo>(TPwItemRecord::Make(item.get())) : nullptr;
}

TFSInfo::Ptr TargetOfQueryAlias(const TFSInfo& alias) {
  std::shared_ptr<INodeQuery> query = alias.GetNodeQuery();
  if (!query) return nullptr;
  return std::make_shared<TFSInfo>(FSInfoVirtualType::QueryHits, alias.Name(),
                                   SystemIcon(kGenericFolderIcon), std::move(query));
}

}  // namespace

int32_t FollowVirtualAlias(const TFSInfo& alias, NodeRequestOptions options, TFSInfo::Ptr& target) {
  TFSInfo::Ptr found;
  switch (alias.VirtualType()) {
    using enum FSInfoVirtualType;
    case Devices:
    case Places:
    case SavedSearches:
    case PublishedFolders:
    case RecentDocuments:
    case CloudDrive:
      return alias.ResolveSharedFileListItem(options, target);
    case NetworkNearby:
    case NetworkSidebar:
    case NetworkRemoteDisk:
    case PeerSharing:
      found = TargetOfNetworkRecord(alias);
      break;
    case QueryHit:
      found = TargetOfHit(alias);
      break;
    case QueryAlias:
      found = TargetOfQueryAlias(alias);
      break;
    default:
      break;
  }
  if (!found) return kStatusNoTarget;
  target = std::move(found);
  return kStatusOK;
}

int32_t TFSInfo::ResolveSharedFileListItem(NodeRequestOptions options, Ptr& target) const {
  const std::shared_ptr<TFileListItem> item = GetFileListItem();
  if (!item) return kStatusNoItem;
  const auto [url, failure] = item->ResolvedURLFromSharedFileListItem(
      fVirtualType == FSInfoVirtualType::PublishedFolders ? kNoOptions : options);
  if (failure != kStatusOK) return failure;
  if (!url) return kStatusNoTarget;

  if (QkEqual(url.get(), GetOstrelContainerURL(TString()).get())) {
    target = std::make_shared<TFSInfo>(FSInfoVirtualType::AllCloudLibraries);
    return kStatusOK;
  }
  const auto found = std::make_shared<TFSInfo>();
  const int32_t status =
      found->initialize(url.get(), IsTag() ? XjProperties::Skip : XjProperties::Fetch);
  if (status == kStatusOK) target = found;
  return status;
}
