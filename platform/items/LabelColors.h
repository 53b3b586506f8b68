// The colours of the seven labels that an item can bear, in the order of their numbers, 1 to 7.
#pragma once

#include <array>
#include <cstdint>

#include "platform/objects/String.h"
#include "platform/system/Bundle.h"
#include "tamsket/Tags.h"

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

// What the user reads. Null for a number that is no label's.
inline TRef<QkStringRef> LocalizedNameOfLabel(int label) {
  if (label < 1 || label > static_cast<int>(kLabelColors.size())) return nullptr;
  return QkBundle::own()->localizedString(kLabelColors[label - 1].name);
}
