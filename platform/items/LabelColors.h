// The colours of the seven labels that an item can bear, in the order of their numbers, 1 to 7.
#pragma once

#include <array>
#include <cstdint>

#include "platform/objects/String.h"
#include "platform/system/Bundle.h"

struct LabelColor {
  QkColor color;
  ZvString* name;
};

inline constexpr std::array<LabelColor, 7> kLabelColors = {{
    {{0x9999, 0x9999, 0x9999}, "Gray"_qk},
    {{0x6666, 0xCCCC, 0x3333}, "Green"_qk},
    {{0xA3A3, 0x5252, 0xCCCC}, "Purple"_qk},
    {{0x3333, 0x8F8F, 0xFFFF}, "Blue"_qk},
    {{0xFFFF, 0xCCCC, 0x0000}, "Yellow"_qk},
    {{0xFFFF, 0x3D3D, 0x3333}, "Red"_qk},
    {{0xFFFF, 0x9999, 0x0000}, "Orange"_qk},
}};

// Either answer may be left out. False, and no change, for a number that is no label's.
inline bool CopyLabelColorAndName(int label, QkColor* color, TRef<QkStringRef>* localizedName) {
  if (label < 1 || label > static_cast<int>(kLabelColors.size())) return false;
  const LabelColor& row = kLabelColors[label - 1];
  if (color) *color = row.color;
  if (localizedName) *localizedName = QkBundle::own()->localizedString(row.name);
  return true;
}
