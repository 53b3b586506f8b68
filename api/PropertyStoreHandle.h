// What stands behind a client's handle of a property store.
#pragma once

#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "tamsket/PropertyStore.h"

struct OpaquePropertyStore {
  const TBrindaPlusPropertyStore::Ptr fStore;
};
