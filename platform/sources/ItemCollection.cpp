/*
 * Makes collections and guards their list of items with a lock, so that readers get a copy while
 * setItems replaces it.
 */
#include "platform/sources/ItemCollection.h"

TRef<YBItemCollection*> YBItemCollection::with(tamsket::CollectionKey key) {
  return TAutoRef<YBItemCollection*>(new YBExtensionCollection(std::move(key)));
}

std::string YBItemCollection::description() const {
  return DescriptionByDigest("YBItemCollection", value().domain + "/" + value().folder);
}

std::vector<TRef<YBItem*>> YBItemCollection::items() const {
  const std::lock_guard guard(fLock);
  return fItems;
}

void YBItemCollection::setItems(std::vector<TRef<YBItem*>> items) {
  const std::lock_guard guard(fLock);
  // The former items leave in the parameter, which is destroyed after the guard, so they are
  // released outside the lock.
  fItems.swap(items);
}
