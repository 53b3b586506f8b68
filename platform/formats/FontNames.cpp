/*
 * Reads the names in a font file, one set for each font. ReadFontNames turns the languages into
 * locale numbers, ReadFontOffsets tells where the fonts begin, ReadNameTable loads the table of
 * names of each, and FindName picks the record that suits the locales best. Counts and offsets
 * come from the file, so they are capped or compared with what was really read before a text is
 * taken.
 */
#include "platform/formats/FontNames.h"

#include <unicode/uloc.h>

#include <algorithm>
#include <optional>
#include <string_view>

#include "platform/formats/BigEndian.h"

namespace {

enum NameID : uint16_t { kCopyright = 0, kFamilyName = 1, kFullName = 4, kVersion = 5 };
enum PlatformID : uint16_t { kUnicodePlatform = 0, kRomanPlatform = 1, kLocalePlatform = 3 };

constexpr size_t kHeaderSize = 12;      // of a font and of a collection
constexpr size_t kTableEntrySize = 16;  // tag, checksum, offset, length
constexpr size_t kNameHeaderSize = 6;   // format, count, offset of the texts
constexpr size_t kNameRecordSize = 12;  // platform, encoding, language, name, length, offset

// A collection may claim billions of fonts; this bounds the list and the work.
constexpr size_t kMostFonts = 1024;
// A text is found by two 16-bit offsets and has a 16-bit length.
constexpr size_t kLargestNameTable = 3 * 0x10000;

// A language without a country, which rank matches with English of any country.
constexpr uint32_t kEnglish = 0x9;
constexpr uint32_t kLanguageMask = 0x3FF;  // the rest of a locale's number is the country

// A big-endian number. What lies beyond the bytes reads as 0.
template <class T>
T NumberAt(std::string_view bytes, size_t offset) {
  // The first test keeps the subtraction from wrapping below zero.
  if (offset > bytes.size() || bytes.size() - offset < sizeof(T)) return 0;
  return LoadBigEndian<T>(reinterpret_cast<const uint8_t*>(&bytes[offset]));
}

// Fewer bytes where the file ends.
std::string ReadAt(int file, uint64_t offset, size_t size) {
  std::string bytes(size, 0);
  size_t count = 0;
  // After an error the result is empty, which callers treat like a file that ends there.
  if (Files::Read(file, offset, {reinterpret_cast<uint8_t*>(bytes.data()), size}, count)) return {};
  bytes.resize(count);
  return bytes;
}

struct NameRecord {
  uint16_t platform, encoding, language, name, length, offset;

  // Such a text consists of 16-bit units; text() relies on this for every record that is not
  // Roman.
  bool isWide() const {
    return platform == kUnicodePlatform ||
           (platform == kLocalePlatform && (encoding <= 1 || encoding == 10));
  }
  bool isRoman() const { return platform == kRomanPlatform && encoding == 0; }

  // Less is better.
  size_t rank(std::span<const uint32_t> locales) const {
    // The place in the list is the rank. With locales 0x407 and 0x9, a record of 0x407 ranks 0 and
    // one of 0x409 ranks 1, since 0x409 & 0x3FF is 0x9. A record of another platform with language
    // 0 ranks 2, and all others 3.
    for (size_t i = 0; platform == kLocalePlatform && i < locales.size(); ++i) {
      if (language == locales[i] || (language & kLanguageMask) == locales[i]) return i;
    }
    const bool isEnglish = platform != kLocalePlatform && language == 0;
    return locales.size() + (isEnglish ? 0 : 1);
  }

  TRef<ZvString*> text(std::string_view texts) const {
    // FindName has checked that offset and length lie within the texts; substr would throw for an
    // offset beyond them.
    const std::string_view bytes = texts.substr(offset, length);
    if (isRoman()) return ZvString::withRomanText(bytes);
    std::u16string units;
    // An odd byte at the end is dropped.
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) units.push_back(NumberAt<uint16_t>(bytes, i));
    return ZvString::withCharacters(units);
  }
};

