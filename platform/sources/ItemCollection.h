// The live set of a provider's items in one folder, root, trash or list of libraries.
// LATER(cloud observers): starting and stopping a collection, through WatchItems, which
// then calls setItems.
#pragma once

#include <mutex>
#include <vector>

#include "platform/sources/ProviderItem.h"

class YBItemCollection : public SourceObject<tamsket::CollectionKey> {
 public:
  static TRef<YBItemCollection*> with(tamsket::CollectionKey key);
  std::string description() const override;

  // As the source last reported them; none before that. Any thread may call.
  std::vector<TRef<YBItem*>> items() const;
  void setItems(std::vector<TRef<YBItem*>> items);

 protected:
  using SourceObject::SourceObject;

 private:
  mutable std::mutex fLock;
  std::vector<TRef<YBItem*>> fItems;  // guarded by fLock
};

// Every collection is one.
class YBExtensionCollection final : public YBItemCollection {
 private:
  friend class YBItemCollection;
  explicit YBExtensionCollection(tamsket::CollectionKey key) : YBItemCollection(std::move(key)) {}
};
