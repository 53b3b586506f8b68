// The provider item and the domain that a record keeps, and what they forbid.
#include "fsinfo/cloud/ProviderItems.h"

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/coordination/FileCoordinator.h"
#include "platform/items/Placeholder.h"
#include "tamsket/Permissions.h"

namespace {

// Withheld as one group, both when nothing may be imported and when a file may not be written.
constexpr uint32_t kAddingItems =
    kPermissionAddFiles | kPermissionAddFolders | kPermissionAddFilesAndFolders;

// What the user may not do with an item that is not eligible for an action.
constexpr struct {
  uint32_t action;
  uint32_t permissions;
} kPermissionsOfActions[] = {
    {YBActionImportHere, kAddingItems},
    {YBActionReparent, kPermissionMove},
    {YBActionCopy, kPermissionRead},
    {YBActionRename, kPermissionRename},
    {YBActionDelete, kPermissionDelete},
    {YBActionTrash, kPermissionTrash},
    {YBActionUntrash, kPermissionPutBack},
    {YBActionTag, kPermissionTag},
    {YBActionModifyFlags, kPermissionChangePermissions},
};

bool IsDetachedRoot(const YBItem& item) {
  return TDetachedSyncRoots::IsDetached(item.fileURL().get());
}

// A lookup that failed is logged as an error; one that merely found no domain is logged at the
// default level.
void LogMissingDomain(const YBItem* item, QkErrorRef error) {
  if (!LogWithVantlogEnabled()) return;
  if (error) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "Failed to find provider for item %{public}@ with error:%{public}@", item, error);
  } else {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Default,
               "Unable to find provider for item %{public}@", item);
  }
}

// A root stays one only while its provider still says so.
void CopyYBItemIfNeeded(const TFSInfo& fresh, const TFSInfo& older, YBItem& item) {
  // A former detached root loses its item as soon as it is no longer registered as detached.
  // Ordinary items, and roots whose older record has a domain, go straight to SetYBItem.
  if (older.Stored(&CloudPart::isDetachedRoot)) {
    if (!IsDetachedRoot(item)) return;
  } else if (item.isRootContainer() && !older.GetYBProvider()) {
    // Null makes UpdateBayline look for a domain by the record's own URL. A root that lies in no
    // domain is not carried over.
    fresh.UpdateBayline(nullptr);
    if (!fresh.GetYBProvider()) {
      if (LogWithVantlogEnabled()) {
        LogMessage(TLogCategory::YBProvider, QkLogLevel::Debug,
                   "Removing provider and ybItem from info object %@", &item);
      }
      return;
    }
  }
  fresh.SetYBItem(&item);
}

}  // namespace

TRef<YBItem*> ProviderItemInUse(const TFSInfo& record) {
  return UseBaylineFramework() ? record.GetYBItem() : nullptr;
}

TRef<QkURLRef> CopyURLForYBItem(const YBItem* item, bool createPlaceholder) {
  YBItemManager* const manager = YBItemManagerInstance();
  if (!item || !manager) return nullptr;
  // A place that exists is returned without asking the manager. Without one, only
  // createPlaceholder lets the call go on.
  if (TRef<ZvURL*> url = item->fileURL(); url || !createPlaceholder) return url;

  const TRef<ZvURL*> url = manager->URLForItem(*item, /*creatingPlaceholderIfMissing=*/true);
  // Only a URL that promises a physical file elsewhere needs the read.
  if (_QkURLPromiseCopyPhysicalURL(url.get())) {
    // The read turns a placeholder file into the item. If it fails, the URL is still the item's.
    ZvFileCoordinator::make()->coordinateReadingWithinLimit(url.get());
  }
  return url;
}

// An ordinary item, or null, is simply stored, and the domain fields stay as they are. A root or a
// detached root needs a domain: if none is found, the item is cleared rather than left from
// before.
void TFSInfo::SetYBItem(YBItem* item) const {
  if (!UseBaylineFramework()) return;
  const bool isRoot = item && item->isRootContainer();
  // Only containers that are not roots themselves are looked up among the detached roots.
  const bool isDetached = item && !isRoot && IsContainer() && IsDetachedRoot(*item);
  if (!isRoot && !isDetached) {
    Store(&CloudPart::item, item);
    return;
  }

  TRef<QkErrorRef> error;
  const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForItem(item, &error);
  if (!domain) {
    if (isDetached) LogMissingDomain(item, error.get());
    Store(&CloudPart::item, nullptr);
    return;
  }
  // The item comes last, so that whoever finds it also finds its domain.
  Store(&CloudPart::domain, domain);
  Store(&CloudPart::isDetachedRoot, isDetached);
  Store(&CloudPart::item, item);
  // A detached root keeps its own name, such as "Desktop", while a root takes that of its domain,
  // such as "My Box".
  if (isRoot) SetDisplayName(ProviderDisplayName(*domain));
}

// With null the domain is looked up by URL, and finding none clears the one stored before.
void TFSInfo::UpdateBayline(YBProviderDomain* domain) const {
  Store(&CloudPart::domain,
        domain ? TRef(domain) : YBProviderDomain::providerDomainForURL(QkURL().get()));
}

// Carries the provider state of an older record over to this one, without replacing an item that
// is already here.
void TFSInfo::FetchProviderOf(const TFSInfo& older) const {
  if (!UseBaylineFramework()) return;
  if (const TRef<YBItem*> item = older.GetYBItem(); item && !GetYBItem())
    CopyYBItemIfNeeded(*this, older, *item);

  // The domain is carried over by itself only if it keeps its items while disconnected. This has
  // to follow the step for the item, which may already have given the record an item or a domain.
  const TRef<YBProviderDomain*> domain = older.GetYBProvider();
  if (domain && domain->disconnectionState() == tamsket::Domain::kDisconnectedKeepingItems &&
      !GetYBItem() && !GetYBProvider())
    UpdateBayline(domain.get());
}

// Collects the forbidden permissions as bits. 0 means that nothing is forbidden, and is also the
// answer without an item or a manager.
uint32_t TFSInfo::YBItemPermissionRestrictions() const {
  const TRef<YBItem*> item = GetYBItem();
  const YBItemManager* const manager = item ? YBItemManagerInstance() : nullptr;
  if (!manager) return 0;

  const uint32_t eligible = manager->eligibleActionsForItems({item.get()});
  uint32_t forbidden = 0;
  for (const auto& [action, permissions] : kPermissionsOfActions) {
    // Each missing action adds its permissions: an item that lacks only YBActionTrash gets
    // kPermissionTrash here.
    if (!(eligible & action)) forbidden |= permissions;
  }
  const bool mayRead = item->capabilities() & tamsket::Item::kAllowsReading;
  const bool mayWrite = item->capabilities() & tamsket::Item::kAllowsWriting;
  if (!mayRead) forbidden |= kPermissionBrowse | kPermissionListContent;
  // Writing to a folder means adding to it, so the import action decides and the writing
  // capability is not consulted. For a file the two capabilities decide.
  if (IsContainer()) {
    if (!(eligible & YBActionImportHere)) forbidden |= kPermissionWriteData;
  } else {
    if (!mayRead) forbidden |= kPermissionRead;
    if (!mayWrite) forbidden |= kPermissionWriteData | kAddingItems;
  }
  return forbidden;
}

int32_t PropertyFunctions::GetItemDecorations(const PropertyRead& read) {
  const TRef<YBItem*> item = read.record.GetYBItem();
  // Without an item the answer is a null array, not an empty one.
  const TRef<ZvArray*> decorations = item ? item->decorations() : nullptr;
  return read.Answer<QkArrayRef>(decorations.get());
}
