// Four-character codes: "pnam"_4cc names a property, a data type, a file type or a boxed class.
//
// A code is an unsigned 32-bit number with its first character in the highest byte. The literal
// also fits every enumeration over that number: it can be compared with one, passed where one is
// expected, and stand behind `case`.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>

template <class T>
concept CodeEnum = std::is_enum_v<T> && std::same_as<std::underlying_type_t<T>, uint32_t>;

class FourCharCode {
 public:
  constexpr explicit FourCharCode(uint32_t code) : fCode(code) {}

  constexpr operator uint32_t() const { return fCode; }
  template <CodeEnum T>
  constexpr operator T() const {
    return static_cast<T>(fCode);
  }
  template <CodeEnum T>
  friend constexpr bool operator==(T a, FourCharCode b) {
    return static_cast<uint32_t>(a) == b.fCode;
  }

 private:
  uint32_t fCode;
};

consteval FourCharCode operator""_4cc(const char* text, size_t length) {
  if (length != 4) throw "a code has four characters";
  uint32_t code = 0;
  for (size_t i = 0; i < length; ++i) code = code << 8 | static_cast<unsigned char>(text[i]);
  return FourCharCode(code);
}
