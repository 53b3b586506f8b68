// Comparing what the cloud drive, a provider or a device said of a record with what they say of a
// fresher one. Each code that is added becomes an event.
#include <algorithm>

#include "fsinfo/FSInfo.h"
#include "fsinfo/RecordComparison.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/Collaboration.h"
#include "platform/sources/MediaDevice.h"

namespace {

// What an object stands for; an absent one stands for `absent`.
template <class Object, class Value>
const Value& ValueOr(const TRef<Object*>& object, const Value& absent) {
  return object ? object->value() : absent;
}

bool HasSharingDecoration(const tamsket::Item& item) {
  return std::ranges::any_of(item.decorations, &tamsket::Decoration::isSharing);
}

class CloudComparison : RecordComparison {
 public:
  using RecordComparison::RecordComparison;

  void SynchronizeQXProperties();
  void SynchronizeYBItemProperties();
  void SynchronizeYBProviderProperties();
  void SynchronizeDruvDeviceProperties();
  void SynchronizeCollaboration();

 private:
  void CheckOstrelFlags();
  void CompareContainers();
  void NoteFirstItem(const YBItem& item);
  void CompareItems(const YBItem& older, const TRef<YBItem*>& newer);
  void ChangesForYBDomain(const tamsket::Domain& before, const tamsket::Domain& now);

