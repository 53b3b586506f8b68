// Compares a node's record with a fresher one, takes that, and does what the differences ask for.
#include "events/EventBatch.h"
#include "events/tasks/NodeRequest.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/aliases/AliasTarget.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/RecordOrder.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/traits/RegionRestrictions.h"
#include "platform/sources/ProviderItem.h"

using enum RecordFlag;

namespace {

class Reconciliation {
 public:
  Reconciliation(TNode& node, const TFSInfo::Ptr& fresh, TNodeEventPtrs& events)
      : fNode(&node), fFresh(fresh), fEvents(events) {}

  bool Run(bool keepProviderItem);

 private:
  enum class Outcome { kOutdated, kSame, kUnusable, kTaken };

  Outcome CompareAndTake(bool keepProviderItem);
  bool IsOfAnotherItem() const;
  void RenewProviderItem() const;
  bool Compare();
  bool AreSameBareEntry() const;
  bool HasOtherPath() const;
  bool HasOtherProviderItem() const;
  bool IsUsable() const;
  void KeepOldRecord() const;

  void RenewRegions() const;
  void LeaveVolumeList() const;
  void ForgetChildren() const;
  void FollowFolder() const;
  void FollowSymlink() const;
  void KeepOriginator() const;
  void RefreshStorageOfDomain();

  bool Changed(Property code) const { return fChanged.contains(code); }

  const TNodePtr fNode;
  const TFSInfo::Ptr& fFresh;
  TNodeEventPtrs& fEvents;

  TFSInfo::Ptr fOld;
  PropertySet fChanged;
  PropertySet fVolumeChanges;  // the volume tells each only once
};

bool Reconciliation::Run(bool keepProviderItem) {
  const int16_t formerVolume = fNode->GetVRefNum();
  const Outcome outcome = CompareAndTake(keepProviderItem);
  if (outcome == Outcome::kOutdated) fChanged = fVolumeChanges;
  if (Changed(prRegionRestrictions)) RenewRegions();
  fEvents.AddPropertyChanges(fNode, fChanged);
  if (outcome == Outcome::kOutdated || outcome == Outcome::kSame) return false;

  if (fOld->IsVolumeRoot() && !fFresh->IsVolumeRoot()) LeaveVolumeList();
  if (outcome == Outcome::kUnusable) return false;

  const bool isOnOtherVolume = fOld->IsContainer() && fNode->GetVRefNum() != formerVolume;
  if (isOnOtherVolume || fOld->IsContainer() != fFresh->IsContainer()) ForgetChildren();
  if (!fFresh->IsVirtual() && fFresh->IsContainer()) {
    if (Changed(prObjectIdentifier) && fOld->IsContainer()) KeepStoreOf(*fNode, fOld, fFresh);
    FollowFolder();
  }
  if (Changed(prModificationDate) && fOld->IsSymlink()) FollowSymlink();
  if (Changed(prOriginatorInfo) && !fFresh->OriginatorInfo()) KeepOriginator();
  if (fFresh->VirtualType() == FSInfoVirtualType::ProviderDomain) RefreshStorageOfDomain();
  return Changed(prObjectIdentifier);
}

// A file is refreshed on the property queue, by clients and with its folder, all at once. Whoever
// finds another record in the node than the one that was compared, compares again.
Reconciliation::Outcome Reconciliation::CompareAndTake(bool keepProviderItem) {
  const bool isNewReading = fFresh->Reading() > fNode->GetFSInfo()->Reading();
  while (true) {
    fOld = fNode->GetFSInfo();
    if (fOld->Reading() > fFresh->Reading() || fOld->Has(kRemoved) || IsOfAnotherItem())
      return Outcome::kOutdated;
    if (isNewReading) RenewProviderItem();
    TAliasTarget(*fNode).CompleteRecord(*fFresh);
    if (!Compare()) {
      KeepOldRecord();
      if (fNode->GetFSInfo() == fOld) return Outcome::kSame;
    } else if (!IsUsable()) {
      return Outcome::kUnusable;
    } else if (fNode->ReplaceFSInfo(fOld, fFresh, keepProviderItem)) {
      return Outcome::kTaken;
    }
  }
}

// A listing that began earlier has renamed the node, and this is what has its old name now. An item
// of the same kind would have kept the node under that name.
bool Reconciliation::IsOfAnotherItem() const {
  return !AreOfOneKind(*fOld, *fFresh) && fOld->Name() != fFresh->Name() && !fFresh->IsVirtual() &&
         !fOld->IsSablewickFault() && !fFresh->IsSablewickFault();
}

// A new reading of the disk has only the provider item that it took over from the node, and another
// may have been attached since. Attaching itself brings a copy, whose reading is not newer.
void Reconciliation::RenewProviderItem() const {
  if (!HasOtherProviderItem()) return;
  fFresh->SetYBItem(nullptr);
  fFresh->FetchProviderOf(*fOld);
  fFresh->FetchSablewickProperties();
}

bool Reconciliation::Compare() {
  fChanged.clear();
  if (AreSameBareEntry()) return false;
  bool differs = fOld->SynchronizeProperties(*fFresh, fChanged);
  if (fOld->CopyIconRef() || fOld->Has(kShowsProgress))
    differs |= fOld->SynchronizeIcons(*fFresh, fChanged);
  if (const TNode::Volume volume = fOld->IsVolumeRoot() ? fNode->GetVolumeInfo() : nullptr) {
    volume->SyncVolumeProperties(fVolumeChanges);
    fChanged.insert(fVolumeChanges.begin(), fVolumeChanges.end());
  }
  return differs || (fOld->Has(kNeverFetched) && !fFresh->Has(kNeverFetched)) || HasOtherPath() ||
         HasOtherProviderItem();
}

// Nobody was told more of such an item than its name and kind. To compare the rest would cost the
// round trips to the server that a listing of names is there to save.
bool Reconciliation::AreSameBareEntry() const {
  return fOld->Has(kNeverFetched) && fFresh->Has(kNeverFetched) &&
         KnownObjectIdentifier(*fOld) == 0 && IsSameItem(*fOld, *fFresh) &&
         QkEqual(fOld->ItemURL().get(), fFresh->ItemURL().get()) && !HasOtherPath();
}

// A record reaches its item by its path, on local volumes too.
bool Reconciliation::HasOtherPath() const {
  const TString path = fOld->QkURLStaleCachedPath();
  if (path.IsEmpty() || path == fFresh->QkURLStaleCachedPath()) return false;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Debug,
               "Found node with different cached paths %@", SanitizedURL(fOld->QkURL().get()));
  }
  return true;
}

