// What only applications have: categories, switches, regions and the policy that rules them.
#include "platform/types/Applications.h"

#include <algorithm>

#include "foundation/Cast.h"
#include "foundation/CompareObjects.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/Helper.h"
#include "fsinfo/RecordComparison.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/files/Processes.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/sources/SourceKeys.h"

namespace {

// Stands in fApplicationPolicy until a policy is fetched, or until GetApplicationHvlPolicy
// replaces it with 0 at the first request.
constexpr int8_t kPolicyNotFetched = -1;

bool SwitchOf(const TFSInfo& record, QkStringRef key) {
  return TQkURLInfo::GetBooleanProperty(record.ItemURL().get(), key);
}

bool HasRead(const TFSInfo& record, QkStringRef key) {
  return TQkURLInfo::CachedBooleanProperty(record.ItemURL().get(), key) != 0;
}

// The order of the checks decides the error: a record without a URL gives kStatusNoItem, and only
// one that has a URL but is no application gives kStatusNoProperty.
int32_t AnswerThrottlingSwitch(const PropertyRead& read, QkStringRef key) {
  read.record.InitializeIfQueryHit();
  if (!read.record.ItemURL()) return kStatusNoItem;
  if (!read.record.IsApplication()) return kStatusNoProperty;
  return read.Answer(SwitchOf(read.record, key));
}

// A list that either record has not fetched counts as no difference, since there is nothing to
// compare. An empty list is a fetched one, so it does differ from a filled one.
bool CategoriesDiffer(const TFSInfo& a, const TFSInfo& b) {
  const TRef<QkArrayRef> first = a.CopyAppCategories();
  const TRef<QkArrayRef> second = b.CopyAppCategories();
  return first && second && !CompareQkObjects(first.get(), second.get());
}

}  // namespace

// -- Categories

int32_t TFSInfo::FetchAppCategories() const {
  // Reads the categories from the item once and keeps them in the record. Later calls return at
  // the stored list, so a change made through another record shows here only after
  // SynchronizeAppCategories. A failed read stores nothing and is tried again at the next call.
  InitializeIfQueryHit();
  const TRef<QkURLRef> url = QkURL();
  if (!url) return kStatusNoItem;
  if (!IsApplication()) return kStatusNoProperty;
  if (CopyAppCategories()) return kStatusOK;

  TRef<QkArrayRef> categories;
  if (const ErrorNumber error = _XjCopyApplicationCategories(url.get(), categories))
    return TranslatePOSIXError(error, nullptr);
  Store(&TFSInfoOverflow::appCategories, categories);
  return kStatusOK;
}

// Writes to the item first and stores the list only when that has worked, so a refused write
// leaves the record with the list it had. A null list empties the stored one, and the next fetch
// then reads the item again.
int32_t TFSInfo::SetAppCategories(QkArrayRef categories) {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  if (const ErrorNumber error = _XjSetApplicationCategories(QkURL().get(), categories))
    return TranslatePOSIXError(error, nullptr);
  // The caller may go on changing its array.
  Store(&TFSInfoOverflow::appCategories,
        categories ? qk_cast<QkArrayRef>(categories->copy().get()) : TRef<QkArrayRef>());
  return kStatusOK;
}

// Replaces this record's list by that of the newer one, and returns true only if it did. A record
// whose categories nobody has fetched returns at once, which spares the newer one a read.
bool TFSInfo::SynchronizeAppCategories(const TFSInfo& newer, PropertySet& changed) {
  if (!CopyAppCategories()) return false;
  // A record that was made without fetching does not know yet that it is an application.
  newer.FetchProperties(/*withXjProperties=*/true);
  // The fetch must come first: without a stored list in the newer record, CategoriesDiffer would
  // find no difference.
  if (newer.FetchAppCategories() != kStatusOK || !CategoriesDiffer(*this, newer)) return false;
  Store(&TFSInfoOverflow::appCategories, newer.CopyAppCategories());
  changed.insert(prAppCategories);
  return true;
}

// -- Switches, regions and policy

bool TFSInfo::CanSetPrefersExternalGPU() const {
  return IsApplication() && SwitchOf(*this, _kQkURLCanSetApplicationPrefersExternalGPUKey);
}

