#include "tamsket/PropertyStore.h"

#include "api/Entry.h"
#include "api/PropertyStoreHandle.h"
#include "fsaccess/items/URLInfo.h"

PropertyStoreRef _CopyPropertyStoreWithURL(QkURLRef folderURL) {
  return Entry([&]() -> PropertyStoreRef {
    if (!qk_cast<QkURLRef>(folderURL)) return nullptr;
    const auto folder = std::make_shared<TQkURLInfo>();
    folder->Initialize(folderURL, true, false);  // a folder that is not there has no records
    const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(folder);
    store->GetProperties();
    return new OpaquePropertyStore{store};
  });
}

void _ReleasePropertyStore(PropertyStoreRef store) {
  Entry([&] { delete store; });
}
