/*
 * Leads from a node to the folder that keeps its records, from there to the folder's volume, and
 * so to the store and the key in it. OpenStore also tells the store its folder's present path,
 * while AskVolume only looks it up or has it made. The members of TNode at the end choose between
 * the folder for records and the one for icon positions, and then go through the same functions.
 */
#include "nodes/stores/StorePlaces.h"

#include "events/Context.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/threads/RunLoop.h"

namespace {

using Kind = FSInfoVirtualType;

// The cast is unchecked: it needs volumes whose stores are all of this class.
TNode::Store AskVolume(const TNode::Volume& volume, const TFSInfo::Ptr& folder, bool create) {
  if (!volume) return nullptr;
  return std::static_pointer_cast<TBrindaPlusPropertyStore>(
      volume->GetExtendedPropertyStore(std::make_shared<ItemRecord>(folder), create));
}

TNode::Store OpenStore(const TNode::Volume& volume, const TFSInfo::Ptr& folder, bool create) {
  TNode::Store store = AskVolume(volume, folder, create);
  // The path comes first, so that GetProperties, called here only to have the file read, finds it
  // in the right place.
  if (store) store->FolderIsNowAt(folder->QkURL().get());
  if (store && create) store->GetProperties();
  return store;
}

// A domain shares the store of the real folder that holds its items.
TNode::Store StoreOfDomain(const TFSInfo& domain, bool create) {
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(domain.MakeURL().get());
  const auto folder = std::make_shared<TFSInfo>();
  // Gives no store when the domain has no path or the record of its folder cannot be set up.
  if (!url || folder->initialize(url.get(), XjProperties::Skip) != kStatusOK) return nullptr;
  return OpenStore(TFSVolumeInfo::GetVolumeInfoFor(url.get()), folder, create);
}

// Decides which items get a key with a slash. The Vaultlet folder is not among these, though
// ShownAs replaces it too.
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
  // As long as the node that shows the items does not exist, the folder stands for itself.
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

// The members of TNode ask this first. So a node of kind ProviderDomains gets no store from them,
// though KeepsOwnRecords is true for it.
bool CanHaveRecords(const TFSInfo& record) {
  return !record.IsVirtual() || record.VirtualType() == Kind::ProviderDomain;
}

TNodePtr FolderOfRecords(const TNode& node) {
  if (KeepsOwnRecords(node)) return &node;
  if (TGlobalNodes::IsSystemApplicationsNode(&node)) {
    // The system's folder has its records beside those of the items shown in Applications. Without
    // that node they go to the parent like others.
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
  // A virtual folder may be a provider domain, whose store is that of another, real folder. The
  // static member sorts this out.
  if (record->IsVirtual()) return TNode::GetExtendedPropertyStore(record, create);
  return OpenStore(folder->GetVolumeInfo(), record, create);
}

void ForgetEmptyStoreOf(const TFSInfo& folder, const TNode::Volume& volume) {
  if (volume && !folder.IsVirtual() && !folder.Has(RecordFlag::kNeverFetched))
    volume->ForgetStoreIfUnused(folder.GetObjectIdentifier());
}

TNode::Store StoreInUse(const TNodePtr& folder) {
  if (!folder) return nullptr;
  return AskVolume(folder->GetVolumeInfo(), folder->GetFSInfo(), /*create=*/false);
}

void MoveStoresAlong(const TNode& moved) {
  bool hasChanges = false;
  // Unobserved folders count as well, since their stores may have unwritten changes too.
  for (const TNodePtr& folder : moved.RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    // A store that is clean learns its path when it is next asked for.
    if (const TNode::Store store = StoreInUse(folder); store && store->IsDirty()) {
      store->FolderIsNowAt(folder->GetFSInfo()->QkURL().get());
      hasChanges = true;
    }
  }
  // A flush may have missed the folder already.
  if (hasChanges) RequestFlush(moved);
}

void KeepStoreOf(const TNode& folder, const TFSInfo::Ptr& old, const TFSInfo::Ptr& fresh) {
  const TNode::Volume volume = folder.GetVolumeInfo();
  const TNode::Store store = AskVolume(volume, old, /*create=*/false);
  // The old identifier may lead to the store of some other folder by now. Mapping that to the
  // fresh one would mix up their records, so the path is compared first.
  if (store && store->IsOfFolderAt(folder.Path()))
    volume->MapExtendedPropertyStore(std::make_shared<ItemRecord>(fresh), store);
}

void ForgetFormerRecords(const TNodePtr& folder, const TString& name) {
  const TNode::Store store = StoreIn(folder, /*create=*/true);
  // Most names have no former records, and this saves them the listing below.
  if (!store || store->CopyPropertiesForName(name, /*skipIconPositions=*/false).empty()) return;
  // FolderLacks needs the present children. Going by an old listing, it could take the records
  // from an item that was only renamed.
  folder->HandleSync(kSyncPopulate);
  if (store->FolderLacks(name)) store->RemovePropertiesForName(name);
}

// -- Members of the node

const TString& TNode::GetParentKeyName() {
  // Never destroyed, so the reference stays good for threads that still run while the process
  // ends.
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
  // There is only a record here and no node to ask for its volume, so the volume is looked up by
  // its ID and the kind of the folder.
  const VolumeKey key = TFSVolumeInfo::GetMapKey(folder->GetVolumeID(), folder->VirtualType());
  return OpenStore(TFSVolumeInfo::GetVolumeInfoForNoSync(key), folder, create);
}

TNode::Store TNode::GetExtendedPropertyStoreAndKeyForProperty(bool create, Property code,
                                                              TString& key) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (!CanHaveRecords(*record)) return nullptr;
  const bool isPosition = code == prIconSpatialLocation || code == prDesktopIconSpatialLocation;
  // The home folder, for example, has its comment in its own store under ".", but its icon
  // position in its parent's store under its name. A volume's root has both in its own.
  const TNodePtr folder =
      isPosition && !record->IsVolumeRoot() ? FolderOfPosition(*this) : FolderOfRecords(*this);
  Store store = StoreIn(folder, create);
  // The key is set only along with a store. During a rename KeyOf gives the name under which the
  // records stand at the moment, which may not be the node's name.
  if (store) key = folder == this ? GetParentKeyName() : TRecordsInTransit::KeyOf(*this);
  return store;
}

void TNode::OpenVKStoreIfPossible() const {
  // Making a store reads its file, which must not hold up the main thread.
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
  // The target's folder gets the store of the source's children, and the folder with the target's
  // own records gets the one that holds the source's. A missing folder or store is passed over,
  // and the status is still kStatusOK.
  map(target->GetFSInfo(), ofChildren);
  map(target->GetParentForStore(), ofSource);
  return kStatusOK;
}