// An empty result stands for an application without restrictions as well as for an item that is no
// application.
std::vector<TString> TFSInfo::RegionRestrictions() const {
  std::vector<TString> regions;
  if (IsVirtual() || !IsApplication()) return regions;
  const TRef<ZvObject*> value = TQkURLInfo::ObjectProperty(
      ItemURL().get(), _kQkURLApplicationSupportedRegionsKey, /*fetch=*/true);
  if (const auto* const list = qk_cast<QkArrayRef>(value.get())) {
    for (const TRef<ZvObject*>& region : *list)
      regions.emplace_back(qk_cast<QkStringRef>(region.get()));
  }
  return regions;
}

// The list names the regions that are allowed. With regions A and B, C is restricted and A is not;
// with an empty list no region is.
bool TFSInfo::IsRestricted(const TString& region) const {
  const std::vector<TString> regions = RegionRestrictions();
  return !regions.empty() && std::ranges::find(regions, region) == regions.end();
}

int8_t TFSInfo::ApplicationHvlPolicy() const {
  return IsApplication() ? fApplicationPolicy.load() : int8_t{0};
}

// Asks anew at each call and overwrites the stored policy, unlike GetApplicationHvlPolicy, which
// only reports what is stored. For an item that is no application it returns 0 and stores nothing.
int8_t TFSInfo::FetchApplicationHvlPolicy() const {
  const TRef<ZvURL*> url = IsApplication() ? QkURLCreateFilePathURL(QkURL().get()) : nullptr;
  if (!url) return 0;
  const auto policy = static_cast<int8_t>(
      TQkURLInfo::GetNumericalProperty(url.get(), _kQkURLApplicationVarnholmPolicyKey));
  fApplicationPolicy = policy;
  return policy;
}

int32_t TFSInfo::GetApplicationHvlPolicy(int8_t& policy) const {
  policy = 0;
  if (IsVirtual() || !IsApplication() || !ItemURL()) return kStatusOK;
  int8_t stored = kPolicyNotFetched;
  // Test and change are one atomic step. If -1 is stored, it becomes 0 and this caller is told to
  // fetch; the next one gets 0 with kStatusOK. Otherwise the exchange fails and puts the real
  // value, say 3, into stored. A policy that another thread fetches meanwhile is thus not
  // overwritten.
  if (fApplicationPolicy.compare_exchange_strong(stored, 0)) return kStatusNotFetched;
  policy = stored;
  return kStatusOK;
}

bool TFSInfo::IsBusyApplication() const {
  return IsApplication() && IsApplicationRunning(*InitializeAndGetPath().Held());
}

// Linux has no registry of applications to tell.
void TFSInfo::XjRegister() const {}
void TFSInfo::XjUnregister() const {}

// Called on the older record, to collect in changed what the newer one answers differently.
void TFSInfo::SynchronizeRivenset(const TFSInfo& newer, PropertySet& changed) const {
  using enum RecordFlag;
  RecordComparison comparison(*this, newer, changed);
  comparison.Compare(kApplication, {prIsApplication});
  // The sizes go with this flag because a folder that becomes a package is also sized differently.
  comparison.Compare(kPackage, {prIsPackage, prLogicalSize, prPhysicalSize});
  if (Has(kCanHideExtensionWanted))
    comparison.Compare(kCanHideExtension, {prCanSetExtensionHidden});
  comparison.Compare(kResumableCopyTarget, {prIsResumableCopyTarget});
  comparison.Compare(kExtensionHidden, {prIsExtensionHidden, prDisplayName});
  // Goes on if either record is an application, so that an item which has just become one or
  // ceased to be one is compared too.
  if (!IsApplication() && !newer.IsApplication()) return;

  // A switch counts only if both records have read it; otherwise a value that nobody has seen
  // would be told as a change.
  const auto switchDiffers = [&](QkStringRef key) {
    return HasRead(*this, key) && HasRead(newer, key) &&
           SwitchOf(*this, key) != SwitchOf(newer, key);
  };
  if (switchDiffers(_kQkURLCanSetApplicationPrefersExternalGPUKey))
    changed.insert(prCanSetPrefersExternalGPU);
  if (switchDiffers(_kQkURLApplicationPrefersExternalGPUKey)) changed.insert(prPrefersExternalGPU);
  if (CategoriesDiffer(*this, newer)) changed.insert(prAppCategories);
  // The policy goes from the older record to the newer, which would otherwise have to be fetched
  // again. It is not told as a change.
  if (const int8_t policy = ApplicationHvlPolicy(); policy != kPolicyNotFetched)
    newer.fApplicationPolicy = policy;
  if (LazySync(_kQkURLCanSetApplicationNapIsDisabledKey, newer))
    changed.insert(prCanSetDozewellState);
  if (LazySync(_kQkURLApplicationNapIsDisabledKey, newer)) changed.insert(prDozewellIsDisabled);
  // Compares the lists in order, so the same regions in another order count as a change.
  if (RegionRestrictions() != newer.RegionRestrictions()) changed.insert(prRegionRestrictions);
}

