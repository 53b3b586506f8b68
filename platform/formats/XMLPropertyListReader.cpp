/*
 * Reads an XML property list into objects and gives null as soon as a step fails. `TextOf` first
 * brings the bytes to UTF-8, then a `Reader` goes through the text once from front to back, with
 * `fRest` as the part still unread. `ReadTag` takes the next tag and `ReadValue` chooses by its
 * name: arrays and dictionaries call it again for their contents, while other elements have their
 * text collected by `ReadText` and converted. Tag names are views into the text, which must
 * outlive the reader.
 */
#include <charconv>
#include <chrono>

#include "platform/formats/PropertyListFormats.h"
#include "platform/objects/Unicode.h"
#include "platform/objects/Values.h"

namespace {

constexpr std::string_view kSpace = " \t\r\n";

std::string_view Trim(std::string_view text) {
  const size_t first = text.find_first_not_of(kSpace);
  // For text that is all white space `first` is npos, and substr would throw.
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(kSpace) + 1 - first);
}

// All of the text as a number.
template <class T>
std::optional<T> ParseNumber(std::string_view text) {
  // std::from_chars takes a minus sign but no plus, so one plus is removed. "+-5" keeps its plus
  // and fails.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T value{};
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  // The whole text must be used up: "12a" stops at the "a" and is refused. So is a number too
  // large for T, such as 9223372036854775808 for int64_t.
  if (error != std::errc() || stop != end || text.empty()) return std::nullopt;
  return value;
}

// "2001-01-01T00:00:00Z"
TRef<ZvObject*> ParseDate(std::string_view text) {
  // A pattern: "0" stands for any digit, and the other characters must match exactly.
  constexpr std::string_view kForm = "0000-00-00T00:00:00Z";
  if (text.size() != kForm.size()) return nullptr;
  int parts[6] = {};
  size_t part = 0;
  for (size_t i = 0; i < kForm.size(); ++i) {
    if (kForm[i] != '0') {
      if (text[i] != kForm[i]) return nullptr;
      // Each separator moves on to the next number. The closing "Z" takes `part` to 6, past the
      // array, but no digit follows that could be stored there.
      ++part;
    } else {
      if (text[i] < '0' || text[i] > '9') return nullptr;
      parts[part] = parts[part] * 10 + (text[i] - '0');
    }
  }
  using namespace std::chrono;
  const year_month_day day{year(parts[0]), month(static_cast<unsigned>(parts[1])),
                           std::chrono::day(static_cast<unsigned>(parts[2]))};
  // `ok` refuses days that the calendar lacks, such as February 30. Second 60 is let through for
  // leap seconds and counts as the first second of the next minute.
  if (!day.ok() || parts[3] > 23 || parts[4] > 59 || parts[5] > 60) return nullptr;
  // Counted from the start of 2001: "2001-01-02T00:00:01Z" gives 86401, and earlier dates give
  // negative values.
  const seconds time = (sys_days(day) - sys_days(2001y / January / 1)) + hours(parts[3]) +
                       minutes(parts[4]) + seconds(parts[5]);
  return ZvDate::with(static_cast<double>(time.count()));
}

