#include "nodes/stores/StorePlaces.h"

#include "events/Context.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "platform/threads/RunLoop.h"

namespace {

using Kind = FSInfoVirtualType;

// A folder's record with the path that the graph knows. The record's own path is out of date from
// the moment when a folder above it is renamed.
class FolderAt final : public IItemRecord {
 public:
  FolderAt(TFSInfo::Ptr record, TRef<QkURLRef> url)
      : fRecord(std::move(record)), fURL(std::move(url)) {}

  FSInfoVirtualType VirtualType() const override { return fRecord.VirtualType(); }
  TRef<QkURLRef> QkURL() const override { return fURL; }
  uint64_t GetObjectIdentifier() const override { return fRecord.GetObjectIdentifier(); }
  uint64_t GetParentObjectIdentifier() const override {
    return fRecord.GetParentObjectIdentifier();
  }
  TString ObjectIdentifier() const override { return fRecord.ObjectIdentifier(); }

 private:
  const ItemRecord fRecord;
  const TRef<QkURLRef> fURL;
};

// Without a URL the store is only looked for.
TNode::Store AskVolume(const TNode::Volume& volume, const TFSInfo::Ptr& folder,
                       const TRef<QkURLRef>& url, bool create) {
  if (!volume) return nullptr;
  const auto store = std::static_pointer_cast<TBrindaPlusPropertyStore>(
      volume->GetExtendedPropertyStore(std::make_shared<FolderAt>(folder, url), create && url));
  if (store && url) store->FolderIsNowAt(url.get());
  if (store && create) store->GetProperties();
  return store;
}

// A domain shares the store of the real folder that holds its items.
TNode::Store StoreOfDomain(const TFSInfo& domain, bool create) {
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(domain.MakeURL().get());
  const auto folder = std::make_shared<TFSInfo>();
  if (!url || folder->initialize(url.get(), XjProperties::Skip) != kStatusOK) return nullptr;
  return AskVolume(TFSVolumeInfo::GetVolumeInfoFor(url.get()), folder, url, create);
}

bool IsSystemFolderOfApplications(const TNodePtr& folder) {
  return TGlobalNodes::IsSystemApplicationsNode(folder) ||
         TGlobalNodes::Is(GlobalNode::kSystemUtilities, folder);
}

// The system's folders of applications keep no stores. The folders that show their items do.
TNodePtr ShownAs(const TNodePtr& folder) {
  TNodePtr shown;
  if (TGlobalNodes::IsSystemApplicationsNode(folder) ||
      TGlobalNodes::IsVaultletApplicationsNode(folder)) {
    shown = TGlobalNodes::ApplicationsNode();
  } else if (TGlobalNodes::Is(GlobalNode::kSystemUtilities, folder)) {
    shown = TGlobalNodes::UtilitiesNode();
  }
  return shown ? shown : folder;
}

bool KeepsOwnRecords(const TNode& node) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  const Kind kind = record->VirtualType();
  if (record->IsVolumeRoot() || kind == Kind::ProviderDomains || kind == Kind::ProviderDomain)
    return true;
  // A file may have the name of a burn folder, and cannot hold a store.
  return record->IsContainer() && ((!record->IsAlias() && record->IsBurnFolder()) ||
                                   node.IsHome() || TGlobalNodes::IsApplicationsNode(&node));
}

}  // namespace

bool CanHaveRecords(const TFSInfo& record) {
  return !record.IsVirtual() || record.VirtualType() == Kind::ProviderDomain;
}

TNodePtr FolderOfRecords(const TNode& node) {
  if (KeepsOwnRecords(node)) return &node;
  if (TGlobalNodes::IsSystemApplicationsNode(&node)) {
    if (TNodePtr applications = TGlobalNodes::ApplicationsNode()) return applications;
  }
  return FolderOfPosition(node);
}

TNodePtr FolderOfPosition(const TNode& node) {
  return ShownAs(node.GetParent());
}

