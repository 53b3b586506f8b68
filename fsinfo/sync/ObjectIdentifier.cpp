// The text by which clients and folder stores know an item again.
#include <string>

#include "fsinfo/FSInfo.h"
#include "platform/items/Bookmark.h"
#include "platform/items/URLText.h"
#include "platform/lists/SharedFileList.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

TString AsString(const TRef<ZvObject*>& value) {
  if (!value || value->typeID() != kQkTypeString) return {};
  return static_cast<QkStringRef>(value.get());
}

// A domain's record has no provider item until its root was fetched, and keeps its identifier then.
TString DomainIdentifier(const TFSInfo& record) {
  if (const TRef<YBItem*> item = record.GetYBItem()) return item->providerDomainID();
  const TRef<YBProviderDomain*> domain = record.GetYBProvider();
  return domain ? TString(domain->identifier()) : TString();
}

// The entry's URL without its scheme.
TString BookmarkSpecifier(XjSharedFileListItemRef entry) {
  const TRef<QkDataRef> bookmark = XjSharedFileListItemCopyBookmarkData(entry);
  if (!bookmark) return {};
  const TString text = AsString(
      QkURLCopyResourcePropertyForKeyFromBookmarkData(_kQkURLBookmarkURLStringKey, bookmark.get()));
  const TRef<ZvURL*> url = ZvURL::withString(text.Held());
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

  if (const TRef<XjSharedFileListItemRef> entry =
          GetFileListItem() ? CopyXjSharedFileListItemRef() : nullptr) {
    if (Has(RecordFlag::kTargetIsMediaDevice)) return BookmarkSpecifier(entry.get());
    if (IsOstrelProviderEntry()) {
      TString bundle =
          AsString(XjSharedFileListItemCopyProperty(entry.get(), kXjSharedFileListItemBundleID));
      if (!bundle.IsEmpty()) return bundle;
    }
    if (Has(RecordFlag::kTargetIsProvider)) return BookmarkSpecifier(entry.get());
  }
  return std::to_string(GetVolumeIdentifier()) + '.' + std::to_string(GetObjectIdentifier());
}
