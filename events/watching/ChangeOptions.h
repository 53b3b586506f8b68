// The request options of TNode::HandleChange. It passes those of nodes/sync/SyncOptions.h on.
#pragma once

#include <cstdint>

#include "nodes/sync/SyncOptions.h"
#include "platform/watching/FolderEvent.h"

// A volume was unmounted at the path, so it is the folder above that has changed.
inline constexpr NodeRequestOptions kChangeIsUnmount{0x200};

// For the flags of a FolderEvent.
constexpr NodeRequestOptions OptionsOfChange(uint32_t flags) {
  return (flags & (kFolderMustBeRescanned | kFolderEventsWereDropped) ? kSyncPopulate
                                                                      : kNoOptions) |
         (flags & kFolderWasUnmounted ? kChangeIsUnmount : kNoOptions);
}
