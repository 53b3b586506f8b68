// An entry of the search index that is not a file, such as an invitation to a shared document. It
// never changes, and any thread may read it.
#pragma once

#include "platform/objects/Collections.h"

class RzSearchableItem final : public ZvObject {
 public:
  // The attributes go by the names of MetadataKeys.h. Null stands for empty in every argument.
  static TRef<RzSearchableItem*> with(QkStringRef uniqueIdentifier, QkStringRef bundleID,
                                      QkDictionaryRef attributes);

  // Never null. An identifier is unique among the entries of one bundle.
  ZvString* uniqueIdentifier() const { return fUniqueIdentifier.get(); }
  ZvString* bundleID() const { return fBundleID.get(); }
  ZvObject* attributeForKey(QkStringRef key) const;  // null when absent

 private:
  RzSearchableItem(QkStringRef uniqueIdentifier, QkStringRef bundleID, QkDictionaryRef attributes);

  const TRef<ZvString*> fUniqueIdentifier;
  const TRef<ZvString*> fBundleID;
  const TRef<ZvDictionary*> fAttributes;  // may be null
};