TRef<ZvString*> FindName(std::string_view table, NameID name, std::span<const uint32_t> locales) {
  // A table too short for its header fails the test below: with no bytes the count reads as 0, but
  // the records would still end at 6.
  const size_t recordsEnd = kNameHeaderSize + NumberAt<uint16_t>(table, 2) * kNameRecordSize;
  const size_t textsStart = NumberAt<uint16_t>(table, 4);
  if (recordsEnd > table.size() || textsStart > table.size()) return nullptr;
  const std::string_view texts = table.substr(textsStart);

  std::optional<NameRecord> best;
  for (size_t start = kNameHeaderSize; start < recordsEnd; start += kNameRecordSize) {
    const auto field = [&](size_t index) { return NumberAt<uint16_t>(table, start + 2 * index); };
    const NameRecord record = {field(0), field(1), field(2), field(3), field(4), field(5)};
    if (record.name != name || !(record.isWide() || record.isRoman())) continue;
    // An empty text is passed over, or it could win by its language and hide one that says
    // something. Offsets count from the start of the texts, not of the table.
    if (record.length == 0 || size_t{record.offset} + record.length > texts.size()) continue;
    // Among equal ranks the first record stays.
    if (!best || record.rank(locales) < best->rank(locales)) best = record;
  }
  return best ? best->text(texts) : nullptr;
}

// Nothing when no font begins there.
std::optional<std::string> ReadNameTable(int file, uint64_t font) {
  const std::string header = ReadAt(file, font, kHeaderSize);
  if (NumberAt<uint32_t>(header, 0) != 0x10000 && !header.starts_with("OTTO") &&
      !header.starts_with("true"))
    return std::nullopt;
  // The count has 16 bits, so the entries take at most 65535 * 16 bytes, about 1 MB.
  const std::string entries =
      ReadAt(file, font + kHeaderSize, NumberAt<uint16_t>(header, 4) * kTableEntrySize);
  for (size_t entry = 0; entry + kTableEntrySize <= entries.size(); entry += kTableEntrySize) {
    if (entries.compare(entry, 4, "name") != 0) continue;
    // The offset counts from the start of the file even within a collection, so that of the font
    // is not added.
    return ReadAt(file, NumberAt<uint32_t>(entries, entry + 8),
                  std::min<size_t>(NumberAt<uint32_t>(entries, entry + 12), kLargestNameTable));
  }
  return std::nullopt;
}

std::vector<uint32_t> ReadFontOffsets(int file) {
  const std::string header = ReadAt(file, 0, kHeaderSize);
  // A file that is no collection is taken as a single font at its start.
  if (!header.starts_with("ttcf")) return {0};
  const size_t count = std::min<size_t>(NumberAt<uint32_t>(header, 8), kMostFonts);
  const std::string list = ReadAt(file, kHeaderSize, count * sizeof(uint32_t));
  std::vector<uint32_t> offsets;
  for (size_t i = 0; i + sizeof(uint32_t) <= list.size(); i += sizeof(uint32_t))
    offsets.push_back(NumberAt<uint32_t>(list, i));
  return offsets;
}

}  // namespace

std::vector<FontNames> ReadFontNames(const Files::Place& place,
                                     std::span<const std::string> languages) {
  OpenFile file;
  if (Files::OpenRegularFile(place, Files::Access::Read, Files::Links::RefuseLast, file)) return {};

  std::vector<uint32_t> locales;
  for (const std::string& language : languages) {
    // ICU gives 0 for a locale without a number; such a language is left out. The others keep
    // their order, which decides the rank.
    if (const uint32_t locale = uloc_getLCID(language.c_str())) locales.push_back(locale);
  }
  // English comes last, for names that have none of the languages asked for.
  locales.push_back(kEnglish);

  std::vector<FontNames> fonts;
  for (const uint32_t offset : ReadFontOffsets(file.descriptor())) {
    const std::optional<std::string> table = ReadNameTable(file.descriptor(), offset);
    // One font that cannot be read, or has no table of names, discards those already found, so the
    // result covers every font listed or is empty.
    if (!table) return {};
    fonts.push_back({.fullName = FindName(*table, kFullName, locales),
                     .familyName = FindName(*table, kFamilyName, locales),
                     .version = FindName(*table, kVersion, locales),
                     .copyright = FindName(*table, kCopyright, locales)});
  }
  return fonts;
}
