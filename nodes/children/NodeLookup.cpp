// From a path, a URL or a record to its node.
#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/FileStatus.h"
#include "platform/volumes/Mounts.h"
#include "tamsket/SpecialNodes.h"

namespace {

using Kind = FSInfoVirtualType;

// Whether the path still names what the node says: a folder, a symlink or neither. Nobody may have
// been watching when another item took the name, and the walk would go on in the wrong place.
bool IsOfKindOnDisk(const TNode& node) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  FileStatus item;
  if (record->IsVirtual() || Files::Status(record->Path().Str(), item) != kNoError)
    return node.ValidateURL();
  if (record->IsSymlink()) return item.kind == ItemKind::Link;
  return item.kind != ItemKind::Link && record->IsContainer() == (item.kind == ItemKind::Folder);
}

// A listing may just have removed the node, because another item has its name by now.
int32_t StatusOfMissing(const TNode& node) {
  return node.IsRemoved() ? kStatusNoItem : kStatusNoPath;
}

// Moves `node` from a folder to its child. kStatusNoItem asks for another walk from the top.
int32_t StepDown(TNodePtr& node, const TString& name, bool isLast, NodeRequestOptions options) {
  if (HasAny(options, kLookupSyncsMountFolders) &&
      MountTable::current()->holdsMountPoints(node->Path().Utf8()))
    node->HandleSync(kSyncPopulate);
  const bool checks = !HasAny(options, kLookupWithoutChecking);
  if (node->GetFSInfo()->Flags().HasAny(RecordFlag::kAlias | RecordFlag::kSymlink)) {
    // This symlink, or one that it leads through, may have been pointed elsewhere.
    const NodeRequestOptions again = checks && node->IsSymlink() ? kResolveAgain : kNoOptions;
    TNodePtr target;
    if (const int32_t status = node->FollowAlias(target, nullptr, kFollowDeeply | again))
      return status;
    node = std::move(target);
    if (!node) return kStatusNoPath;
  }
  if (HasAny(options, kLookupSyncsEveryFolder)) node->HandleSync(kSyncByClient | kSyncPopulate);

  const bool resync = isLast && HasAny(options, kLookupSyncsResult);
  const TNodePtr folder = node;
  node = folder->FindChild(name, resync, /*doNotProbe=*/false);
  if (!node) return StatusOfMissing(*folder);

  if (const TFSInfo::Ptr record = node->GetFSInfo(); record->Has(RecordFlag::kMountTrigger)) {
    if (const int32_t status = record->TriggerMount()) return status;
    node->HandleSync(kSyncRecordOnly);
  } else if (checks && !(isLast ? node->ValidateURL() : IsOfKindOnDisk(*node))) {
    node->HandleSync(kSyncRecordOnly);
    if (!node->ValidateURL()) return StatusOfMissing(*node);
  }
  return kStatusOK;
}

int32_t WalkDown(TNodePtr& node, const TPathName& names, NodeRequestOptions options) {
  for (const TString& name : names) {
    if (const int32_t status = StepDown(node, name, &name == &names.back(), options)) return status;
  }
  return kStatusOK;
}

int32_t RefreshIfReplaced(TNode& node, QkURLRef url) {
  TFSInfo fresh;
  if (const int32_t status = fresh.initialize(url, XjProperties::Fetch)) return status;
  return fresh.Equal(*node.GetFSInfo()) ? kStatusOK : node.HandleSync(kSyncRecordOnly);
}

int32_t FindFileURL(QkURLRef url, TNodePtr& node, NodeRequestOptions options) {
  const TString path = TQkURLInfo::FileSystemRepresentation(url, /*resolveAgainstBase=*/true);
  if (const int32_t status = TNode::GetNodeFromPath(path, node, options)) return status;
  if (!HasAny(options, kLookupWithoutChecking)) {
    if (const int32_t status = RefreshIfReplaced(*node, url)) return status;
  }
  if (const TFSInfo::Ptr record = node->GetFSInfo(); record->Has(RecordFlag::kMountTrigger)) {
    if (const int32_t status = record->TriggerMount()) return status;
    if (const int32_t status = TNode::GetNodeFromPath(path, node, options)) return status;
  }
  if (HasAny(options, kLookupOpensStore))
    node->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  return kStatusOK;
}