// A real record is swapped even for an item that shows no difference. Edited in place, it could be
// replaced by a reading that has taken over the former item.
bool Reconciliation::HasOtherProviderItem() const {
  const TRef<YBItem*> item = fFresh->IsVirtual() ? nullptr : fFresh->GetYBItem();
  return item && item != fOld->GetYBItem();
}

bool Reconciliation::IsUsable() const {
  if (fOld->IsVolumeRoot() && fFresh->Has(kMountTrigger)) return false;
  return fFresh->IsVirtual() || fFresh->FileSystemObjectExists();
}

void Reconciliation::KeepOldRecord() const {
  fOld->ConfirmAt(fFresh->Reading());
  if (fFresh->Has(kSettled)) fOld->Set(kSettled);
  const TRef<YBItem*> item = fFresh->GetYBItem();
  const TRef<YBItem*> oldItem = item ? fOld->GetYBItem() : nullptr;
  if (oldItem && oldItem != item) fOld->SetYBItem(item.get());
}

// -- What follows from a change

void Reconciliation::RenewRegions() const {
  if (!fOld->RegionRestrictions().empty())
    TRegionRestrictionManager::UnRegisterForRegionRestrictions(fNode.get());
  if (!fFresh->RegionRestrictions().empty())
    TRegionRestrictionManager::RegisterForRegionRestrictions(fNode.get());
}

void Reconciliation::LeaveVolumeList() const {
  const TNodePtr root = TGlobalNodes::RootNode();
  if (root->RemoveChild(fNode)) root->SendNotification(kEventChildDeleted, fNode);
}

