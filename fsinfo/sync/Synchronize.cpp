// Comparing a record with a fresher one of its item. Each code that is added becomes an event.
#include <optional>

#include "fsinfo/FSInfo.h"
#include "fsinfo/RecordComparison.h"
#include "platform/types/Type.h"

namespace {

using enum RecordFlag;

// A plain function, so that Compare can take it like the getters.
double OperationPercentage(const TFSInfo& record) {
  return record.Stored(&TFSInfoOverflow::operationPercentage);
}

// A record without security information and one without a list both give nullopt, so the two count
// as equal.
std::optional<PosixAccessList> AccessListOf(const TFSInfo& record) {
  const TRef<QkFileSecurityRef> security = record.CopyPermissions();
  return security ? security->accessList : std::nullopt;
}

// Compares in groups, so that SynchronizeProperties can leave out those that a record cannot have.
// Compare adds its codes when the two values differ and returns whether they did; further codes
// can then depend on that through AddIf.
class Comparison : RecordComparison {
 public:
  using RecordComparison::RecordComparison;

  void SynchronizeNames();
  void SynchronizeCatalog();
  void SynchronizePermissions();
  void SynchronizeKinds();
  void SynchronizeTags();

 private:
  void CompareSettledValues();
  void CompareIdentifiers();
};

void Comparison::SynchronizeNames() {
  Compare(&TFSInfo::Name, {prName});
  if (fOlder.VirtualType() != FSInfoVirtualType::Places)
    Compare(&TFSInfo::DisplayName, {prDisplayName});
}

// Settled values are passed over only while both records are locked. When just one is, the
// operation has begun or ended in between, and what was held back is reported at once.
void Comparison::SynchronizeCatalog() {
  // While an operation writes the item, most of its values are passing ones.
  if (!fOlder.LowLevelIsLockFile() || !fNewer.LowLevelIsLockFile()) CompareSettledValues();

  Compare(kShowsProgress, {prIsFullyFormed});
  Compare(&TFSInfo::LowLevelIsLockFile, {prIsFullyFormed});
  if (Compare(&TFSInfo::GetCreationDate, {prCreationDate}))
    AddIf(fOlder.LowLevelIsLockFile(), {prIconRef});
  Compare(OperationPercentage, {prInlineProgress});
  // Sizes are compared for items other than containers only. The data and resource parts share one
  // code.
  if (fOlder.IsContainer()) return;
  Compare(&TFSInfo::GetDataLogicalSize, {prLogicalSize});
  Compare(&TFSInfo::GetResourceLogicalSize, {prLogicalSize});
  Compare(&TFSInfo::GetDataPhysicalSize, {prPhysicalSize});
  Compare(&TFSInfo::GetResourcePhysicalSize, {prPhysicalSize});
}

void Comparison::CompareSettledValues() {
  Compare(&TFSInfo::GetType, {prType, prIconRef, prIsFullyFormed});
  Compare(&TFSInfo::GetCreator, {prCreator, prIconRef});
  if (fOlder.IsTag()) {
    Compare(&TFSInfo::GetTagIsDiscovered, {prTagIsDiscovered});
    Compare(&TFSInfo::GetTagShowInSidebar, {prTagShowsInSidebar});
    Compare(&TFSInfo::IsTagPinnedInSidebar, {prLockedInSidebar});
    Compare(&TFSInfo::GetTagCount, {prTagInstancesCount});
  }
  // A label counts as a tag, so the first one makes the item tagged.
  if (Compare(&TFSInfo::GetLabel, {prLabel}))
    AddIf(fOlder.GetLabel() == 0 || fNewer.GetLabel() == 0, {prWayfenTagAndAttrs});
  // For a package both size codes go along with a new date, without a look at the sizes
  // themselves.
  if (Compare(&TFSInfo::GetModificationDate, {prModificationDate}))
    AddIf(fOlder.IsPackage() || fNewer.IsPackage(), {prLogicalSize, prPhysicalSize});
  Compare(&TFSInfo::GetDateAddedDate, {prDateAdded});
  Compare(&TFSInfo::IsLocked, {prIsLocked, prIconRef});
  Compare(&TFSInfo::IsSystemRestrictionEffective, {prIsSystemRestricted});
  Compare(&TFSInfo::IsNoUnlinkEffective, {prIsNoUnlink});
  Compare(&TFSInfo::IsStationery, {prIsStationery});
  Compare(&TFSInfo::HasCustomIcon, {prHasCustomIcon, prIconRef});
  Compare(&TFSInfo::IsAlias, {prIsAlias});
  Compare(kCompressed, {prIsSystemCompressed});
  Compare(kVisible, {prIsVisible});
  Compare(kVolumeRoot, {prIsVolume, prIconRef});
  CompareIdentifiers();
}

// The object's number is ignored only if both records are mount triggers. A folder that became
// one, or ceased to be one, is still compared.
void Comparison::CompareIdentifiers() {
  Compare(&TFSInfo::GetVolumeIdentifier, {prObjectIdentifier});
  // The automounter makes its folders anew as it likes.
  if (!fOlder.Has(kMountTrigger) || !fNewer.Has(kMountTrigger))
    Compare(&TFSInfo::GetObjectIdentifier, {prObjectIdentifier});
}

void Comparison::SynchronizePermissions() {
  // AccessListOf loads the list if it is missing. Without this test the older record would read it
  // now and get the new state, or nothing after a rename.
  if (fOlder.Has(kPermissionsFetched)) Compare(AccessListOf, {prPermissions, prIconRef});
  Compare(&TFSInfo::GetOwner, {prOwner, prIconRef});
  Compare(&TFSInfo::GetUserGroups, {prUserGroups, prIconRef});
  Compare(&TFSInfo::GetMode, {prPermissions, prIconRef});
  Compare(&TFSInfo::GetUserAccess, {prUserAccess, prIconRef});
  if (fOlder.Has(kExtendedAccessFetched) && fOlder.IsContainer()) {
    // The newer record may not have been prepared. Unloaded flags are simply unset and would look
    // like lost access, so they are loaded before the comparison.
    if (!fNewer.Has(kExtendedAccessFetched)) fNewer.SetExtendedUserAccess();
    Compare([](const TFSInfo& record) { return record.Flags() & kExtendedAccessFlags; },
            {prUserAccess, prIconRef});
  }
}

// Only what the older record has told somebody can have changed for them.
void Comparison::SynchronizeKinds() {
  // The older record gives only what it already holds, because its path may lead elsewhere by now.
  // The newer one may read the disk. After a rename from a.txt to a.png this finds the new type.
  if (fOlder.GetZbType()) {
    TRef<ZbType*> before, now;
    fOlder.GetZbType(before, kOnlyWhatIsKnown);
    fNewer.GetZbType(now, kNoOptions);
    AddIf(!QkEqual(before.get(), now.get()), {prZbType, prTypeIdentifier});
  }
  if (fOlder.KindWithoutPlatformFetched()) {
    TString before, now;
    fOlder.GetKindWithoutPlatform(before, kOnlyWhatIsKnown);
    fNewer.GetKindWithoutPlatform(now, kNoOptions);
    AddIf(before != now, {prKindWithoutPlatform});
  }
}

// Neither side is read from disk here. The newer record must have its tags already, which
// FetchAdditionalProperties sees to when the older one has kTagsFetched.
void Comparison::SynchronizeTags() {
  const TRef<QkArrayRef> before = fOlder.CopyTagsAndAttributes(/*fetch=*/false);
  const TRef<QkArrayRef> now = fNewer.CopyTagsAndAttributes(/*fetch=*/false);
  AddIf(!QkEqual(before.get(), now.get()), {prWayfenTagAndAttrs});
}

}  // namespace

// Adds to the set what differs in the newer record, which should have gone through
// FetchAdditionalProperties before. Query hits stop after their own comparison, and virtual
// records skip the groups that need an item on disk. The set is not cleared first, so codes that
// the caller left in it make the result true as well.
bool TFSInfo::SynchronizeProperties(const TFSInfo& newer, PropertySet& changed) {
  SynchronizeQueryProperties(newer, changed);
  if (!IsQueryHit()) {
    Comparison comparison(*this, newer, changed);
    comparison.SynchronizeNames();
    comparison.SynchronizeCatalog();
    SynchronizeCloud(newer, changed);
    SynchronizeSidebar(newer, changed);
    SynchronizeVyIconAndSymbol(newer, changed);
    if (!IsVirtual()) {
      SynchronizeRivenset(newer, changed);
      comparison.SynchronizePermissions();
      comparison.SynchronizeKinds();
      SynchronizeVersions(newer, changed);
      comparison.SynchronizeTags();
    }
    if (GetNWNode()) SynchronizeNetwork(newer, changed);
  }
  // A different browser node has no code of its own and shows only in the result.
  return !changed.empty() || GetHqNode() != newer.GetHqNode();
}
