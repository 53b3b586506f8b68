// The one formatter of the system: log lines, descriptions and localized text.
//
// A format is text with the specifiers of the unified log: those of printf, "%@" for an object, and
// "%{public}" or "%{private}" before the rest. The argument decides what is printed and the
// specifier only how, so that no format, wherever it came from, can read what was never passed.
// Width and precision are for numbers. A specifier without an argument stays as it is; arguments
// without a specifier are left out.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/objects/Object.h"
#include "platform/objects/String.h"

// One argument. It borrows texts and objects and lives as long as the call that it is made for.
class FormatArgument {
 public:
  template <std::integral T>
  FormatArgument(T value)
      : fKind(std::is_signed_v<T> ? Kind::Signed : Kind::Unsigned),
        fSize(sizeof value),
        fInteger(static_cast<uint64_t>(value)) {}
  template <class T>
  requires std::is_enum_v<T> FormatArgument(T value)
      : FormatArgument(static_cast<std::underlying_type_t<T>>(value)) {}
  FormatArgument(double value) : fKind(Kind::Double), fDouble(value) {}
  FormatArgument(const char* text) : FormatArgument(std::string_view(text ? text : "(null)")) {}
  FormatArgument(std::string_view text) : fKind(Kind::Text), fText(text) {}
  FormatArgument(const std::string& text) : FormatArgument(std::string_view(text)) {}
  FormatArgument(const void* address)
      : fKind(Kind::Address), fInteger(reinterpret_cast<uintptr_t>(address)) {}
  FormatArgument(QkTypeRef object) : fKind(Kind::Object), fObject(object) {}
  template <class T>
  FormatArgument(const TRef<T>& object) : FormatArgument(object.get()) {}
  // The string values of the folders above.
  template <class T>
  requires requires(const T& text) {
    { text.Utf8() } -> std::same_as<std::string_view>;
  }
  FormatArgument(const T& text) : FormatArgument(text.Utf8()) {}

 private:
  friend class Formatter;
  enum class Kind : uint8_t { Signed, Unsigned, Double, Address, Text, Object };

  Kind fKind;
  uint8_t fSize = sizeof(uint64_t);  // of an integer, in bytes
  union {
    uint64_t fInteger;
    double fDouble;
    std::string_view fText;
    QkTypeRef fObject;
  };
};

enum class FormatPrivacy {
  ShowAll,
  ShowPublic,  // "<private>" in place of what is not marked public, unmarked numbers excepted
};

std::string FormatText(std::string_view format, std::initializer_list<FormatArgument> arguments,
                       FormatPrivacy privacy = FormatPrivacy::ShowAll);

// The specifier at the front of a text: "%", then in this order and each at most once the privacy,
// a flag, a width, a precision and a length, then the conversion. Nothing for "%%" or other text.
struct FormatSpecifier {
  enum class Privacy : uint8_t { Unmarked, Public, Private };

  Privacy privacy = Privacy::Unmarked;
  char flag = 0;               // one of "+- #0"
  std::string_view width;      // digits, "*", or empty
  std::string_view precision;  // the same behind a dot, with the dot
  std::string_view length;     // "ll" and its like
  char conversion = 0;
  size_t size = 0;  // of the whole specifier in the text

  static std::optional<FormatSpecifier> at(std::string_view text);
  bool isFloat() const;

  // A number as printf shows it, by the specifier's flag, width and precision. A "*" counts as
  // absent, since no argument gives it. An integer is shown in full, whatever the length says.
  std::string print(uint64_t value, char as) const;
  std::string print(double value) const;
};
