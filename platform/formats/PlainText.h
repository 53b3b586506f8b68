// Small helpers for file names and for text files of lines and fields.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

// The text up to the separator, or all of it. It is taken off `text` with the separator.
inline std::string_view TakeField(std::string_view& text, char separator) {
  const size_t end = text.find(separator);
  const std::string_view field = text.substr(0, end);
  text.remove_prefix(end == text.npos ? text.size() : end + 1);
  return field;
}

inline char AsciiLower(char letter) {
  return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
}

inline std::string AsciiLower(std::string_view text) {
  std::string lower(text);
  for (char& letter : lower) letter = AsciiLower(letter);
  return lower;
}

// Only ASCII letters have a case here.
inline bool EqualInAnyCase(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](char x, char y) { return AsciiLower(x) == AsciiLower(y); });
}

struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};
// A map that is searched by a view, without making a string.
template <class Value>
using TextMap = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;
