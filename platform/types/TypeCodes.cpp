/*
 * Translates between four-character codes, their text and the identifiers of types. One small
 * table serves both directions, and a code that it does not settle gets a dynamic identifier from
 * the database. Numbers and text are converted byte by byte through the Roman encoding, without
 * the table.
 */
#include "platform/types/TypeCodes.h"

#include <optional>
#include <string>
#include <string_view>

#include "platform/types/TypeDatabase.h"

namespace {

constexpr struct {
  QkStringRef code;
  QkStringRef identifier;
} kCodes[] = {
    {"TEXT"_qk, "text/plain"_qk},      {"utf8"_qk, "text/plain;charset=utf-8"_qk},
    {"RTF "_qk, "application/rtf"_qk}, {"HTML"_qk, "text/html"_qk},
    {"PDF "_qk, "application/pdf"_qk}, {"JPEG"_qk, "image/jpeg"_qk},
    {"TIFF"_qk, "image/tiff"_qk},
};

}  // namespace

TRef<ZvString*> ZbTypeCopyPreferredTagWithClass(QkStringRef identifier, QkStringRef tagClass) {
  if (!QkEqual(tagClass, kZbTagClassOSType)) return nullptr;
  const TRef<ZbType*> type = ZbType::typeWithIdentifier(identifier);
  for (const auto& row : kCodes) {
    // The type's own identifier is compared, so an alias finds its row too.
    if (QkEqual(row.identifier, type ? type->identifier() : identifier))
      return ZvString::withUTF8(row.code->utf8());
  }
  return nullptr;
}

TRef<ZvString*> ZbTypeCreatePreferredIdentifierForTag(QkStringRef tagClass, QkStringRef tag,
                                                      QkStringRef conformingTo) {
  if (!tag || !QkEqual(tagClass, kZbTagClassOSType)) return nullptr;
  for (const auto& row : kCodes) {
    if (!QkEqual(row.code, tag)) continue;
    const TRef<ZbType*> type = ZbType::typeWithIdentifier(row.identifier);
    // A `conformingTo` that names no type has nothing below it, so the code then ends up dynamic.
    if (type &&
        (!conformingTo || type->conformsToType(ZbType::typeWithIdentifier(conformingTo).get())))
      return type->identifier();
  }
  // The tag keeps its case: "HTML" is in the table, but "html" becomes "x-dynamic/data.html".
  return TypeDatabase::shared().dynamicType(tag->utf8())->identifier();
}

bool ZbTypeIsDynamic(QkStringRef identifier) {
  const TRef<ZbType*> type = ZbType::typeWithIdentifier(identifier);
  return type && type->isDynamic();
}

TRef<ZvString*> ZbCreateStringForOSType(uint32_t code) {
  std::string bytes;
  // The cast keeps the lowest eight bits: 0x54455854 gives 0x54, 0x45, 0x58, 0x54, which is
  // "TEXT".
  for (const int shift : {24, 16, 8, 0}) bytes.push_back(static_cast<char>(code >> shift));
  return ZvString::withRomanText(bytes);
}

uint32_t ZbGetOSTypeFromString(QkStringRef text) {
  const std::optional<std::string> bytes = text ? text->romanText() : std::nullopt;
  if (!bytes || bytes->size() != sizeof(uint32_t)) return 0;
  uint32_t code = 0;
  // Without the cast to uint8_t, a byte from 0x80 up could be negative and would overwrite the
  // higher bits.
  for (const char byte : *bytes) code = code << 8 | static_cast<uint8_t>(byte);
  return code;
}
