#include "platform/objects/Unicode.h"

#include <cstdint>
#include <cstring>

namespace {

// The length of the valid character at the front of the text, 0 when there is none.
size_t DecodeCharacter(std::string_view text, char32_t& character) {
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  const unsigned char lead = byte(0);
  if (lead < 0x80) {
    character = lead;
    return 1;
  }
  const size_t length = lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
  if (length == 0 || text.size() < length) return 0;
  character = lead & (0x7F >> length);
  for (size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    character = character << 6 | (byte(i) & 0x3F);
  }
  const bool shortest = length == 2 || character >= (length == 3 ? 0x800u : 0x10000u);
  const bool surrogate = character >= 0xD800 && character <= 0xDFFF;
  return shortest && !surrogate && character <= 0x10FFFF ? length : 0;
}

}  // namespace

bool IsAsciiText(std::string_view text) {
  const char* at = text.data();
  const char* const end = at + text.size();
  for (; end - at >= 8; at += 8) {
    uint64_t word;
    std::memcpy(&word, at, sizeof word);
    if (word & 0x8080808080808080) return false;
  }
  for (; at != end; ++at) {
    if (static_cast<unsigned char>(*at) >= 0x80) return false;
  }
  return true;
}

std::optional<std::u16string> DecodeUtf8(std::string_view text, InvalidBytes invalid) {
  std::u16string units;
  units.reserve(text.size());
  while (!text.empty()) {
    char32_t character = 0;
    size_t length = DecodeCharacter(text, character);
    if (length == 0) {
      if (invalid == InvalidBytes::Refuse) return std::nullopt;
      units.push_back(static_cast<char16_t>(0xDC00 | static_cast<unsigned char>(text[0])));
      length = 1;
    } else if (character >= 0x10000) {
      units.push_back(static_cast<char16_t>(0xD7C0 + (character >> 10)));
      units.push_back(static_cast<char16_t>(0xDC00 | (character & 0x3FF)));
    } else {
      units.push_back(static_cast<char16_t>(character));
    }
    text.remove_prefix(length);
  }
  return units;
}

size_t EncodeNextCharacter(std::u16string_view& units, char* to) {
  const char16_t unit = units[0];
  const bool isPair = IsHighSurrogate(unit) && units.size() > 1 && IsLowSurrogate(units[1]);
  char32_t character = unit;
  if (isPair) character = 0x10000 + ((unit & 0x3FFu) << 10) + (units[1] & 0x3FFu);
  units.remove_prefix(isPair ? 2 : 1);

  if (character < 0x80 || (!isPair && IsKeptByte(unit))) {
    to[0] = static_cast<char>(character);
    return 1;
  }
  const size_t length = character < 0x800 ? 2 : character < 0x10000 ? 3 : 4;
  for (size_t i = length - 1; i > 0; --i, character >>= 6) {
    to[i] = static_cast<char>(0x80 | (character & 0x3F));
  }
  to[0] = static_cast<char>(0xF00 >> length | character);
  return length;
}

std::string EncodeUtf8(std::u16string_view units) {
  std::string text;
  text.reserve(units.size() * 2);
  for (char bytes[4]; !units.empty();) text.append(bytes, EncodeNextCharacter(units, bytes));
  return text;
}
