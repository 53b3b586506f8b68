#include "tamsket/PropertyStore.h"

#include <exception>

#include "api/PropertyStoreHandle.h"
#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "fsaccess/items/URLInfo.h"

namespace {

// The caller may never have opened a context.
void SetUpProcess() {
  TQkURLInfo::Initialize();
  InitializeDebugFlags();
}

}  // namespace

PropertyStoreRef _CopyPropertyStoreWithURL(QkURLRef folderURL) try {
  const StAutoreleaseScope scope;
  SetUpProcess();
  if (!qk_cast<QkURLRef>(folderURL)) return nullptr;
  const auto folder = std::make_shared<TQkURLInfo>();
  folder->Initialize(folderURL, true, false);  // a folder that is not there has no records
  const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(folder);
  store->GetProperties();
  return new OpaquePropertyStore{store};
} catch (const std::exception&) {
  return nullptr;
}

void _ReleasePropertyStore(PropertyStoreRef store) {
  const StAutoreleaseScope scope;
  SetUpProcess();
  delete store;
}
