// What a node is to the user and to the system: the home folder, protected, published, busy.
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/lists/ListItemKeys.h"

// -- The home folder

bool TNode::IsHome() const {
  return TGlobalNodes::Is(GlobalNode::kHome, this);
}

bool TNode::IsInHome() const {
  for (TNodePtr node = this; node; node = node->GetParent()) {
    if (node->IsHome()) return true;
    if (node->IsVolume()) break;
  }
  return false;
}

bool TNode::IsDesktopInHome() const {
  return Name() == "Desktop"_qk && TGlobalNodes::Is(GlobalNode::kHome, GetParent());
}

// -- What belongs to the system

bool TNode::IsFolderProtected() const {
  const TFSInfo::Ptr record = GetFSInfo();
  const Volume volume = GetVolumeInfo();
  if (record->IsVirtual() || record->IsSymlink() || !volume) return false;
  const VolumeTraits& traits = volume->Traits();
  if (!traits.fIsBootVolume && !traits.fOnBootDevice && !volume->fHoldsHomeFolder) return false;

  // Only a folder can be a protected one, which spares all files the look at the disk.
  if (record->IsContainer() && _QkURLIsProtectedDirectory(CopyPathURL().get())) return true;
  return traits.fOnBootDevice && IsSystemApp();
}

bool TNode::IsSystemApp() const {
  if (IsAlias() || !GetFSInfo()->IsApplication()) return false;  // a symlink is an alias too
  const TNodePtr parent = GetParent();
  return TGlobalNodes::IsSystemApplicationsNode(parent) ||
         TGlobalNodes::Is(GlobalNode::kSystemUtilities, parent) || TQkURLInfo::IsSystemApp(Path());
}

bool TNode::IsAppWithKEXTS() const {
  return IsDeferredForSymlink(this, &TFSInfo::IsApplication) &&
         (IsChildOf(TGlobalNodes::SystemApplicationsNode()) ||
          IsChildOf(TGlobalNodes::ApplicationsNode()));
}

bool TNode::IsMobileBackup() const {
  const TFSInfo::Ptr record = GetFSInfo();
  const std::shared_ptr<TFileListItem> entry = record->GetFileListItem();
  if (entry && QkEqual(entry->CopyProperty(kXjSharedFileListSpecialItemIdentifier).get(),
                       kXjSharedFileListItemIsMobileTessary))
    return true;
  const Volume volume = GetVolumeInfo();
  return record->IsVolumeRoot() && volume && volume->Traits().fIsMobileBackup;
}

// -- States

bool TNode::IsPublishedFolder() const {
  if (VirtualType() == FSInfoVirtualType::PublishedFolders) return true;
  // A container that is built while the library is closed would never open its list.
  const TNodePtr container = IsContextOpen() ? TGlobalNodes::PublishedFoldersNode() : TNodePtr();
  TNodePtr proxy;
  uint32_t index = 0;
  return container && container->FindVirtualProxyIn(this, proxy, index) == kStatusOK && proxy;
}

bool TNode::LowLevelIsLockFile() const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsServer() || record->IsSharePoint()) {
    const std::shared_ptr<TNWNode> remote = record->GetNWNode();
    return remote && remote->Has(TNWNode::kUnmounting);
  }
  if (record->LowLevelIsLockFile()) return true;
  const Volume volume = record->IsVolumeRoot() ? GetVolumeInfo() : nullptr;
  return volume && (volume->fUnmountAnnounced || volume->fAboutToUnmount);
}
