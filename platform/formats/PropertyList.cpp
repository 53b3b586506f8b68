/*
 * Stands between callers and the two formats. The stream and file functions gather or send bytes
 * and leave the rest to the functions on bytes, which choose the binary or the XML code.
 * SortedEntries() gives the entries of a dictionary a fixed order.
 */
#include "platform/formats/PropertyList.h"

#include <algorithm>

#include "platform/formats/PropertyListFormats.h"

TRef<ZvObject*> QkPropertyListRead(std::span<const uint8_t> bytes) {
  // The size is tested first, as std::equal would read past the end of a shorter input. Whatever
  // lacks the mark, even no bytes at all, goes to the XML reader.
  const bool isBinary =
      bytes.size() >= kBinaryPropertyListMark.size() &&
      std::equal(kBinaryPropertyListMark.begin(), kBinaryPropertyListMark.end(), bytes.begin());
  return isBinary ? ReadBinaryPropertyList(bytes) : ReadXMLPropertyList(bytes);
}

TRef<ZvObject*> QkPropertyListRead(QkReadStreamRef stream) {
  const std::optional<std::vector<uint8_t>> bytes = stream->readToEnd();
  return bytes ? QkPropertyListRead(*bytes) : nullptr;
}

TRef<QkDictionaryRef> QkPropertyListReadDictionary(QkURLRef file) {
  const TRef<QkReadStreamRef> stream = QkReadStream::withURL(file);
  if (!stream || !stream->open()) return nullptr;
  const TRef<ZvObject*> list = QkPropertyListRead(stream.get());
  if (!list || list->typeID() != kQkTypeDictionary) return nullptr;
  return static_cast<QkDictionaryRef>(list.get());
}

TRef<ZvData*> QkPropertyListWrite(QkTypeRef list, QkPropertyListFormat format) {
  std::optional<std::vector<uint8_t>> bytes = format == QkPropertyListFormat::Binary
                                                  ? WriteBinaryPropertyList(list)
                                                  : WriteXMLPropertyList(list);
  return bytes ? ZvData::with(std::move(*bytes)) : nullptr;
}

size_t QkPropertyListWrite(QkTypeRef list, QkWriteStreamRef stream, QkPropertyListFormat format) {
  // The list is converted completely before the first byte is written, so a refused list leaves
  // the stream untouched.
  const TRef<ZvData*> data = QkPropertyListWrite(list, format);
  return data && stream->write(data->bytes()) ? data->length() : 0;
}

std::optional<std::vector<PropertyListEntry>> SortedEntries(const QkDictionary& dictionary) {
  std::vector<PropertyListEntry> entries;
  entries.reserve(dictionary.count());
  for (const auto& [key, value] : dictionary) {
    if (key->typeID() != kQkTypeString) return std::nullopt;
    // The entries point into the dictionary and do not own anything, so it must outlive them.
    entries.push_back({static_cast<QkStringRef>(key.get()), value.get()});
  }
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) {
    return QkStringCompare(a.key, b.key, kQkCompareLiteral) < 0;
  });
  return entries;
}
