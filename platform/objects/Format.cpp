/*
 * Formats text without ever handing the caller's format to printf. FormatText copies literal text
 * and has each specifier parsed by FormatSpecifier::at; Formatter then picks the output by the
 * argument's kind. Numbers go through print, which builds a fresh printf specifier from the parsed
 * parts, with a conversion and length that fit the value actually passed.
 */
#include "platform/objects/Format.h"

#include <cstdio>

namespace {

constexpr std::string_view kPublic = "{public}";
constexpr std::string_view kPrivate = "{private}";
constexpr std::string_view kHidden = "<private>";

// Longer than any double with the usual precision.
constexpr size_t kLongestNumber = 512;

bool IsOneOf(std::string_view set, char character) {
  return set.find(character) != std::string_view::npos;
}

// Takes the text off the front when it is there.
bool Skip(std::string_view& text, std::string_view front) {
  if (!text.starts_with(front)) return false;
  text.remove_prefix(front.size());
  return true;
}

// Takes a number or a "*" off the front.
std::string_view TakeCount(std::string_view& text) {
  // Without a "*" this is the run of digits, which may be empty; the minimum covers text that is
  // digits to its end.
  size_t size =
      text.starts_with('*') ? 1 : std::min(text.find_first_not_of("0123456789"), text.size());
  const std::string_view count = text.substr(0, size);
  text.remove_prefix(size);
  return count;
}

template <class T>
std::string Print(const std::string& specifier, T value) {
  char text[kLongestNumber];
  // Output is cut to 511 characters, as with "%600d", and a failure of snprintf gives empty text.
  const int length = std::snprintf(text, sizeof text, specifier.c_str(), value);
  return length < 0 ? std::string() : std::string(text);
}

// The part of a specifier that is safe to hand to printf: everything that asks for no argument.
std::string Front(const FormatSpecifier& specifier) {
  std::string front = "%";
  if (specifier.flag) front += specifier.flag;
  // A "*" would make printf read an argument that is not there, so "%-*.2f" gives "%-.2" here.
  if (specifier.width != "*") front += specifier.width;
  if (specifier.precision != ".*") front += specifier.precision;
  return front;
}

}  // namespace

std::optional<FormatSpecifier> FormatSpecifier::at(std::string_view text) {
  std::string_view rest = text;
  if (!Skip(rest, "%")) return std::nullopt;

  FormatSpecifier found;
  if (Skip(rest, kPublic)) {
    found.privacy = Privacy::Public;
  } else if (Skip(rest, kPrivate)) {
    found.privacy = Privacy::Private;
  }
  if (!rest.empty() && IsOneOf("+- #0", rest[0])) {
    found.flag = rest[0];
    rest.remove_prefix(1);
  }
  found.width = TakeCount(rest);
  // The dot's address is taken before Skip moves on, so that the view covers the dot and the
  // count: ".2" has size 2. A dot with nothing behind it is refused.
  if (const char* const dot = rest.data(); Skip(rest, ".")) {
    found.precision = {dot, TakeCount(rest).size() + 1};
    if (found.precision.size() == 1) return std::nullopt;
  }
  // Longer names stand before their beginnings: with "h" first, "%hhd" would leave an "h" where
  // the conversion belongs.
  for (const std::string_view length : {"hh", "h", "ll", "l", "j", "z", "t", "L"}) {
    if (Skip(rest, length)) {
      found.length = length;
      break;
    }
  }
  // Accepting "n" is harmless to memory, since the conversion given to printf is chosen again from
  // the argument.
  if (rest.empty() || !IsOneOf("diuoxXfFeEgGaAcspn@", rest[0])) return std::nullopt;
  found.conversion = rest[0];
  // What was taken off the front, plus the conversion: in "%5d x" that is 2 + 1 = 3.
  found.size = text.size() - rest.size() + 1;
  return found;
}

bool FormatSpecifier::isFloat() const {
  return IsOneOf("fFeEgGaA", conversion);
}

