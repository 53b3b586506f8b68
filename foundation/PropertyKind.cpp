#include "foundation/PropertyKind.h"

#include <algorithm>

static_assert(
    [] {
      for (size_t i = 0; i < kPropertyKinds.size(); ++i) {
        if (kPropertyKinds[i].kind != static_cast<PropertyKind>(i)) return false;
      }
      return true;
    }(),
    "the table is read by kind");

PropertyDataType PropertyDataTypeFromOSType(uint32_t code) {
  const auto type = static_cast<PropertyDataType>(code);
  switch (type) {
    // Types of other programs: stores may name them, and no value here has them.
    case "TEXT"_4cc:
    case "aprl"_4cc:
    case "magn"_4cc:
    case "psn "_4cc:
    case "pval"_4cc:
    case "ucom"_4cc:
    case "ushr"_4cc:
      return type;
    default:
      break;
  }
  const bool known = std::any_of(kPropertyKinds.begin(), kPropertyKinds.end(),
                                 [&](const auto& rules) { return rules.dataType == type; });
  return known ? type : "null"_4cc;
}
