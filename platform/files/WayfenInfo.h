// The legacy information that travels with an item: type and creator at 0 and 4, flags at 8, then
// location and the extended half. Numbers are in the machine's order.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "tamsket/PropertyValues.h"

using WayfenInfo = std::array<uint8_t, 32>;

// A field, by its type and where it begins.
template <class T, size_t offset>
struct WayfenField {
  static_assert(offset + sizeof(T) <= sizeof(WayfenInfo));

  static T Of(const WayfenInfo& info) {
    std::array<uint8_t, sizeof(T)> bytes;
    std::memcpy(bytes.data(), &info[offset], sizeof(T));
    return std::bit_cast<T>(bytes);
  }
  static void Set(WayfenInfo& info, T value) { std::memcpy(&info[offset], &value, sizeof value); }
};

// A folder keeps the rectangle of its window where a file has these two.
using WayfenTypeField = WayfenField<uint32_t, 0>;
using WayfenCreatorField = WayfenField<uint32_t, 4>;
using WayfenFlagsField = WayfenField<uint16_t, 8>;

inline uint32_t WayfenType(const WayfenInfo& info) {
  return WayfenTypeField::Of(info);
}

inline uint32_t WayfenCreator(const WayfenInfo& info) {
  return WayfenCreatorField::Of(info);
}

inline WayfenInfo WayfenInfoWith(uint32_t type, uint32_t creator) {
  WayfenInfo info = {};
  WayfenTypeField::Set(info, type);
  WayfenCreatorField::Set(info, creator);
  return info;
}

inline uint16_t WayfenFlags(const WayfenInfo& info) {
  return WayfenFlagsField::Of(info);
}

// The flags of the mask become those of `flags`.
inline void SetWayfenFlags(WayfenInfo& info, uint16_t flags, uint16_t mask = 0xFFFF) {
  WayfenFlagsField::Set(info, static_cast<uint16_t>((WayfenFlags(info) & ~mask) | (flags & mask)));
}
