// The bytes of font files that hold nothing but their names.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace SampleFont {

enum NameID : uint16_t { kCopyright = 0, kFamilyName = 1, kFullName = 4, kVersion = 5 };
enum Locale : uint16_t { kAmerican = 0x409, kGerman = 0x407, kFrench = 0x40C };

struct Name {
  NameID name;
  std::u16string text;
  Locale locale = kAmerican;
};
using Font = std::vector<Name>;

// Big-endian, as font files are. Only the low 16 bits are kept: 0x10409 gives the bytes 04 09.
inline std::string Two(size_t number) {
  return {static_cast<char>(number >> 8), static_cast<char>(number)};
}
inline std::string Four(size_t number) {
  return Two(number >> 16) + Two(number);
}

// For a font that begins at `start` in its file.
inline std::string Bytes(const Font& font, size_t start = 0) {
  std::string records, texts;
  for (const Name& name : font) {
    // Platform 3 with encoding 1 means UTF-16. The length counts bytes, not units, and the offset
    // must be taken before this text is added to the others.
    records += Two(3) + Two(1) + Two(name.locale) + Two(name.name) + Two(2 * name.text.size()) +
               Two(texts.size());
    for (const char16_t unit : name.text) texts += Two(unit);
  }
  const std::string table = Two(0) + Two(font.size()) + Two(6 + records.size()) + records + texts;
  // 28 is 12 bytes of header and 16 of the one table entry. The offset counts from the start of
  // the file, not of the font.
  return Four(0x10000) + Two(1) + std::string(6, 0) + "name" + Four(0) + Four(start + 28) +
         Four(table.size()) + table;
}

inline std::string Collection(const std::vector<Font>& fonts) {
  std::string header = "ttcf" + Four(0x10000) + Four(fonts.size());
  std::string bodies;
  for (const Font& font : fonts) {
    // With two fonts the first begins at 12 + 8 = 20, so its name table is at 48.
    const size_t start = 12 + 4 * fonts.size() + bodies.size();
    header += Four(start);
    bodies += Bytes(font, start);
  }
  return header + bodies;
}

}  // namespace SampleFont
