#include "fsinfo/cloud/CloudValues.h"

#include "foundation/Cast.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/sources/CloudAccounts.h"

namespace {

TRef<QkDateRef> DateOfDocuments(const TFSInfo& library, QkStringRef key) {
  const TRef<QkURLRef> documents = library.Stored(&CloudPart::libraryURL);
  return qk_cast<QkDateRef>(TQkURLInfo::ObjectProperty(documents.get(), key, /*fetch=*/true).get());
}

TRef<QkDateRef> LastChangeInCloud(const TFSInfo& library) {
  if (OstrelDriveYBFSEnabled()) {
    const TRef<YBItem*> item = library.GetYBItem();
    return item ? item->contentModificationDate() : nullptr;
  }
  const TRef<QXContainer*> container = library.Stored(&CloudPart::container);
  return container ? container->lastServerUpdate() : nullptr;
}

QkAbsoluteTime TimeOf(const TRef<QkDateRef>& date) {
  return date ? date->absoluteTime() : kMissingDate;
}

}  // namespace

QkAbsoluteTime LibraryCreationDate(const TFSInfo& library) {
  return TimeOf(DateOfDocuments(library, kQkURLCreationDateKey));
}

QkAbsoluteTime LibraryModificationDate(const TFSInfo& library) {
  const TRef<QkDateRef> date = DateOfDocuments(library, kQkURLContentModificationDateKey);
  return TimeOf(date ? date : LastChangeInCloud(library));
}

int64_t DocumentSizeOf(const YBItem& item) {
  return item.documentSize().value_or(kSizeUnavailable);
}

std::optional<int64_t> LogicalSizeFromProvider(const TFSInfo& record) {
  const TRef<YBItem*> item = record.GetYBItem();
  if (!item) return std::nullopt;
  const bool isDownloaded =
      record.IsContainer() ? item->isRecursivelyDownloaded() : item->isDownloaded();
  const bool isDocument = !record.IsContainer() || record.IsPackage();
  if (!isDownloaded && isDocument && !IsLegacyOstrelDrive(item->providerDomainID())) {
    record.Set(RecordFlag::kSizesKnown);
    return DocumentSizeOf(*item);
  }
  if (record.IsContainer() && record.IsDataless()) return kSizeUnavailable;
  return std::nullopt;
}

bool IsItemOfCloudDrive(const TFSInfo& record) {
  const TRef<YBItem*> item = record.GetYBItem();
  return item && IsOstrelDriveDomainID(item->providerDomainID());
}

TRef<QkURLRef> StorageURLOf(const TFSInfo& record) {
  const TRef<YBProviderDomain*> domain = record.GetYBProvider();
  return domain ? domain->rootURL() : nullptr;
}
