// The legacy information that travels with an item: type and creator at 0 and 4, flags at 8, then
// location and the extended half. Numbers are in the machine's order.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>

using WayfenInfo = std::array<uint8_t, 32>;

enum WayfenFlag : uint16_t {
  kWayfenLabelMask = 0x000E,
  kWayfenHasCustomIcon = 0x0400,
  kWayfenIsStationery = 0x0800,
  kWayfenIsPackage = 0x2000,
  kWayfenIsInvisible = 0x4000,
  kWayfenIsAlias = 0x8000,
};

inline uint32_t WayfenType(const WayfenInfo& info) {
  uint32_t type;
  std::memcpy(&type, &info[0], sizeof type);
  return type;
}

inline uint32_t WayfenCreator(const WayfenInfo& info) {
  uint32_t creator;
  std::memcpy(&creator, &info[4], sizeof creator);
  return creator;
}

inline WayfenInfo WayfenInfoWith(uint32_t type, uint32_t creator) {
  WayfenInfo info = {};
  std::memcpy(&info[0], &type, sizeof type);
  std::memcpy(&info[4], &creator, sizeof creator);
  return info;
}

inline uint16_t WayfenFlags(const WayfenInfo& info) {
  uint16_t flags;
  std::memcpy(&flags, &info[8], sizeof flags);
  return flags;
}

inline void SetWayfenFlags(WayfenInfo& info, uint16_t flags) {
  std::memcpy(&info[8], &flags, sizeof flags);
}
