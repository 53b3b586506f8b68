// Which trash serves a node, and whether the node is one or lies in one.
#include <string>

#include "foundation/PathName.h"
#include "foundation/Preferences.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/CloudURLs.h"

namespace {

std::optional<TString> TrashIn(const TRef<ZvURL*>& folder) {
  if (!folder) return std::nullopt;
  return AppendPath(folder->path(), ".Trash"_qk);
}

bool LiesInLegacyCloudDrive(const TString& path) {
  return !OstrelDriveYBFSEnabled() && ZvClassFromString("QXContainer") &&
         path.IndexOf("/Library/Mobile Documents/"_qk) > 0;
}

// Each container of the cloud drive keeps its own trash among its documents.
std::optional<TString> TrashOfCloudContainer(QkURLRef item) {
  const TRef<ZvString*> identifier = qx_containerID(item);
  if (!identifier) return std::nullopt;
  const TRef<ZvDictionary*> containers = QXContainer::allContainersByContainerID();
  const auto* container = static_cast<QXContainer*>(containers->objectForKey(identifier.get()));
  return container ? TrashIn(container->documentsURL()) : std::nullopt;
}

}  // namespace

bool TNode::IsTrash() const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsTrash()) return true;

  static const TString& userNumber = *new TString(std::to_string(TFSInfo::GetUserID()));
  if (record->Name() != userNumber) return false;
  const TNodePtr parent = GetParent();
  if (!parent || parent->Name() != ".Trashes"_qk) return false;
  const TNodePtr root = parent->GetParent();
  return root && root->IsVolume();
}

std::optional<TString> TNode::TrashPathForNode(const TString& path) const {
  const Volume volume = GetVolumeInfo();
  if (!volume) return std::nullopt;
  if (volume->fHoldsHomeFolder) {
    if (const TRef<YBProviderDomain*> domain = UseBaylineFramework() ? GetYBProvider() : nullptr)
      return TrashIn(domain->rootURL());
    if (LiesInLegacyCloudDrive(path)) return TrashOfCloudContainer(CopyURL().get());
  } else if (!volume->Traits().fIsLocal) {
    return std::nullopt;
  }
  const TString trash = volume->TrashPath(/*create=*/false);
  return trash.IsEmpty() ? std::nullopt : std::optional(trash);
}

bool TNode::IsInTrash() const {
  const TString path = Path();
  // Every trash has this in its path. On a volume without one, each question would go to the disk.
  if (path.Utf8().find("/.Trash") == std::string_view::npos) return false;
  const std::optional<TString> trash = TrashPathForNode(path);
  return trash && IsAtOrBelow(path.Utf8(), trash->Utf8());
}
