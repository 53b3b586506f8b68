// Conversions between UTF-8, file-name bytes and UTF-16.
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum class InvalidBytes {
  Refuse,  // the text is not UTF-8: no result
  Keep,    // as the unpaired surrogates U+DC80 to U+DCFF, which AppendUtf8 turns back
};

bool IsAsciiText(std::string_view text);

std::optional<std::u16string> DecodeUtf8(std::string_view text, InvalidBytes invalid);

// Takes the first character off the units, writes its UTF-8 form, at most four bytes, and returns
// their number. There must be a unit.
size_t EncodeNextCharacter(std::u16string_view& units, char* to);

// Never fails: other unpaired surrogates get the three bytes that their number would have, so that
// no two texts have the same form.
std::string EncodeUtf8(std::u16string_view units);

inline bool IsHighSurrogate(char16_t unit) {
  return (unit & 0xFC00) == 0xD800;
}
inline bool IsLowSurrogate(char16_t unit) {
  return (unit & 0xFC00) == 0xDC00;
}

// The unit that stands for a byte of a file name which is not UTF-8, unless it ends a pair.
inline bool IsKeptByte(char16_t unit) {
  return unit >= 0xDC80 && unit <= 0xDCFF;
}
