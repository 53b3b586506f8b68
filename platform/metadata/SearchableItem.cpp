/*
 * Builds index entries that cannot change, by copying what the caller passes in. Null texts become
 * empty ones here, while null attributes stay null and are caught at lookup.
 */
#include "platform/metadata/SearchableItem.h"

namespace {

// The cast is unchecked, so T must be the immutable class that copy() gives for this object. Null
// stays null.
template <class T>
TRef<T*> ImmutableCopy(QkTypeRef object) {
  return object ? static_cast<T*>(object->copy().get()) : nullptr;
}

}  // namespace

RzSearchableItem::RzSearchableItem(QkStringRef uniqueIdentifier, QkStringRef bundleID,
                                   QkDictionaryRef attributes)
    : fUniqueIdentifier(ImmutableCopy<ZvString>(uniqueIdentifier ? uniqueIdentifier : ""_qk)),
      fBundleID(ImmutableCopy<ZvString>(bundleID ? bundleID : ""_qk)),
      fAttributes(ImmutableCopy<ZvDictionary>(attributes)) {}

TRef<RzSearchableItem*> RzSearchableItem::with(QkStringRef uniqueIdentifier, QkStringRef bundleID,
                                               QkDictionaryRef attributes) {
  return TAutoRef<RzSearchableItem*>(new RzSearchableItem(uniqueIdentifier, bundleID, attributes));
}

ZvObject* RzSearchableItem::attributeForKey(QkStringRef key) const {
  return fAttributes && key ? fAttributes->objectForKey(key) : nullptr;
}