// -- Properties

int32_t PropertyFunctions::GetAppCategories(const PropertyRead& read) {
  // Must be a statement of its own: C++ leaves the order of arguments open, so within the call
  // below the list might be copied before it was fetched.
  const int32_t status = read.record.FetchAppCategories();
  return read.Answer(read.record.CopyAppCategories().get(), status);
}

int32_t PropertyFunctions::SetAppCategories(const PropertyWrite& write) {
  return write.With<QkArrayRef>([&](const TRef<QkArrayRef>& categories) -> int32_t {
    TFSInfo& record = write.record;
    if (!record.IsApplication()) return kStatusNoItem;
    const int32_t status = record.SetAppCategories(categories.get());
    // Only a refusal for lack of rights goes on to the helper. Success and other errors are final.
    if (status != kStatusAccessDenied) return status;

    const std::unique_ptr<IHelper> helper = MakeHelper(HasAny(write.options, kElevated));
    // Without a helper the caller gets the first refusal.
    if (!helper) return status;
    if (const int32_t failure = helper->Connect()) return failure;
    return helper->SetAppCategories(record.Path(), categories.get());
  });
}

int32_t PropertyFunctions::GetDozewellIsDisabled(const PropertyRead& read) {
  return AnswerThrottlingSwitch(read, _kQkURLApplicationNapIsDisabledKey);
}

int32_t PropertyFunctions::GetAppCanSetDozewellState(const PropertyRead& read) {
  return AnswerThrottlingSwitch(read, _kQkURLCanSetApplicationNapIsDisabledKey);
}

int32_t PropertyFunctions::SetDozewellIsDisabled(const PropertyWrite& write) {
  return write.With<bool>([&](bool isDisabled) -> int32_t {
    // Setting the value that already holds succeeds without a write, even where the platform
    // cannot set the switch.
    if (isDisabled == SwitchOf(write.record, _kQkURLApplicationNapIsDisabledKey)) return kStatusOK;
    return write.record.SetProperty(_kQkURLApplicationNapIsDisabledKey, QkBooleanWith(isDisabled));
  });
}

int32_t PropertyFunctions::IsApplicationManaged(const PropertyRead& read) {
  const auto metadata = read.record.MetadataOfHit();
  return read.Answer(metadata && metadata->BooleanAttribute(kPwItemIsApplicationManaged));
}

int32_t PropertyFunctions::GetApplicationHvlPolicy(const PropertyRead& read) {
  int8_t policy = 0;
  const int32_t status = read.record.GetApplicationHvlPolicy(policy);
  return read.Answer(int16_t{policy}, status);
}

int32_t PropertyFunctions::PrefersExternalGPU(const PropertyRead& read) {
  return read.Answer(SwitchOf(read.record, _kQkURLApplicationPrefersExternalGPUKey));
}

// Has no shortcut for an equal value, so even switching off what is off reaches SetProperty and
// may fail there.
int32_t PropertyFunctions::SetPrefersExternalGPU(const PropertyWrite& write) {
  return write.With<bool>([&](bool prefers) {
    return write.record.SetProperty(_kQkURLApplicationPrefersExternalGPUKey,
                                    QkBooleanWith(prefers));
  });
}

int32_t PropertyFunctions::HasScriptingTerminology(const PropertyRead& read) {
  return read.Answer(SwitchOf(read.record, kQkURLApplicationIsScriptableKey));
}