// The folder above a node that lies on another volume, though no volume root stands between them.
// Its record is from before the node's volume was mounted there.
TNodePtr OutdatedMountPointAbove(const TNode& node) {
  const TNode::Volume volume = node.GetVolumeInfo();
  TNodePtr folder = node.GetParent();
  while (folder && !folder->IsVolume() && folder->GetVolumeInfo() == volume)
    folder = folder->GetParent();
  return folder && !folder->IsVolume() ? folder : TNodePtr();
}

int32_t FindRealItem(const TFSInfo& record, TNodePtr& node) {
  const TRef<QkURLRef> url = record.ItemURL();
  if (const int32_t status = TNode::GetNodeFromURL(url.get(), node, kNoOptions)) return status;
  const TNodePtr outdated = record.IsLocalVolume() ? TNodePtr() : OutdatedMountPointAbove(*node);
  if (!outdated) return kStatusOK;
  outdated->HandleSync(kSyncRecordOnly);
  return TNode::GetNodeFromURL(url.get(), node, kNoOptions);
}

TNodePtr FindNetworkRoot(Kind kind) {
  switch (kind) {
    case Kind::NetworkNearby:
    case Kind::NetworkRemoteDisk:
      return TNode::GetNetworkNode(kSpecialNodeNetworkNearby);
    case Kind::NetworkSidebar:
      return TNode::GetNetworkNode(kSpecialNodeNetworkSidebar);
    case Kind::PeerSharing:
      return TNode::GetNetworkNode(kSpecialNodePeerSharing);
    default:
      return {};
  }
}

TNodePtr NetworkContainerOf(Kind kind) {
  switch (kind) {
    case Kind::NetworkNearby:
    case Kind::NetworkSidebar:
      return TGlobalNodes::NetworkNearbyNode();
    case Kind::NetworkRemoteDisk:
      return TGlobalNodes::NetworkRemoteDiskNode();
    case Kind::PeerSharing:
      return TGlobalNodes::SkimletNode();
    default:
      return {};
  }
}

TNodePtr FindNetworkItem(const TFSInfo& record) {
  if (!record.GetHqNode() && !record.IsSkimlet()) return {};
  const TNodePtr container = NetworkContainerOf(record.VirtualType());
  if (!container) return {};
  container->HandleSync(kSyncPopulate);
  if (container->IsNetworkNode(kSpecialNodeNetworkNearby)) {
    if (const TNodePtr sidebar = TNode::GetNetworkNode(kSpecialNodeNetworkSidebar))
      sidebar->HandleSync(kSyncPopulate);
  }
  TChildrenList* const children = container->GetChildrenList();
  return children ? children->Find(record) : TNodePtr();
}

}  // namespace

int32_t TNode::GetNodeFromPath(const TString& path, TNodePtr& node, NodeRequestOptions options) {
  // Walked from the top, a relative path would name another item than its caller means.
  const TNodePtr top = path.BeginsWith("/"_qk) ? TGlobalNodes::BootNode() : TNodePtr();
  const TPathName names(path);
  int32_t status = kStatusNoItem;
  for (int tries = 3; tries > 0 && status == kStatusNoItem; --tries) {
    node = top;
    status = node ? WalkDown(node, names, options) : kStatusNoPath;
  }
  if (status == kStatusOK) node->OpenVKStoreIfPossible();
  return status == kStatusNoItem ? kStatusNoPath : status;
}

int32_t TNode::GetNodeFromURL(QkURLRef url, TNodePtr& node, NodeRequestOptions options) {
  node = {};
  // LATER(network browsers): for IsNetworkScheme, the node of HqNodeFromURL's record. That waits
  // for the browser unless the options have kLookupWithoutWaiting.
  if (!_QkURLIsFileURL(url)) return kStatusNoPath;
  const int32_t status = FindFileURL(url, node, options);
  if (status != kStatusOK) node = {};
  return status;
}

int32_t TNode::GetNodeFromFSInfo(const TFSInfo::Ptr& record, TNodePtr& node) {
  node = {};
  if (!record) return kStatusNoItem;
  if (!record->IsVirtual()) return FindRealItem(*record, node);

  if (record->VirtualType() == Kind::AllCloudLibraries) {
    node = TGlobalNodes::OstrelLibrariesContainerNode();
  } else {
    node =
        record->IsNetworkRoot() ? FindNetworkRoot(record->VirtualType()) : FindNetworkItem(*record);
  }
  return node ? kStatusOK : kStatusNoItem;
}
