#include "foundation/Format.h"

#include <optional>

#include "foundation/Redaction.h"
#include "platform/objects/Format.h"

namespace {

enum class Kind {
  Value,  // printed by the type of the argument
  Float,
  Hex,
  Escape,    // "%%", "{{" or "}}", which takes no argument
  Extended,  // "{" text "}"
};

struct Specifier {
  std::string_view text;
  Kind kind;
  FormatSpecifier print;  // of a value, a float or a hexadecimal number
};

constexpr std::string_view kMarks = "%{}";

// Longer numbers are cut.
constexpr size_t kLongestNumber = 99;

// The specifier at the front of a format.
std::optional<Specifier> ParseFormat(std::string_view format) {
  for (const std::string_view escape : {"%%", "{{", "}}"}) {
    if (format.starts_with(escape)) return Specifier{escape, Kind::Escape, {}};
  }
  if (format.starts_with('{')) {
    const size_t end = format.find_first_of("{}", 1);
    if (end == std::string_view::npos || format[end] == '{') return std::nullopt;
    return Specifier{format.substr(0, end + 1), Kind::Extended, {}};
  }
  const std::optional<FormatSpecifier> found = FormatSpecifier::at(format);
  if (!found) return std::nullopt;

  Kind kind = Kind::Value;
  const bool isPlain = found->width != "*" && found->precision.empty() && found->length != "L";
  if (found->isFloat()) {
    kind = Kind::Float;
  } else if (std::string_view("xXp").find(found->conversion) != std::string_view::npos && isPlain) {
    kind = Kind::Hex;
  }
  return Specifier{format.substr(0, found->size), kind, *found};
}

// Moves the text before the next mark from the format to the end of the result.
void TakeLiteral(std::string_view& format, std::string& result) {
  const size_t mark = std::min(format.find_first_of(kMarks), format.size());
  result += format.substr(0, mark);
  format.remove_prefix(mark);
}

// The text with something before and behind each of its lines.
std::string Decorated(std::string_view text, std::string_view before, std::string_view behind) {
  std::string lines(before);
  for (const char character : text) {
    if (character == '\n') {
      lines.append(behind).append("\n").append(before);
    } else {
      lines += character;
    }
  }
  return lines.append(behind);
}

std::string RenderExtended(std::string_view specifier, const DiagnosticValue& value) {
  const std::string_view inside = specifier.substr(1, specifier.size() - 2);
  const std::string_view front = inside.substr(0, inside.find('%'));
  const std::string_view before = front.substr(front.rfind(':') + 1);

  const std::optional<Specifier> embedded = ParseFormat(inside.substr(front.size()));
  if (!embedded) return std::string(before);
  const std::string_view behind = inside.substr(front.size() + embedded->text.size());
  return Decorated(FormatDetails(embedded->text, {value}), before, behind);
}

std::string Render(const Specifier& specifier, const DiagnosticValue& value) {
  const auto* const number = std::get_if<unsigned int>(&value);
  switch (specifier.kind) {
    case Kind::Value:
      return RedactForPrivacy(specifier.text,
                              number ? std::to_string(*number) : std::get<std::string>(value));
    case Kind::Float:
      if (!number) return {};
      return specifier.print.print(static_cast<double>(*number)).substr(0, kLongestNumber);
    case Kind::Hex:
      if (!number) return "??? (hex)";
      return specifier.print.print(*number, specifier.print.conversion).substr(0, kLongestNumber);
    case Kind::Extended:
      return RenderExtended(specifier.text, value);
    case Kind::Escape:
      break;  // takes no argument
  }
  return {};
}

}  // namespace

std::string FormatDetails(std::string_view format, std::initializer_list<DiagnosticValue> values) {
  std::string result;
  auto value = values.begin();
  while (true) {
    TakeLiteral(format, result);
    const bool needsValue = value != values.end();
    if (format.empty()) return needsValue ? std::string() : result;

    const std::optional<Specifier> specifier = ParseFormat(format);
    if (!specifier) {
      if (needsValue) return {};
      return result.append("(invalid & extra format specifier: '").append(format).append("')");
    }
    if (specifier->kind == Kind::Escape) {
      result += specifier->text[0];
    } else if (needsValue) {
      result += Render(*specifier, *value++);
    } else {
      result.append("(extra format specifier '").append(specifier->text).append("')");
    }
    format.remove_prefix(specifier->text.size());
  }
}

std::string OSTypeAsString(unsigned int code) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) {
    const unsigned int byte = code >> shift & 0xFF;
    if (byte == '%') {
      text += "%%";
    } else if (byte <= 0x20 || byte >= 0x80) {
      text += FormatText("%%%02X", {byte});
    } else {
      text += static_cast<char>(byte);
    }
  }
  return text;
}
