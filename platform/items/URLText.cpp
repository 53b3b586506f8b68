#include "platform/items/URLText.h"

#include <charconv>
#include <cstdint>

namespace {

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
bool IsOneOf(char c, std::string_view set) {
  return set.find(c) != std::string_view::npos;
}
bool IsPathCharacter(char c) {
  return IsURLLetter(c) || IsDigit(c) || IsOneOf(c, "-._~!$&'()*+,;=:@/");
}

std::string Encoded(std::string_view plain, bool (*mayStand)(char)) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  text.reserve(plain.size());
  for (const char c : plain) {
    if (mayStand(c)) {
      text.push_back(c);
    } else {
      const auto byte = static_cast<unsigned char>(c);
      text.append({'%', kDigits[byte >> 4], kDigits[byte & 15]});
    }
  }
  return text;
}

}  // namespace

bool IsURLLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool IsSchemeCharacter(char c) {
  return IsURLLetter(c) || IsDigit(c) || IsOneOf(c, "+-.");
}

bool IsURLCharacter(char c) {
  return IsPathCharacter(c) || IsOneOf(c, "?#[]%");
}

std::string EncodedURLPath(std::string_view path) {
  return Encoded(path, IsPathCharacter);
}

std::string EncodedURLHost(std::string_view host) {
  return Encoded(host, [](char c) { return IsPathCharacter(c) && !IsOneOf(c, "/:@"); });
}

std::optional<std::string> DecodedURLText(std::string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      bytes.push_back(text[i]);
      continue;
    }
    const std::string_view digits = text.substr(i + 1, 2);
    uint8_t byte = 0;
    const auto end = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16).ptr;
    if (end != digits.data() + 2) return std::nullopt;
    bytes.push_back(static_cast<char>(byte));
    i += 2;
  }
  return bytes;
}
