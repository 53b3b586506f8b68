/*
 * Writes a tree of objects as an XML property list, one tab deeper for each level.
 * `WriteXMLPropertyList` puts the head and the closing tag around what `Writer` gathers in
 * `fText`. `Write` chooses by type and calls itself for the contents of arrays and dictionaries. A
 * value that the format cannot hold makes it return false through all levels; `fText` is then
 * incomplete, and the caller gives nothing back.
 */
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>

#include "platform/formats/PropertyListFormats.h"
#include "platform/objects/Unicode.h"
#include "platform/objects/Values.h"

namespace {

void AppendBase64(std::string& text, std::span<const uint8_t> bytes) {
  constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t count = std::min<size_t>(3, bytes.size() - i);
    uint32_t bits = 0;
    // Missing bytes at the end count as zero. The single byte 4D gives 4D0000, of which `count` +
    // 1 = 2 digits are written and the rest is padding: "TQ==".
    for (size_t k = 0; k < 3; ++k) bits = bits << 8 | (k < count ? bytes[i + k] : 0u);
    for (size_t k = 0; k < 4; ++k) text += k <= count ? kDigits[bits >> (18 - 6 * k) & 63] : '=';
  }
}

class Writer {
 public:
  std::string fText;

  bool Write(QkTypeRef object, int depth) {
    // The reader has the same limit, so the depth of a written list does not keep it from being
    // read again.
    if (depth > kMaxPropertyListDepth) return false;
    switch (object->typeID()) {
      case kQkTypeString:
        return WriteText("string", *static_cast<QkStringRef>(object), depth);
      // Booleans are cast to numbers like those below, but have a type of their own and become
      // tags without content.
      case kQkTypeBoolean:
        Line(depth, static_cast<QkNumberRef>(object)->boolValue() ? "<true/>" : "<false/>");
        return true;
      case kQkTypeNumber: {
        const auto& number = *static_cast<QkNumberRef>(object);
        const std::string_view name = number.isDouble() ? "real" : "integer";
        Element(depth, name, number.description());  // the shortest text that gives the same value
        return true;
      }
      case kQkTypeDate:
        return WriteDate(*static_cast<QkDateRef>(object), depth);
      case kQkTypeData: {
        std::string text;
        AppendBase64(text, static_cast<QkDataRef>(object)->bytes());
        Element(depth, "data", text);
        return true;
      }
      case kQkTypeArray:
        Line(depth, "<array>");
        for (const auto& value : *static_cast<QkArrayRef>(object)) {
          if (!Write(value.get(), depth + 1)) return false;
        }
        Line(depth, "</array>");
        return true;
      case kQkTypeDictionary: {
        const auto entries = SortedEntries(*static_cast<QkDictionaryRef>(object));
        // Fails before any line of this dictionary is written.
        if (!entries) return false;
        Line(depth, "<dict>");
        for (const auto& [key, value] : *entries) {
          if (!WriteText("key", *key, depth + 1) || !Write(value, depth + 1)) return false;
        }
        Line(depth, "</dict>");
        return true;
      }
      default:
        return false;
    }
  }

 private:
  void Line(int depth, std::string_view line) {
    fText.append(static_cast<size_t>(depth), '\t');
    fText += line;
    fText += '\n';
  }

  // Puts `content` in unchanged, so it must already be escaped. Numbers, dates and Base64 contain
  // no character that needs it.
  void Element(int depth, std::string_view name, std::string_view content) {
    std::string line;
    line.append("<").append(name).append(">").append(content);
    Line(depth, line.append("</").append(name).append(">"));
  }

  bool WriteText(std::string_view name, const QkString& string, int depth) {
    const std::string_view utf8 = string.utf8();
    // Bytes of a file name that are no text have no place in XML.
    if (!string.isAscii() && !DecodeUtf8(utf8, InvalidBytes::Refuse)) return false;
    // Nor have U+FFFE and U+FFFF.
    if (utf8.find("\xEF\xBF\xBE") != utf8.npos || utf8.find("\xEF\xBF\xBF") != utf8.npos)
      return false;
    std::string text;
    // Goes byte by byte. The bytes of longer UTF-8 sequences are 0x80 or above and match none of
    // the cases; as plain char they may be negative, hence the cast in the test for control
    // characters.
    for (const char c : utf8) {
      switch (c) {
        case '&':
          text += "&amp;";
          break;
        case '<':
          text += "&lt;";
          break;
        case '>':
          text += "&gt;";
          break;
        case '\r':
          // Written as a reference, because a reader turns a plain "\r" into "\n".
          text += "&#13;";
          break;
        default:
          // XML cannot hold the other control characters, not even as references.
          if (static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n') return false;
          text += c;
      }
    }
    Element(depth, name, text);
    return true;
  }

  bool WriteDate(const QkDate& date, int depth) {
    using namespace std::chrono;
    // Rounds down, also before 2001: -0.5 becomes -1, which is 2000-12-31T23:59:59Z.
    const double time = std::floor(date.absoluteTime());
    // Put as a negation so that NaN is refused too. The bound keeps the conversion to an integer
    // within range.
    if (!(std::abs(time) < 1e12)) return false;
    const sys_seconds moment = sys_days(2001y / January / 1) + seconds(static_cast<int64_t>(time));
    // Rounding down gives the day's own midnight for moments before 1970 as well, so the time of
    // day below is not negative.
    const auto midnight = floor<days>(moment);
    const year_month_day day(midnight);
    const hh_mm_ss clock(moment - midnight);
    // The form has four digits for the year and no sign, and the reader accepts no other length.
    if (day.year() < 0y || day.year() > 9999y) return false;
    char text[64];
    std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", static_cast<int>(day.year()),
                  static_cast<unsigned>(day.month()), static_cast<unsigned>(day.day()),
                  static_cast<int>(clock.hours().count()),
                  static_cast<int>(clock.minutes().count()),
                  static_cast<int>(clock.seconds().count()));
    Element(depth, "date", text);
    return true;
  }
};

}  // namespace

std::optional<std::vector<uint8_t>> WriteXMLPropertyList(QkTypeRef list) {
  Writer writer;
  writer.fText = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n";
  // The list starts at depth 0, so it is not indented inside the "plist" element.
  if (!writer.Write(list, 0)) return std::nullopt;
  writer.fText += "</plist>\n";
  return std::vector<uint8_t>(writer.fText.begin(), writer.fText.end());
}
