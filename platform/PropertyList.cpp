/*
 * Reads and writes property lists through their XML form, and puts a dictionary's entries in a
 * fixed order by key.
 */
#include "platform/PropertyList.h"

#include <algorithm>

#include "platform/PropertyListFormats.h"

TRef<ZvObject*> QkPropertyListRead(std::span<const uint8_t> bytes) {
  return ReadXMLPropertyList(bytes);
}

TRef<ZvData*> QkPropertyListWrite(QkTypeRef list, QkPropertyListFormat) {
  const std::optional<std::string> text = WriteXMLPropertyList(list);
  if (!text) return nullptr;
  return ZvData::with(std::vector<uint8_t>(text->begin(), text->end()));
}

// Nothing when a key is no string, even if the others are.
std::optional<std::vector<PropertyListEntry>> SortedEntries(const QkDictionary& dictionary) {
  std::vector<PropertyListEntry> entries;
  entries.reserve(dictionary.count());
  for (const auto& [key, value] : dictionary) {
    if (key->typeID() != QkTypeID::String) return std::nullopt;
    entries.push_back({static_cast<QkStringRef>(key.get()), value.get()});
  }
  // Sorted by key, the entries no longer depend on the order in which the dictionary is walked.
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) {
    return QkStringCompare(a.key, b.key, kQkCompareLiteral) < 0;
  });
  return entries;
}
