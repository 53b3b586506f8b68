// Who answers a property of a node: the node itself, else its record, else its folder's store.
#include "foundation/PathName.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/icons/IconOptions.h"
#include "fsinfo/providers/CloudRoots.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/properties/TagBearer.h"
#include "nodes/properties/TempProperties.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/sources/CloudURLs.h"
#include "platform/threads/RunLoop.h"

namespace {

// One read, with the record that the node had when it began.
class TNodeRead {
 public:
  // Holds references to the node and the value, so it must not outlive the call. The record is
  // held by a shared pointer and stays the same throughout, even if the node gets a new one
  // meanwhile.
  TNodeRead(const TNode& node, Property code, TPropertyReference& value, NodeRequestOptions options)
      : fNode(node), fRecord(node.GetFSInfo()), fCode(code), fValue(value), fOptions(options) {}

  int32_t Answer() {
    switch (fCode) {
      case prName:
        return Name();
      case prDisplayName:
        // For the root of an automounted volume the plain name is enough, and the record is not
        // asked.
        return IsAutomounted() ? Name() : AskRecord();
      case prLogicalSize:
      case prPhysicalSize:
        // The root of a volume answers with the volume's size. An alias to one is sized like any
        // other item.
        return fRecord->IsVolumeRoot() && !fRecord->IsAlias() ? SizeOfVolume() : AskRecord();
      case prIsPublishedFolder:
        return fValue.SetAs(fNode.IsPublishedFolder());
      case prIsVisible:
        return fValue.SetAs(fNode.IsVisible());
      case prInlineProgress:
        return fValue.SetAs(fNode.CopyInlineProgress());
      case prOriginatorInfo:
        return fRecord->CanHaveOriginatorInfo() ? AskRecord() : fValue.SetAs<ZvObject*>(nullptr);
      case prChildCount:
        return ChildCount();
      case prWayfenTagAndAttrs:
      case prWayfenTagAttrsLabel:
        return Tags();
      case prUbiquityStatus:
        return CloudState();
      case prOstrelSharePerson:
      case prOstrelLastShareEditor:
      case prIsTopLevelSharedItem:
        return Sharing();
      case prCanSetDozewellState:
      case prDozewellIsDisabled:
        return Throttling();
      default:
        return AskRecord();
    }
  }

 private:
  // The record comes first, and the store is asked only when the record says that it has no such
  // property. Other failures are returned as they are, so a pending value is not mistaken for a
  // missing one.
  int32_t AskRecord() {
    bool changed = false;
    const int32_t status =
        fRecord->GetProperty(fCode, fValue, fNode.GetVolumeInfo(), fOptions, changed);
    // The read itself may have brought a new value, which observers must hear of.
    if (status == kStatusOK && changed) Announce(fCode);
    return status == kStatusNoProperty ? AskStore() : status;
  }

  int32_t AskStore() {
    // Falls through to the store when the cloud drive knows no place.
    if (fCode == prTrashItemOriginalLocation) {
      if (const TRef<ZvURL*> place = PlaceInCloudDrive())
        return fValue.SetAs(TString(place->path()));
    }
    // A size that was noted to save time is not worth reading the file for.
    const bool isCachedSize = fCode == prCachedLogicalSize || fCode == prCachedPhysicalSize;
    // For the two cached sizes the store is used only if it is loaded already.
    return fNode.GetExtendedProperty(fCode, fValue, /*load=*/!isCachedSize);
  }

  // Where an item in the drive's own trash came from.
  TRef<ZvURL*> PlaceInCloudDrive() const {
    if (fRecord->IsVirtual() || !UseStratafileFramework()) return nullptr;
    const TRef<QkURLRef> url = fNode.CopyPathURL();
    return IsInOstrelContainer(url.get()) ? qx_putBackURLForTrashedItemAtURL(url.get()) : nullptr;
  }

  int32_t Name() { return fValue.SetAs(ColonsToSlashes(fRecord->Name())); }

  bool IsAutomounted() const {
    // The volume is looked up for roots alone, so an ordinary item inside an automounted volume
    // does not count.
    const TNode::Volume volume = fRecord->IsVolumeRoot() ? fNode.GetVolumeInfo() : nullptr;
    return volume && volume->Traits().fIsAutomounted;
  }