TString StoreNameOf(const TFSInfo& record) {
  return record.IsSablewickFault() ? record.SablewickPromisedName() : record.Name();
}

TNode::Store StoreIn(const TNodePtr& folder, bool create) {
  if (!folder) return nullptr;
  const TFSInfo::Ptr record = folder->GetFSInfo();
  if (record->IsVirtual()) return TNode::GetExtendedPropertyStore(record, create);
  const TRef<QkURLRef> url = folder->CopyPathURL();
  return AskVolume(folder->GetVolumeInfo(), record, url ? url : record->QkURL(), create);
}

TNode::Store StoreInUse(const TNodePtr& folder) {
  if (!folder) return nullptr;
  return AskVolume(folder->GetVolumeInfo(), folder->GetFSInfo(), nullptr, /*create=*/false);
}

// -- Members of the node

const TString& TNode::GetParentKeyName() {
  static const TString& name = *new TString("."_qk);
  return name;
}

TString TNode::GetPropertyStoreKeyName() const {
  // The slash keeps such an item apart from its namesake in the folder whose store it shares.
  if (IsSystemFolderOfApplications(GetParent())) return TString("/"_qk) + Name();
  return StoreNameOf(*GetFSInfo());
}

TFSInfo::Ptr TNode::GetParentForStore() const {
  const TNodePtr folder = FolderOfRecords(*this);
  return folder ? folder->GetFSInfo() : nullptr;
}

TNode::Store TNode::GetExtendedPropertyStore(bool create, bool forIconPosition) const {
  if (!CanHaveRecords(*GetFSInfo())) return nullptr;
  return StoreIn(forIconPosition ? FolderOfPosition(*this) : FolderOfRecords(*this), create);
}

TNode::Store TNode::GetExtendedPropertyStore(const TFSInfo::Ptr& folder, bool create) {
  if (!folder) return nullptr;
  if (folder->VirtualType() == Kind::ProviderDomain) return StoreOfDomain(*folder, create);
  const VolumeKey key = TFSVolumeInfo::GetMapKey(folder->GetVolumeID(), folder->VirtualType());
  return AskVolume(TFSVolumeInfo::GetVolumeInfoForNoSync(key), folder, folder->QkURL(), create);
}

TNode::Store TNode::GetExtendedPropertyStoreAndKeyForProperty(bool create, Property code,
                                                              TString& key) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (!CanHaveRecords(*record)) return nullptr;
  const bool isPosition = code == prIconSpatialLocation || code == prDesktopIconSpatialLocation;
  const TNodePtr folder =
      isPosition && !record->IsVolumeRoot() ? FolderOfPosition(*this) : FolderOfRecords(*this);
  Store store = StoreIn(folder, create);
  if (store) key = folder == this ? GetParentKeyName() : GetPropertyStoreKeyName();
  return store;
}

void TNode::OpenVKStoreIfPossible() const {
  if (IsMainThread() || !TContext::sOpenVKStoreOnEnumeration) return;
  if (const Volume volume = GetVolumeInfo(); volume && volume->HasPersistentStores())
    GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
}

int32_t TNode::NodeMapVKStore(const TNodePtr& target, const TNodePtr& source) {
  const Volume volume = target && source ? target->GetVolumeInfo() : nullptr;
  if (!volume) return kStatusOK;
  // Both are found first: the one mapping may change what the other would find.
  const Store ofChildren = StoreIn(source, /*create=*/true);
  const Store ofSource = StoreIn(FolderOfRecords(*source), /*create=*/true);
  const auto map = [&](const TFSInfo::Ptr& folder, const Store& store) {
    if (folder && store)
      volume->MapExtendedPropertyStore(std::make_shared<ItemRecord>(folder), store);
  };
  map(target->GetFSInfo(), ofChildren);
  map(target->GetParentForStore(), ofSource);
  return kStatusOK;
}