// Decodes Base64: four digits of six bits make three bytes. "TWE=" has the digits 19, 22, 4 and,
// for the padding, 0, which give 4D 61 00; the last byte is then cut off for the one "=".
TRef<ZvObject*> ParseData(std::string_view text) {
  std::vector<uint8_t> bytes;
  bytes.reserve(text.size() / 4 * 3);
  uint32_t bits = 0;
  size_t digits = 0, padding = 0;
  for (const char c : text) {
    if (kSpace.find(c) != kSpace.npos) continue;
    uint32_t digit = 0;
    if (c >= 'A' && c <= 'Z')
      digit = static_cast<uint32_t>(c - 'A');
    else if (c >= 'a' && c <= 'z')
      digit = static_cast<uint32_t>(c - 'a' + 26);
    else if (c >= '0' && c <= '9')
      digit = static_cast<uint32_t>(c - '0' + 52);
    else if (c == '+')
      digit = 62;
    else if (c == '/')
      digit = 63;
    else if (c == '=')
      ++padding;
    else
      return nullptr;
    // Once padding has begun, nothing but more padding and white space may follow.
    if (padding > 0 && c != '=') return nullptr;
    // `bits` is not cleared between groups. Older digits move above the lower 24 bits, and the
    // casts below ignore them.
    bits = bits << 6 | digit;
    if (++digits % 4 == 0) {
      for (const int shift : {16, 8, 0}) bytes.push_back(static_cast<uint8_t>(bits >> shift));
    }
  }
  // Refuses an unfinished group and one like "====". It also keeps the resize below from going
  // under zero: padding in a finished group means that at least three bytes are there.
  if (digits % 4 != 0 || padding > 2) return nullptr;
  bytes.resize(bytes.size() - padding);
  return ZvData::with(std::move(bytes));
}

// Reads the few parts of XML that a property list needs. No entities but the five that XML has
// itself: those a file declares could unfold without limit or name other files.
class Reader {
 public:
  explicit Reader(std::string_view text) : fRest(text) {}

  TRef<ZvObject*> ReadDocument() {
    const std::optional<Tag> root = ReadTag();
    // An empty "<plist/>" is refused, since a value has to follow.
    if (!root || root->name != "plist" || root->kind != Tag::Kind::Open) return nullptr;
    const std::optional<Tag> tag = ReadTag();
    if (!tag) return nullptr;
    TRef<ZvObject*> value = ReadValue(*tag, 0);
    // After the one value and the closing tag, only white space and markup may remain.
    if (!value || !ReadEnd("plist") || !SkipMarkup() || !fRest.empty()) return nullptr;
    return value;
  }

 private:
  struct Tag {
    enum class Kind { Open, Close, Empty };
    std::string_view name;
    Kind kind;
  };

  bool Skip(std::string_view expected) {
    if (!fRest.starts_with(expected)) return false;
    fRest.remove_prefix(expected.size());
    return true;
  }

  // The text in front of the next mark, which is skipped with it.
  std::optional<std::string_view> TakeUntil(std::string_view mark) {
    const size_t end = fRest.find(mark);
    // Without the mark, nothing is skipped.
    if (end == fRest.npos) return std::nullopt;
    const std::string_view text = fRest.substr(0, end);
    fRest.remove_prefix(end + mark.size());
    return text;
  }

  // Skips white space, comments, instructions and the document type.
  bool SkipMarkup() {
    for (;;) {
      // At the end of the text the search gives npos, which the minimum turns into the length of
      // the rest.
      fRest.remove_prefix(std::min(fRest.find_first_not_of(kSpace), fRest.size()));
      if (Skip("<!--")) {
        if (!TakeUntil("-->")) return false;
      } else if (Skip("<?")) {
        if (!TakeUntil("?>")) return false;
      } else if (Skip("<!DOCTYPE")) {
        const auto type = TakeUntil(">");
        // A "[" begins declarations inside the document type, where entities could be defined. It
        // stands before the first ">" of those declarations, so the piece taken here shows it.
        if (!type || type->find('[') != type->npos) return false;
      } else {
        return true;
      }
    }
  }

  // The next tag, with nothing but white space and comments before it. Attributes are passed over:
  // no element of a list has one that matters.
  std::optional<Tag> ReadTag() {
    if (!SkipMarkup() || !Skip("<")) return std::nullopt;
    Tag tag{{}, Skip("/") ? Tag::Kind::Close : Tag::Kind::Open};
    size_t end = 0;
    char quote = 0;
    // A ">" inside a quoted attribute does not end the tag. `quote` holds the character that
    // opened the quotation, so an apostrophe between double quotes is plain text.
    for (; end < fRest.size() && (quote || fRest[end] != '>'); ++end) {
      const char c = fRest[end];
      if (quote ? c == quote : c == '"' || c == '\'') quote = quote ? 0 : c;
    }
    if (end == fRest.size()) return std::nullopt;
    std::string_view inside = fRest.substr(0, end);
    fRest.remove_prefix(end + 1);
    // "<true/>" becomes an empty element named "true". The slash has to go before the name is cut
    // out.
    if (tag.kind == Tag::Kind::Open && inside.ends_with('/')) {
      tag.kind = Tag::Kind::Empty;
      inside.remove_suffix(1);
    }
    tag.name = inside.substr(0, inside.find_first_of(kSpace));
    return tag;
  }