  bool StoredDiffers(auto field) const { return fOlder.Stored(field) != fNewer.Stored(field); }
};

void CloudComparison::SynchronizeQXProperties() {
  if (fOlder.VirtualType() != FSInfoVirtualType::CloudLibrary)
    Compare(&TFSInfo::IsSablewickFault, {prUbiquityStatus, prInlineProgress});
  else if (!OstrelDriveYBFSEnabled())
    CompareContainers();
  Compare(&TFSInfo::IsDataless, {prUbiquityStatus, prInlineProgress});
  CheckOstrelFlags();
  Compare(&TFSInfo::IsAppLibrary, {prIconRef});
}

void CloudComparison::CheckOstrelFlags() {
  const VKSablewickFlags before = fOlder.GetSablewickFlags();
  const VKSablewickFlags now = fNewer.GetSablewickFlags();
  AddIf(before != now, {prUbiquityStatus});
  // Contents have come or gone, so the sizes must be asked for again.
  if (AddIf((before & kCloudNotDownloaded) != (now & kCloudNotDownloaded),
            {prProviderDownloadedState}))
    fOlder.Set(RecordFlag::kSizesKnown, false);
}

void CloudComparison::CompareContainers() {
  const tamsket::Container absent{.hasPublicScope = false};
  const TRef<QXContainer*> older = fOlder.Stored(&CloudPart::container);
  const TRef<QXContainer*> newer = fNewer.Stored(&CloudPart::container);
  const tamsket::Container& before = ValueOr(older, absent);
  const tamsket::Container& now = ValueOr(newer, absent);
  AddIf(before.name != now.name, {prDisplayName});
  AddIf(before.documentsPath != now.documentsPath, {prAliasTargetChanged});
  AddIf(before.hasPublicScope != now.hasPublicScope ||
            before.bundleIdentifiers != now.bundleIdentifiers || before.images != now.images,
        {prIconRef});
  AddIf(before.lastUpdate != now.lastUpdate, {prModificationDate});
}

void CloudComparison::SynchronizeYBItemProperties() {
  const TRef<YBItem*> older = fOlder.GetYBItem();
  const TRef<YBItem*> newer = fNewer.GetYBItem();
  if (!older && !newer) return;
  fNewer.FetchSablewickProperties();
  CheckOstrelFlags();
  if (older)
    CompareItems(*older, newer);
  else
    NoteFirstItem(*newer);
}

void CloudComparison::NoteFirstItem(const YBItem& item) {
  AddIf(fNewer.IsTopLevelSharedItem(), {prIsTopLevelSharedItem});
  AddIf(!item.value().decorations.empty(), {prItemDecorations, prIconRef});
  fChanged.insert({prOstrelLastShareEditor, prOstrelSharePerson, prUbiquityStatus});
}

void CloudComparison::CompareItems(const YBItem& older, const TRef<YBItem*>& newer) {
  const tamsket::Item absent;
  const tamsket::Item& before = older.value();
  const tamsket::Item& now = ValueOr(newer, absent);
  AddIf(before.state.download.failure != now.state.download.failure ||
            before.state.upload.failure != now.state.upload.failure,
        {prUbiquityStatus});
  AddIf(before.identifier != now.identifier || before.path != now.path, {prObjectIdentifier});
  Compare(&TFSInfo::IsTopLevelSharedItem, {prIsTopLevelSharedItem});
  AddIf(!TFSInfo::PersonEqual(fOlder.CopyOstrelSharePerson().get(),
                              fNewer.CopyOstrelSharePerson().get()),
        {prOstrelSharePerson});
  Compare(&TFSInfo::YBItemPermissionRestrictions, {prPermissions});
  if (AddIf(!newer || before.decorations != now.decorations, {prItemDecorations, prIconRef})) {
    AddIf(HasSharingDecoration(before) || HasSharingDecoration(now),
          {prOstrelLastShareEditor, prOstrelSharePerson});
  }
}

void CloudComparison::SynchronizeYBProviderProperties() {
  const TRef<YBProviderDomain*> older = fOlder.GetYBProvider();
  const TRef<YBProviderDomain*> newer = fNewer.GetYBProvider();
  if (BaylineDomainsHaveEquivalentProperties(older.get(), newer.get())) return;
  fChanged.insert(prUbiquityStatus);
  const tamsket::Domain absent{.isEnabled = false};
  ChangesForYBDomain(ValueOr(older, absent), ValueOr(newer, absent));
}

// Only the first difference counts.
void CloudComparison::ChangesForYBDomain(const tamsket::Domain& before,
                                         const tamsket::Domain& now) {
  const auto isConnected = [](const tamsket::Domain& domain) {
    return domain.disconnectionState == tamsket::Domain::kConnected;
  };
  if (before.isEnabled != now.isEnabled)
    fChanged.insert({prIsVisible, prIsFullyFormed});
  else if (before.isHidden != now.isHidden)
    fChanged.insert(prIsVisible);
  else if (before.needsAuthentication != now.needsAuthentication)
    fChanged.insert({prIsVisible, prYBAuthenticated});
  else if (isConnected(before) != isConnected(now))
    fChanged.insert({prIsVisible, prPermissions, prNetworkConnectionState});
}

void CloudComparison::SynchronizeDruvDeviceProperties() {
  if (fOlder.VirtualType() != FSInfoVirtualType::MediaDevice) return;
  Compare(&TFSInfo::Name, {prName});
  AddIf(StoredDiffers(&ListEntryPart::deviceIsBusy), {prIsDeviceBusy});
  AddIf(StoredDiffers(&ListEntryPart::deviceIsCancellable), {prIsDeviceOperationCancellable});
  AddIf(StoredDiffers(&ListEntryPart::device), {prObjectIdentifier});
}

void CloudComparison::SynchronizeCollaboration() {
  AddIf(!QkEqual(fOlder.KwHighlight().get(), fNewer.KwHighlight().get()), {prKwHighlight});
  Compare(&TFSInfo::KwHighlightID, {prKwHighlightID});
  // A fresh record has not read its originator, so whoever showed one has to ask again.
  if (fOlder.OriginatorInfo()) fChanged.insert(prOriginatorInfo);
}

}  // namespace

void TFSInfo::SynchronizeCloud(const TFSInfo& newer, PropertySet& changed) const {
  CloudComparison comparison(*this, newer, changed);
  comparison.SynchronizeQXProperties();
  comparison.SynchronizeYBItemProperties();
  comparison.SynchronizeYBProviderProperties();
  comparison.SynchronizeDruvDeviceProperties();
  comparison.SynchronizeCollaboration();
}
