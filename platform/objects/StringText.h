// Reading the text of strings in whichever of the two forms it is stored, for loops that must be
// fast.
#pragma once

#include <string_view>

#include "platform/objects/String.h"

constexpr char16_t UnitOf(char byte) {
  return static_cast<unsigned char>(byte);
}
constexpr char16_t UnitOf(char16_t unit) {
  return unit;
}

// Calls the function with the text as a std::string_view when it is ASCII, else as a
// std::u16string_view. Both have the same indices.
template <class F>
decltype(auto) WithText(const QkString& string, F function) {
  return string.isAscii() ? function(std::string_view(string.asciiText(), string.length()))
                          : function(std::u16string_view(string.wideText(), string.length()));
}