  bool ReadEnd(std::string_view name) {
    const std::optional<Tag> tag = ReadTag();
    return tag && tag->kind == Tag::Kind::Close && tag->name == name;
  }

  TRef<ZvObject*> ReadValue(const Tag& tag, int depth) {
    // A closing tag here means that a value is missing, as after the key in
    // "<dict><key>a</key></dict>". The limit on depth bounds the recursion, which the input would
    // otherwise control.
    if (tag.kind == Tag::Kind::Close || depth > kMaxPropertyListDepth) return nullptr;
    if (tag.name == "dict") return ReadDictionary(tag, depth);
    if (tag.name == "array") return ReadArray(tag, depth);
    const std::optional<std::string> text = ReadText(tag);
    if (!text) return nullptr;
    // A string keeps its white space; the other kinds are read from the trimmed text.
    if (tag.name == "string") return ZvString::withUTF8(*text);
    const std::string_view trimmed = Trim(*text);
    // Both "<true/>" and "<true></true>" pass, but not one with text in it.
    if (tag.name == "true" && trimmed.empty()) return kQkBooleanTrue;
    if (tag.name == "false" && trimmed.empty()) return kQkBooleanFalse;
    if (tag.name == "integer") {
      const auto value = ParseNumber<int64_t>(trimmed);
      return value ? ZvNumber::with(*value) : nullptr;
    }
    if (tag.name == "real") {
      const auto value = ParseNumber<double>(trimmed);
      return value ? ZvNumber::with(*value) : nullptr;
    }
    if (tag.name == "date") return ParseDate(trimmed);
    if (tag.name == "data") return ParseData(trimmed);
    return nullptr;
  }

  TRef<ZvObject*> ReadArray(const Tag& array, int depth) {
    std::vector<TRef<ZvObject*>> objects;
    // "<array/>" has no contents and no closing tag, so the loop is not entered and the array
    // stays empty.
    while (array.kind == Tag::Kind::Open) {
      const std::optional<Tag> tag = ReadTag();
      if (!tag) return nullptr;
      if (tag->kind == Tag::Kind::Close) {
        if (tag->name != array.name) return nullptr;
        break;
      }
      TRef<ZvObject*> value = ReadValue(*tag, depth + 1);
      if (!value) return nullptr;
      objects.push_back(std::move(value));
    }
    return ZvArray::with(std::move(objects));
  }

  TRef<ZvObject*> ReadDictionary(const Tag& dictionary, int depth) {
    QkDictionary::Map entries;
    while (dictionary.kind == Tag::Kind::Open) {
      const std::optional<Tag> tag = ReadTag();
      if (!tag) return nullptr;
      if (tag->kind == Tag::Kind::Close) {
        if (tag->name != dictionary.name) return nullptr;
        break;
      }
      if (tag->name != "key") return nullptr;
      const std::optional<std::string> text = ReadText(*tag);
      // The tag of the value is read only if the key was, since the reader must stand behind the
      // end of the key.
      const std::optional<Tag> valueTag = text ? ReadTag() : std::nullopt;
      if (!valueTag) return nullptr;
      TRef<ZvObject*> key = ZvString::withUTF8(*text);
      TRef<ZvObject*> value = ReadValue(*valueTag, depth + 1);
      if (!key || !value) return nullptr;
      // When a key comes twice, the later value stays.
      entries.insert_or_assign(std::move(key), std::move(value));
    }
    return ZvDictionary::with(std::move(entries));
  }

