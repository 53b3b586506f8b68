// The one way to change an item's 32 bytes of legacy information.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/files/WayfenInfo.h"

class TFSInfo;

// Reads the bytes from the disk, not from the record, whose copy may be old; lets `change` alter
// them; and writes them when they differ. An item without any has zeros. When they cannot be read,
// nothing is written. Returns a status.
int32_t UpdateWayfenInfo(const TFSInfo& item, const std::function<void(WayfenInfo&)>& change);

// The flags of the mask become those of `flags`.
int32_t UpdateWayfenFlags(const TFSInfo& item, uint16_t mask, uint16_t flags);
