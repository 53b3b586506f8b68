// A record loads its costly values only when somebody asks. Before a fresh record is compared with
// an older one it loads what that had, or all of it would seem to have changed.
#include "foundation/CompareObjects.h"
#include "fsinfo/FSInfo.h"
#include "platform/types/Applications.h"

namespace {

using enum RecordFlag;

// The groups of values that a record loads on request.
enum FSInfoSyncMask : uint32_t {
  // One bit each, so that groups combine: versions and tags together are 0x4 | 0x80 = 0x84.
  kSyncIcon = 0x1,
  kSyncKind = 0x2,
  kSyncVersions = 0x4,
  kSyncAppCategories = 0x8,
  kSyncExtendedAccess = 0x10,
  kSyncPermissions = 0x20,
  kSyncMetadata = 0x40,
  kSyncTags = 0x80,
  kSyncCloudState = 0x100,
  kSyncType = 0x200,
  kSyncExternalGPU = 0x400,
  kSyncProviderItem = 0x800,
};

// Looks only into the URL's cache, since a real read would load the very value whose presence is
// being tested. Either key is enough.
bool KnowsExternalGPUPreference(const TFSInfo& record) {
  const TRef<QkURLRef> url = record.ItemURL();
  return _QkURLCopyResourcePropertyForKeyFromCache(url.get(),
                                                   _kQkURLCanSetApplicationPrefersExternalGPUKey) ||
         _QkURLCopyResourcePropertyForKeyFromCache(url.get(),
                                                   _kQkURLApplicationPrefersExternalGPUKey);
}

// Decides what to load without loading it. The fresh record must have its basic properties by now,
// as its flags are read here.
uint32_t GroupsToFetch(const TFSInfo& fresh, const TFSInfo& older, bool withProvider) {
  uint32_t mask = 0;
  // An item in progress gets its icon even if the older record had none.
  if (older.CopyIconRef() || fresh.Has(kShowsProgress)) mask |= kSyncIcon;
  if (fresh.GetZbType()) mask |= kSyncType;
  if (!fresh.LocalizedTypeDescription().IsEmpty()) mask |= kSyncKind;
  if (older.Has(kVersionsFetched)) mask |= kSyncVersions;
  if (KnowsExternalGPUPreference(older)) mask |= kSyncExternalGPU;
  if (older.CopyAppCategories()) mask |= kSyncAppCategories;
  if (older.Has(kPermissionsFetched)) mask |= kSyncPermissions;
  // The same condition guards the comparison in SynchronizePermissions, so for other items the
  // value would be loaded for nothing.
  if (older.Has(kExtendedAccessFetched) && older.IsContainer()) mask |= kSyncExtendedAccess;
  if (!older.IsQueryHit() && older.MetadataRecord()) mask |= kSyncMetadata;
  if (older.Has(kTagsFetched)) mask |= kSyncTags;
  if (!HasAny(older.GetSablewickFlags(), kCloudUnknown)) mask |= kSyncCloudState;
  if (withProvider && older.GetYBItem()) mask |= kSyncProviderItem;
  return mask;
}

// The record keeps what is read here. A group that fails to load is simply absent.
void Fetch(const TFSInfo& fresh, const TFSInfo& older, uint32_t mask) {
  // The local variables only satisfy the getters' signatures and are dropped; the calls are made
  // for what the record stores.
  if (mask & kSyncIcon) {
    TRef<IconRef> icon;
    bool changed = false;
    fresh.CopyIconRef(kNoOptions, icon, changed);
  }
  if (TString kind; mask & kSyncKind) fresh.GetKindWithoutPlatform(kind, kNoOptions);
  if (TRef<ZbType*> type; mask & kSyncType) fresh.GetZbType(type, kNoOptions);
  // Both keys are read, since KnowsExternalGPUPreference accepts either as a sign that the older
  // record was asked.
  if (TRef<ZvObject*> value; mask & kSyncExternalGPU) {
    fresh.CanSetPrefersExternalGPU();
    QkURLCopyResourcePropertyForKey(fresh.ItemURL().get(), _kQkURLApplicationPrefersExternalGPUKey,
                                    value);
  }
  if (mask & kSyncVersions) fresh.FetchVersionMetaData(kFetchSynchronously);
  if (mask & kSyncAppCategories) fresh.FetchAppCategories();
  if (mask & kSyncPermissions) fresh.CopyPermissions();
  if (mask & kSyncExtendedAccess) fresh.SetExtendedUserAccess();
  if (mask & kSyncTags) fresh.CopyTagsAndAttributes(/*fetch=*/true);
  if (mask & kSyncMetadata) fresh.FetchMetadataOf(older);
  if (mask & kSyncProviderItem) fresh.FetchProviderOf(older);
  // Either group needs these properties. With both bits set they are fetched once, after the
  // provider item.
  if (mask & (kSyncCloudState | kSyncProviderItem)) fresh.FetchSablewickProperties();
}

}  // namespace

int32_t TFSInfo::FetchAdditionalProperties(const TFSInfo& older, bool withProvider) const {
  if (IsQueryHit() || fVirtualType == FSInfoVirtualType::ProviderDomain) return kStatusOK;
  // This has to come before GroupsToFetch, which looks at this record's own values, such as
  // kShowsProgress.
  FetchProperties(/*withXjProperties=*/true);
  FetchEnumeratorProperties();

  const uint32_t mask = GroupsToFetch(*this, older, withProvider);
  // Tested before the URL, so a record without one still succeeds when nothing more is wanted.
  if (mask == 0) return kStatusOK;
  if (!ItemURL()) return kStatusNoItem;
  Fetch(*this, older, mask);
  return kStatusOK;
}

// Tells whether a value that this record's URL has cached differs from what the newer one reads.
// If it was never read, nobody can hold an outdated copy, so the answer is false. A value that can
// no longer be read counts as changed.
bool TFSInfo::LazySync(QkStringRef key, const TFSInfo& newer) const {
  if (IsVirtual()) return false;
  const TRef<ZvObject*> known = _QkURLCopyResourcePropertyForKeyFromCache(ItemURL().get(), key);
  if (!known) return false;
  TRef<ZvObject*> value;
  QkURLCopyResourcePropertyForKey(newer.ItemURL().get(), key, value);
  return !value || !CompareQkObjects(known.get(), value.get());
}