  // The text of an element that holds no other, up to and with its end.
  std::optional<std::string> ReadText(const Tag& tag) {
    std::string text;
    // An empty element returns "" without reading on.
    while (tag.kind == Tag::Kind::Open) {
      const size_t end = fRest.find_first_of("<&\r");
      if (end == fRest.npos) return std::nullopt;
      text += fRest.substr(0, end);
      fRest.remove_prefix(end);
      if (Skip("\r")) {  // XML has one line end
        // Of "\r\n" only the "\r" is dropped here, and the "\n" comes with the next piece. A "\r"
        // alone becomes "\n".
        if (!fRest.starts_with('\n')) text += '\n';
      } else if (Skip("&")) {
        const auto name = TakeUntil(";");
        if (!name || !AppendCharacter(text, *name)) return std::nullopt;
      } else if (Skip("<![CDATA[")) {
        const auto data = TakeUntil("]]>");
        if (!data) return std::nullopt;
        // Taken as it stands: "&amp;" in a CDATA section remains five characters.
        text += *data;
      } else if (Skip("<!--")) {
        // Comments must be caught before `ReadEnd`, which would skip one and then fail on any text
        // behind it, as in "a<!-- -->b".
        if (!TakeUntil("-->")) return std::nullopt;
      } else {
        // Any other tag must be this element's own end, so an element nested in text is refused.
        if (!ReadEnd(tag.name)) return std::nullopt;
        break;
      }
    }
    return text;
  }

  // What "&name;" stands for.
  static bool AppendCharacter(std::string& text, std::string_view name) {
    constexpr std::pair<std::string_view, char> kNamed[] = {
        {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}};
    for (const auto& [known, character] : kNamed) {
      if (name != known) continue;
      text += character;
      return true;
    }
    // "#x41" and "#65" both stand for "A".
    const int base = name.starts_with("#x") ? 16 : 10;
    if (!name.starts_with('#')) return false;
    name.remove_prefix(base == 16 ? 2 : 1);
    uint32_t character = 0;
    const char* const end = name.data() + name.size();
    const auto [stop, error] = std::from_chars(name.data(), end, character, base);
    // Zero, surrogates and values above the last code point are no characters.
    if (error != std::errc() || stop != end || character == 0 || character > 0x10FFFF ||
        (character >= 0xD800 && character <= 0xDFFF))
      return false;
    const auto unit = static_cast<char16_t>(character);
    // Above U+FFFF two units are needed. 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000
    // in the same step: U+1F600 gives D83D and DE00. For smaller characters the pair is computed
    // but not used.
    const char16_t pair[] = {static_cast<char16_t>(0xD7C0 + (character >> 10)),
                             static_cast<char16_t>(0xDC00 | (character & 0x3FF))};
    text += EncodeUtf8(character < 0x10000 ? std::u16string_view(&unit, 1)
                                           : std::u16string_view(pair, 2));
    return true;
  }

  std::string_view fRest;
};

// The text of the file as UTF-8, which it nearly always is. Strings are checked when they are made.
std::string TextOf(std::span<const uint8_t> bytes) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // The mark must go, because the reader does not count it as white space and would find no tag.
  if (text.starts_with("\xEF\xBB\xBF")) return std::string(text.substr(3));
  const bool bigEndian = text.starts_with("\xFE\xFF");
  if (!bigEndian && !text.starts_with("\xFF\xFE")) return std::string(text);
  std::u16string units;
  // Begins behind the two bytes of the mark. An odd byte at the end is dropped.
  for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
    // After FF FE the low byte comes first: 3C 00 is "<".
    const int high = bytes[bigEndian ? i : i + 1], low = bytes[bigEndian ? i + 1 : i];
    units.push_back(static_cast<char16_t>(high << 8 | low));
  }
  return EncodeUtf8(units);
}

}  // namespace

TRef<ZvObject*> ReadXMLPropertyList(std::span<const uint8_t> bytes) {
  // The temporary string lives until the end of this statement, so the reader's views stay valid
  // throughout.
  return Reader(TextOf(bytes)).ReadDocument();
}
