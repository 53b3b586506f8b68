// What the graph knows of a package, for those who have only its URL.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

// The physical size that the folder's store has kept, while it holds: else, and for any other item,
// kSizeUnavailable. The store is read from the disk.
int64_t StoredPackageSize(QkURLRef url);