std::string FormatSpecifier::print(uint64_t value, char as) const {
  // printf wants a real pointer here, and has a word of its own for 0.
  if (as == 'p') return "0x" + Print("%llx", static_cast<unsigned long long>(value));
  // The "ll" must match the cast, whatever length the format named: "%08X" becomes "%08llX".
  return Print(Front(*this) + "ll" + as, static_cast<unsigned long long>(value));
}

std::string FormatSpecifier::print(double value) const {
  // A conversion that is not for doubles falls back to "g", so 0.5 under "%d" prints as "0.5".
  return Print(Front(*this) + (isFloat() ? conversion : 'g'), value);
}

// Renders arguments. A class, so that only it sees into them.
class Formatter {
 public:
  static std::string Render(const FormatSpecifier& specifier, const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    // The kind also tells which member of the union may be read.
    switch (argument.fKind) {
      case Kind::Signed:
      case Kind::Unsigned:
        return RenderInteger(specifier, argument);
      case Kind::Double:
        return specifier.print(argument.fDouble);
      case Kind::Address:
        return specifier.print(argument.fInteger, 'p');
      case Kind::Text:
        return std::string(argument.fText);
      case Kind::Object:
        return argument.fObject ? argument.fObject->description() : "(null)";
    }
    return {};
  }

  static bool Shows(const FormatSpecifier& specifier, const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    using Privacy = FormatSpecifier::Privacy;
    // Relies on the order of Kind: the numbers and addresses stand before Text, so they show when
    // unmarked, while texts and objects do not.
    return specifier.privacy == Privacy::Public ||
           (specifier.privacy == Privacy::Unmarked && argument.fKind < Kind::Text);
  }

 private:
  static std::string RenderInteger(const FormatSpecifier& specifier,
                                   const FormatArgument& argument) {
    const bool isSigned = argument.fKind == FormatArgument::Kind::Signed;
    const uint64_t value = argument.fInteger;
    if (specifier.isFloat()) {
      // The bits must become signed again first, or -1 would print as about 1.8e19.
      return specifier.print(isSigned ? static_cast<double>(static_cast<int64_t>(value))
                                      : static_cast<double>(value));
    }
    if (IsOneOf("xXop", specifier.conversion)) {
      // A negative number was widened: show no more digits than its type has.
      const int unused = 64 - 8 * argument.fSize;
      // For an int16_t of -2, 48 bits are shifted out and back, which leaves 0xfffe.
      return specifier.print(value << unused >> unused, specifier.conversion);
    }
    if (specifier.conversion == 'c') return std::string(1, static_cast<char>(value));
    // Any other conversion, "%s" and "%@" included, prints in decimal. The sign follows the
    // argument's type, so -5 under "%u" stays "-5".
    return specifier.print(value, isSigned ? 'd' : 'u');
  }
};

std::string FormatText(std::string_view format, std::initializer_list<FormatArgument> arguments,
                       FormatPrivacy privacy) {
  std::string text;
  const FormatArgument* argument = arguments.begin();
  while (true) {
    const size_t literal = std::min(format.find('%'), format.size());
    text += format.substr(0, literal);
    format.remove_prefix(literal);
    if (format.empty()) return text;

    // Comes before the parser, which refuses "%%", and uses up no argument.
    if (Skip(format, "%%")) {
      text += '%';
      continue;
    }
    const std::optional<FormatSpecifier> specifier = FormatSpecifier::at(format);
    // When no specifier follows, only the "%" itself is copied and the scan goes on behind it.
    // Each round thus removes at least one character, and the loop ends.
    const size_t size = specifier ? specifier->size : 1;
    if (!specifier || argument == arguments.end()) {
      text += format.substr(0, size);
    } else {
      const bool shows =
          privacy == FormatPrivacy::ShowAll || Formatter::Shows(*specifier, *argument);
      text += shows ? Formatter::Render(*specifier, *argument) : kHidden;
      // A hidden argument is used up too, so the later ones keep their places.
      ++argument;
    }
    format.remove_prefix(size);
  }
}
