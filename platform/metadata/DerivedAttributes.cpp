/*
 * Works out attributes from a file's resource values, its path, its stored attributes and the
 * record of recent files. One table pairs each attribute with the function that reads it and tells
 * whether it may be written. Both public functions look names up there, and a name that is missing
 * from it counts as simply stored and writable.
 */
#include "platform/metadata/DerivedAttributes.h"

#include <algorithm>
#include <array>

#include "platform/items/MetadataAttributes.h"
#include "platform/items/ResourceValues.h"
#include "platform/lists/RecentFiles.h"
#include "platform/metadata/MetadataKeys.h"

namespace {

// The key is a template argument so that each instance is a plain function that fits
// AttributeReader. A result that tests true is an error and gives null.
template <ZvString* const& key>
TRef<ZvObject*> URLValue(QkURLRef url) {
  TRef<ZvObject*> value;
  return QkURLCopyResourcePropertyForKey(url, key, value) ? nullptr : value;
}

TRef<ZvObject*> Path(QkURLRef url) {
  return url->path();
}

// A date stored with the file wins. A stored value of another type is passed over, and the record
// of recent files is asked by path instead.
TRef<ZvObject*> LastUsedDate(QkURLRef url) {
  TRef<ZvObject*> stored = _PwItemCopyExAttrWithURL(url, kPwItemLastUsedDate);
  if (stored && stored->typeID() == kQkTypeDate) return stored;
  const std::optional<QkAbsoluteTime> recorded = LastUsedDateOfPath(url->path()->utf8());
  return recorded ? ZvDate::with(*recorded) : nullptr;
}

TRef<ZvObject*> OpenDate(QkURLRef url) {
  TRef<ZvObject*> lastUsed = LastUsedDate(url);
  return lastUsed ? lastUsed : URLValue<kQkURLContentModificationDateKey>(url);
}

// An encoded tag is its name, then a line feed and its colour if it has one.
TRef<ZvObject*> TagNames(QkURLRef url) {
  const TRef<ZvObject*> stored = _PwItemCopyExAttrWithURL(url, _kPwItemUserTags);
  const auto tags = dynamic_cast<QkArrayRef>(stored.get());
  if (!tags) return nullptr;
  std::vector<TRef<ZvObject*>> names;
  for (const TRef<ZvObject*>& element : *tags) {
    const auto tag = dynamic_cast<QkStringRef>(element.get());
    if (!tag) continue;
    // "Work\n6" gives "Work", and a tag without a line feed is taken whole. "\n6" has no name and
    // is left out.
    const size_t length = tag->find(*"\n"_qk, tag->fullRange()).value_or(tag->length());
    if (length > 0) names.push_back(tag->substring({0, length}));
  }
  // A file whose tags yield no name has no value, rather than an empty array.
  return names.empty() ? nullptr : ZvArray::with(std::move(names));
}

struct DerivedAttribute {
  QkStringRef name;
  AttributeReader read;
  // A new entry is read only unless it says otherwise.
  bool isWritable = false;
};

// The table lives as long as the program, so the pointer returned stays valid. Names are compared
// by their text, and the name must not be null.
const DerivedAttribute* Find(QkStringRef name) {
  static const auto attributes = std::to_array<DerivedAttribute>({
      {kPwItemDisplayName, URLValue<kQkURLLocalizedNameKey>},
      {_kPwItemFileName, URLValue<kQkURLNameKey>},
      {kPwItemPath, Path},
      {kPwItemKind, URLValue<kQkURLLocalizedTypeDescriptionKey>},
      {kPwItemContentType, URLValue<kQkURLTypeIdentifierKey>},
      {kPwItemLogicalSize, URLValue<kQkURLTotalFileSizeKey>},
      {kPwItemPhysicalSize, URLValue<kQkURLTotalFileAllocatedSizeKey>},
      {kPwItemContentCreationDate, URLValue<kQkURLCreationDateKey>},
      {kPwItemFSContentChangeDate, URLValue<kQkURLContentModificationDateKey>},
      {kPwItemWayfenOpenDate, OpenDate},
      {kPwItemUserTags, TagNames},
      {_kPwItemWayfenLabel, URLValue<kQkURLLabelNumberKey>, /*isWritable=*/true},
      {kPwItemLastUsedDate, LastUsedDate, /*isWritable=*/true},
  });
  const auto found = std::ranges::find_if(
      attributes, [&](const DerivedAttribute& each) { return each.name->isEqualToString(*name); });
  return found == attributes.end() ? nullptr : &*found;
}

}  // namespace

AttributeReader ReaderOfDerivedAttribute(QkStringRef name) {
  const DerivedAttribute* const attribute = Find(name);
  return attribute ? attribute->read : nullptr;
}

bool IsReadOnlyAttribute(QkStringRef name) {
  const DerivedAttribute* const attribute = Find(name);
  return attribute && !attribute->isWritable;
}
