// Finding a folder's child by its name: in the list, else on the disk.
#include <algorithm>
#include <optional>

#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderReader.h"

namespace {

// The volume's type does not tell of FAT behind FUSE, or of one folder with the casefold attribute.
// So ask for an item that is there by another spelling.
bool MayIgnoreCase(const TNode& folder, const TString& name) {
  if (const TNode::Volume volume = folder.GetVolumeInfo(); volume && !volume->CaseSensitive())
    return true;
  std::string other = name.Str();
  const auto letter = std::ranges::find_if(
      other, [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); });
  if (letter == other.end()) return false;
  *letter ^= 'a' ^ 'A';
  FileStatus item;
  return Files::Status(folder.GetFSInfo()->Path().Str() + "/" + other, item) == kNoError;
}

// A volume that ignores letter case finds an item under any spelling. Its node must bear the one
// that a listing gives, or the item would get a second node.
TString NameOnDisk(const TFSInfo& folder, const TString& name) {
  OpenFile file;
  std::vector<FolderEntry> entries;
  if (Files::OpenFolder(folder.Path().Str(), Files::Links::RefuseLast, file) != kNoError ||
      Files::ReadFolder(file.descriptor(), entries) != kNoError)
    return name;

  std::optional<TString> otherSpelling;
  for (const FolderEntry& entry : entries) {
    const TString listed = ZvString::withFileName(entry.name);
    if (listed == name) return name;
    if (QkStringCompare(listed.Held(), name.Held(), kQkCompareCaseInsensitive) == 0)
      otherSpelling = listed;
  }
  return otherSpelling.value_or(name);
}

TFSInfo::Ptr ReadChild(const TFSInfo& folder, const TString& name) {
  const auto record = std::make_shared<TFSInfo>();
  return record->Initialize(&folder, name) == kStatusOK ? record : nullptr;
}

TNodePtr Probe(TNode& folder, const TString& name) {
  const TFSInfo::Ptr folderRecord = folder.GetFSInfo();
  if (folderRecord->IsVirtual() || !folderRecord->IsContainer()) return {};
  TFSInfo::Ptr record = ReadChild(*folderRecord, name);  // never for "." and ".."
  if (!record) return {};

  if (MayIgnoreCase(folder, name)) {
    if (const TString listed = NameOnDisk(*folderRecord, name); listed != name) {
      if (TNodePtr known = folder.FindChildButDontSynchronize(listed)) return known;
      record = ReadChild(*folderRecord, listed);
      if (!record) return {};
    }
  }
  record->FetchEnumeratorProperties();
  const TNodePtr child = folder.FindOrCreateChild(record);
  if (!child || child->ValidateURL()) return child;

  // The item went before its node had joined, so the listing that this caused did not remove it.
  TNodeEventPtrs events;
  child->Remove(/*removeStoreProperties=*/false, &events);
  events.SendNotifications();
  return {};
}

}  // namespace

TNodePtr TNode::FindChildButDontSynchronize(const TString& name) const {
  if (VirtualType() == FSInfoVirtualType::Computer) return GetVolume(name);
  return IsContainer() && !name.IsEmpty() ? GetChildrenList()->Find(name) : TNodePtr();
}

TNodePtr TNode::FindChild(const TString& name, bool resync, bool doNotProbe) {
  const TNodePtr child = FindChildButDontSynchronize(name);
  if (!child) return doNotProbe ? TNodePtr() : Probe(*this, name);

  if (resync && VirtualType() != FSInfoVirtualType::Computer) {
    const TNodePtr parent = GetParent();
    if (!parent || parent->ChildRegistrationCount() == 0)
      child->HandleSync(kSyncByClient | kSyncRecordOnly);
  }
  return child;
}

int32_t TNode::FindShownChild(const TString& name, bool doNotProbe, TNodePtr& child) {
  child = {};
  TNodePtr folder;
  const NodeRequestOptions options = doNotProbe ? kKnownTargetOnly : kFollowDeeply | kResolveAgain;
  if (const int32_t status = FollowAlias(folder, /*request=*/nullptr, options)) return status;
  if (!folder->IsContainer()) return kStatusNoValue;
  // A virtual folder knows its children by the name that is shown.
  child = folder->FindChild(folder->IsVirtual() ? name : SlashesToColons(name), /*resync=*/false,
                            doNotProbe);
  return kStatusOK;
}

TNodePtr TNode::FindOrCreateChild(const TFSInfo::Ptr& record) {
  TChildrenList* const children = GetChildrenList();
  if (!children) return {};

  if (const TNodePtr known = children->FindRenamedChild(*record)) {
    TNodeEventPtrs events;
    known->FetchAdditionalPropertiesForSync(record, /*withProvider=*/true);
    known->ReconcileProperties(record, events, /*keepProviderItem=*/true);
    events.SendNotifications();
    return known;
  }

  TNodePtr child = CreateNode(this, record);
  AddChild(child);
  if (child && record->IsVolumeRoot()) {
    GetVolumeNode(record->GetVolumeID(), /*add=*/true);
  } else if (const TRef<QkURLRef> url = child && record->IsVirtual() ? child->QkURL() : nullptr) {
    GetSuperRootNode()->RequestInternalTask(kTaskAddVolume, TPropertyValue(url.get()));
  }
  return child;
}
