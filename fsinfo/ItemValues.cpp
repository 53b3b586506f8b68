// Reading and writing the values of the item's URL, and the keys that listings read ahead.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/items/ItemChanges.h"
#include "platform/types/Applications.h"

std::optional<_QkURLFilePropertyValues> TFSInfo::ReadValue(ResourceValue value) const {
  const TRef<QkURLRef> url = ItemURL();
  if (!_QkURLIsFileURL(url.get())) return std::nullopt;
  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  TQkURLInfo::CopyPropertyValues(url.get(), value, returned, &values);
  return returned & value ? std::optional(std::move(values)) : std::nullopt;
}

uint64_t TFSInfo::GetObjectIdentifier() const {
  const auto values = ReadValue(kResourceValueFile);
  return values ? values->file : 0;
}

uint64_t TFSInfo::GetVolumeIdentifier() const {
  const auto values = ReadValue(kResourceValueVolume);
  return values ? values->volume : 0;
}

bool TFSInfo::IsDataless() const {
  return TQkURLInfo::GetBooleanProperty(ItemURL().get(), _kQkURLIsSystemDatalessFaultKey);
}

bool TFSInfo::IsDatalessNow() const {
  return ::IsDatalessNow(ItemURL().get());
}

int32_t TFSInfo::SetProperty(QkStringRef key, QkTypeRef value) const {
  if (!QkURL()) return kStatusNoItem;
  if (!value) return kStatusNoValue;
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  ItemChanges changes;
  const ErrorNumber error = changes.add(ResourceKeyNamed(key), value);
  return TranslatePOSIXError(error ? error : changes.apply(item), nullptr);
}

int32_t TFSInfo::SetTimeProperty(QkStringRef key, QkAbsoluteTime time) const {
  return SetProperty(key, ZvDate::with(time).get());
}

// -- Keys. The arrays live as long as the process.

QkArrayRef TFSInfo::IterationInfoPropertyKeys() {
  static const QkArrayRef keys = ZvArray::with({kQkURLNameKey,
                                                _kQkURLVolumeRefNumKey,
                                                _kQkURLFileIDKey,
                                                _kQkURLFileSizeOfResourceForkKey,
                                                _kQkURLFileAllocatedSizeOfResourceForkKey,
                                                _kQkURLWayfenInfoKey,
                                                _kQkURLIsCompressedKey,
                                                kQkURLFileSizeKey,
                                                kQkURLFileAllocatedSizeKey,
                                                kQkURLCreationDateKey,
                                                kQkURLContentModificationDateKey,
                                                kQkURLAddedToDirectoryDateKey,
                                                kQkURLAttributeModificationDateKey,
                                                kQkURLLabelNumberKey,
                                                kQkURLLinkCountKey,
                                                kQkURLHasHiddenExtensionKey,
                                                kQkURLIsVolumeKey,
                                                kQkURLIsHiddenKey,
                                                kQkURLIsUserImmutableKey,
                                                kQkURLIsSystemImmutableKey,
                                                _kQkURLIsRestrictedKey,
                                                kQkURLIsSymbolicLinkKey,
                                                kQkURLIsDirectoryKey,
                                                kQkURLIsRegularFileKey,
                                                kQkURLIsAliasFileKey,
                                                kQkURLIsReadableKey,
                                                kQkURLIsWritableKey,
                                                kQkURLIsExecutableKey,
                                                _kQkURLParentDirectoryIsVolumeRootKey,
                                                _kQkURLIsSystemFirmlinkKey,
                                                _kQkURLIsSystemDatalessFaultKey,
                                                _kQkURLFileFlagsKey,
                                                kQkURLVolumeIsLocalKey})
                                     .detach();
  return keys;
}

QkArrayRef TFSInfo::XjPropertyKeys() {
  static const QkArrayRef keys =
      ZvArray::with({kQkURLLocalizedNameKey, kQkURLIsApplicationKey, kQkURLIsPackageKey,
                     _kQkURLCanSetHiddenExtensionKey, kQkURLApplicationIsScriptableKey,
                     _kQkURLApplicationPrefersExternalGPUKey,
                     _kQkURLCanSetApplicationPrefersExternalGPUKey,
                     _kQkURLApplicationHasSupportedFormatKey, _kQkURLApplicationSupportedRegionsKey,
                     _kQkURLApplicationIsPlaceholderKey})
          .detach();
  return keys;
}

QkArrayRef TFSInfo::IterationFullSetOfPropertyKeys() {
  static const QkArrayRef keys = [] {
    std::vector<TRef<ZvObject*>> all;
    for (const QkArrayRef some : {IterationInfoPropertyKeys(), XjPropertyKeys()})
      all.insert(all.end(), some->begin(), some->end());
    return ZvArray::with(std::move(all)).detach();
  }();
  return keys;
}
