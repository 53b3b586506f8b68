// The lock and the hidden extension of a record's item.
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/RecordRoute.h"

int32_t TFSInfo::SetIsExtensionHidden(bool hidden) {
  // A record without this flag reports success and leaves its item alone.
  if (!Has(RecordFlag::kCanHideExtension)) return kStatusOK;
  return SetProperty(kQkURLHasHiddenExtensionKey, QkBooleanWith(hidden));
}

int32_t TFSInfo::SetIsUserLocked(bool locked) {
  if (!QkURL()) return kStatusNoItem;
  TQkURLInfo item;
  if (BindToItemOf(*this, item) != kStatusOK || item.SetIsUserLocked(locked) != kStatusOK)
    return kStatusIOError;
  // The flag follows only once the item has changed, so a failure leaves the record as it was.
  Set(RecordFlag::kUserLocked, locked);
  return kStatusOK;
}
