#include "platform/sources/ItemCollection.h"

TRef<YBItemCollection*> YBItemCollection::with(tamsket::CollectionKey key) {
  return TAutoRef<YBItemCollection*>(new YBExtensionCollection(std::move(key)));
}

std::string YBItemCollection::description() const {
  return DescriptionByDigest("YBItemCollection", value().domain + "/" + value().folder);
}
