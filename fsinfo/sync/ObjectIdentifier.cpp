// The text by which clients and folder stores know an item again.
#include <string>

#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "platform/items/URLText.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

// A domain's record has no provider item until its root was fetched, and keeps its identifier then.
TString DomainIdentifier(const TFSInfo& record) {
  if (const TRef<YBItem*> item = record.GetYBItem()) return item->providerDomainID();
  const TRef<YBProviderDomain*> domain = record.GetYBProvider();
  return domain ? TString(domain->identifier()) : TString();
}

// The entry's URL without its scheme.
TString BookmarkSpecifier(const TFileListItem& entry) {
  const TRef<QkURLRef> url = TFileListItem::BookmarkURL(entry.Item());
  return url ? TString(url->resourceSpecifier()) : TString();
}

}  // namespace

TString TFSInfo::ObjectIdentifier() const {
  if (fVirtualType == FSInfoVirtualType::MediaDevice) {
    const TRef<DruvDevice*> device = GetDruvDevice();
    return device ? TString(device->deviceIdentifier()) : TString();
  }
  if (fVirtualType == FSInfoVirtualType::ProviderDomain)
    return EncodedURLHost(DomainIdentifier(*this).Utf8());

  if (const std::shared_ptr<TFileListItem> entry = GetFileListItem()) {
    if (Has(RecordFlag::kTargetIsMediaDevice)) return BookmarkSpecifier(*entry);
    if (entry->IsOstrelProviderEntry() && !entry->BundleID().IsEmpty()) return entry->BundleID();
    if (Has(RecordFlag::kTargetIsProvider)) return BookmarkSpecifier(*entry);
  }
  return std::to_string(GetVolumeIdentifier()) + '.' + std::to_string(GetObjectIdentifier());
}
