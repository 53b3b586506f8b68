// The live set of a provider's items in one folder, root, trash or list of libraries.
// LATER(provider observers): starting and stopping a collection, through WatchItems.
#pragma once

#include "platform/sources/SourceValues.h"

class YBItemCollection : public SourceObject<tamsket::CollectionKey> {
 public:
  static TRef<YBItemCollection*> with(tamsket::CollectionKey key);
  std::string description() const override;

 protected:
  using SourceObject::SourceObject;
};

// Every collection is one.
class YBExtensionCollection final : public YBItemCollection {
 private:
  friend class YBItemCollection;
  explicit YBExtensionCollection(tamsket::CollectionKey key) : YBItemCollection(std::move(key)) {}
};