// A volume was mounted on the folder or has left it, or a file and a folder have taken each other's
// place. What the node knows of children was true of the other item.
void Reconciliation::ForgetChildren() const {
  if (fNode->GetChildrenList()->ChildrenCount() == 0 && !fNode->IsPopulated()) return;
  fNode->RemoveAllChildren({}, &fEvents);
  if (fNode->ChildRegistrationCount() > 0) return fNode->RequestSynchronize(kSyncPopulate);
  fNode->Set(NodeFlag::kPopulated, false);
  fNode->Set(NodeFlag::kInitialPopulating, false);
}

void Reconciliation::FollowFolder() const {
  // Watches go by path, so what changed below the new name was not reported.
  if (Changed(prName)) fNode->RecursiveSyncOfObserveNodes();
  if (Changed(prObjectIdentifier)) {
    fNode->HandleListeners(kSyncChildrenOnly);
    fNode->HandleRecursiveListeners();
  } else if (Changed(prName) && fNode->ChildRegistrationCount() > 0) {
    fNode->HandleListeners(kNoOptions);
  }
}

void Reconciliation::FollowSymlink() const {
  fNode->ClearAliasTarget(/*notify=*/true);
  if (!fFresh->IsSymlink()) return;
  fNode->RequestTask(kTaskResolveAlias, prResolveOptions, TPropertyValue(kFollowDeeply),
                     /*request=*/nullptr, kNoOptions);
}

void Reconciliation::KeepOriginator() const {
  if (fFresh->IsQueryHit()) fFresh->Set(kOriginatorFetched, false);
  fFresh->SetTemporaryOriginatorInfo(fOld->OriginatorInfo().get());
}

void Reconciliation::RefreshStorageOfDomain() {
  const TRef<YBProviderDomain*> domain = fNode->GetYBProvider();
  const TRef<ZvArray*> urls = GetStorageURLsForDomain(domain.get());
  if (!urls) return;
  for (const TRef<ZvObject*>& element : *urls) {
    const auto url = static_cast<QkURLRef>(element.get());
    TNodePtr storage;
    if (TNode::GetNodeFromURL(url, storage, kNoOptions) != kStatusOK || !storage) continue;

    const TRef<YBItem*> item = TNode::CopyYBItemFromURLWithTimeout(url).value;
    storage->GetFSInfo()->UpdateBayline(nullptr);
    TNode::AttachYBItemsMetadata({{storage, item}}, /*withProvider=*/true, /*notify=*/true);
    storage->HandleSync(kSyncRecordOnly | kSyncProviderDomain);
    if (Changed(prYBAuthenticated) && !domain->needsAuthentication())
      storage->RecursiveSyncOfObserveNodes();

    // The connection and the state of the domain are shown only below its first folder.
    const size_t states =
        fChanged.erase(prNetworkConnectionState) + fChanged.erase(prIsFullyFormed);
    if (states == 0 && !Changed(prYBAuthenticated)) continue;
    storage->SendNotification(kEventPropertyChanged, storage, prUbiquityStatus);
    for (const TNodePtr& folder : storage->RecursiveChildrenAndSelf(/*observedOnly=*/true)) {
      if (folder != storage)
        folder->SendNotification(kEventPropertyChanged, folder, prUbiquityStatus);
    }
  }
}

}  // namespace

bool TNode::ReconcileInternalProperties(const TFSInfo::Ptr& fresh, TNodeEventPtrs& events,
                                        bool keepProviderItem) {
  return Reconciliation(*this, fresh, events).Run(keepProviderItem);
}

int32_t TNode::FetchAdditionalPropertiesForSync(const TFSInfo::Ptr& fresh,
                                                bool withProvider) const {
  // The records ask the provider only for an item that the node has already.
  const TFSInfo::Ptr current = GetFSInfo();
  const bool asksProvider =
      withProvider && current->GetYBItem() && (fresh->GetYBProvider() || GetYBProvider());
  return fresh->FetchAdditionalProperties(*current, asksProvider);
}
