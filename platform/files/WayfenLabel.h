// The colour label, 0 to 7, among the flags of an item's legacy information.
#pragma once

#include <cstdint>

#include "platform/files/WayfenInfo.h"

inline int16_t WayfenLabel(const WayfenInfo& info) {
  return (WayfenFlags(info) & kWayfenLabelMask) >> 1;
}

// Of any other number, the low three bits are kept.
inline void SetWayfenLabel(WayfenInfo& info, int16_t label) {
  SetWayfenFlags(info, static_cast<uint16_t>(label << 1), kWayfenLabelMask);
}
