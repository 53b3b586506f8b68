#include "services/HelperProtocol.h"

#include <cstring>

void HelperProtocol::Append(VrelList& names, QkStringRef name) {
  const std::u16string units = name->characters({0, name->length()});
  const auto* const bytes = reinterpret_cast<const uint8_t*>(units.data());
  names.emplace_back(bytes, bytes + units.size() * sizeof(char16_t));
}

TRef<ZvString*> HelperProtocol::NameFrom(const VrelData& data) {
  std::u16string units(data.size() / sizeof(char16_t), u'\0');
  std::memcpy(units.data(), data.data(), units.size() * sizeof(char16_t));
  return ZvString::withCharacters(units);
}
