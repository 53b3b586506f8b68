// What the user of this process may do to a folder and its contents. Any thread may ask.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

enum ExtendedAccess : uint32_t {
  kMayAddFiles = 0x8,
  kMayDeleteFolder = 0x40,  // the folder itself
  kMayAddFolders = 0x100,
  kMayAddAndDeleteChildren = 0x200,
};

// `access` receives the bits of the mask that the user has; after a failure it keeps its value.
TRef<QkErrorRef> _URLGetExtendedUserAccess(QkURLRef folder, uint32_t mask, uint32_t& access);
