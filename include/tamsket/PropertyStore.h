// The property store of a folder, for programs that only want to look at it. No context is needed,
// and any thread may call.
#pragma once

#include "tamsket/Core.h"

VK_BEGIN_C

typedef struct OpaquePropertyStore* PropertyStoreRef;

// The bits of prVKStoreStatus. Writing kVKStoreHasChanges has the store written.
VK_CONSTANT(int32_t, kVKStoreIsLoaded, 0x1);
VK_CONSTANT(int32_t, kVKStoreHasChanges, 0x4);  // that are going to be written

// The records that the folder's store has now: none when it has no store, or one that cannot be
// read. They are the caller's own, and nothing that is done to them is written. Null for no URL, or
// when memory ran out.
VK_EXPORT PropertyStoreRef _CopyPropertyStoreWithURL(QkURLRef folderURL);

// Ignores null.
VK_EXPORT void _ReleasePropertyStore(PropertyStoreRef store);

VK_END_C