  int32_t SizeOfVolume() {
    const TNode::Volume volume = fNode.GetVolumeInfo();
    // Without a volume the size counts as unavailable.
    const int64_t size = volume ? volume->VolumeSize() : kSizeUnavailable;
    const int32_t status = fValue.SetAs(size);
    // The value is written in either case, but the status tells how far to trust it. Not fetched
    // marks a guess, and pending makes the GetProperty that takes a request fetch or queue it.
    if (size == kSizeUnknown) return kStatusNotFetched;
    return size == kSizeUnavailable ? kStatusPending : status;
  }

  int32_t ChildCount() {
    const TChildrenList* const list = fNode.GetChildrenList();
    // The listed children are counted only if the caller accepts that and the list still has to be
    // reconciled. Otherwise the record gives the number.
    if (!HasAny(fOptions, kCountKnownChildren) || !list || !fNode.NeedsChildReconcile())
      return AskRecord();
    return fValue.SetAs(static_cast<int64_t>(list->ChildrenCount()));
  }

  int32_t Tags() {
    const TNodePtr bearer = TagBearerOf(fNode);
    // Another bearer is asked through its own GetProperty, so its temporary properties and its
    // record apply, not those of this node.
    return bearer == &fNode ? AskRecord() : bearer->GetProperty(fCode, fValue, fOptions);
  }

  // Whether it did. The source may be slow, so the main thread has to insist.
  bool FetchUnknownCloudState() const {
    if (!HasAny(fRecord->GetSablewickFlags(), kCloudUnknown)) return false;
    // Without kFetchNow the main thread gets the unknown state back and does not wait.
    if (!HasAny(fOptions, kFetchNow) && IsMainThread()) return false;
    fRecord->FetchSablewickProperties();
    return true;
  }

  int32_t CloudState() {
    const bool wasFetched = FetchUnknownCloudState();
    // Read after the fetch, which may have replaced the unknown flag.
    VKSablewickFlags state = fRecord->GetSablewickFlags();
    // The transfer is known to the node and not to the record, so it is added to the copy here.
    if (fNode.Has(NodeFlag::kTransferring)) state |= kCloudTransferring;
    // Any status but zero is a failure to write the value and is returned at once.
    if (const int32_t status = fValue.SetAs(state)) return status;
    // The value is written all the same, but as a guess. No event is sent then, even after a
    // fetch, since nothing was learned.
    if (HasAny(state, kCloudUnknown)) return kStatusNotFetched;
    if (wasFetched) Announce(prUbiquityStatus);
    return kStatusOK;
  }

  // Of an item that is not shared, the value stays unwritten.
  int32_t Sharing() {
    if (FetchUnknownCloudState()) Announce(prUbiquityStatus);
    // Must follow the fetch above, or an item whose state was unknown would pass for unshared. The
    // hit of a query asks its record regardless.
    const bool isShared = HasAny(fRecord->GetSablewickFlags(), kCloudShared);
    return isShared || fRecord->IsQueryHit() ? AskRecord() : kStatusOK;
  }

  int32_t Throttling() {
    const int32_t status = AskRecord();
    // Happens whatever the status was, so a failed read registers the node too.
    fNode.AddToDozewellCache();
    return status;
  }

  void Announce(Property code) const {
    fNode.SendNotification(kEventPropertyChanged, &fNode, code);
  }

  const TNode& fNode;
  const TFSInfo::Ptr fRecord;
  const Property fCode;
  TPropertyReference& fValue;
  const NodeRequestOptions fOptions;
};

}  // namespace

int32_t TNode::GetProperty(Property code, TPropertyReference& value,
                           NodeRequestOptions options) const {
  // Replaced before the check below, so that temporary properties and the record see the same
  // code.
  if (code == prKind) code = prKindWithoutPlatform;
  if (TTempProperties::Covers(code)) {
    // A snapshot answers alone for the codes that it covers, even with a failure; the record is
    // asked only when there is no snapshot.
    if (const auto snapshot = TemporaryProperties()) return snapshot->GetProperty(code, value);
  }
  return TNodeRead(*this, code, value, options).Answer();
}

int32_t TNode::CopyIconRef(NodeRequestOptions options, TRef<IconRef>& icon) const {
  bool changed = false;
  const int32_t status = GetFSInfo()->CopyIconRef(options, icon, changed);
  // Sent even if the status is a failure, as the two are reported apart.
  if (changed) SendNotification(kEventPropertyChanged, this, prIconRef);
  return status;
}

int32_t TNode::CopyUnbadgedIcon(TRef<IconRef>& icon) const {
  return CopyIconRef(kQuickIcon, icon);
}
