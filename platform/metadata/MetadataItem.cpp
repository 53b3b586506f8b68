/*
 * Gives each file one shared item, known by a reference URL and the file's identity rather than by
 * its path. Every access to attributes first asks currentURL where the file is now, and gives up
 * if it is gone. Reading then uses the derived reader for that name, or else the stored attribute.
 * Writing refuses derived attributes that are read only, and passes the rest on to be stored.
 */
#include "platform/metadata/MetadataItem.h"

#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/DerivedAttributes.h"
#include "platform/objects/InternedObjects.h"

namespace {

TRef<ZvObject*> ReadAttribute(QkURLRef url, QkStringRef name) {
  const AttributeReader read = ReaderOfDerivedAttribute(name);
  return read ? read(url) : _PwItemCopyExAttrWithURL(url, name);
}

// An object that is not a string, or a path where no file is found, gives null.
TRef<PwItemRef> ItemAtPath(QkTypeRef object) {
  const auto path = dynamic_cast<QkStringRef>(object);
  return path ? PwItem::withURL(ZvURL::fileURL(path, /*isDirectory=*/false).get()) : nullptr;
}

// Arrays get kQkNull for a missing item, so that each result keeps the index of its path.
TRef<ZvObject*> ItemOrNullObject(const TRef<PwItemRef>& item) {
  return item ? static_cast<ZvObject*>(item.get()) : kQkNull;
}

}  // namespace

bool PwItem::File::operator==(const File& other) const {
  return identity == other.identity && reference->isEqual(other.reference.get());
}

// Uses only parts that the comparison above also looks at, so equal files get equal keys.
size_t PwItem::KeyOf(const File& file) {
  return file.reference->hash() ^ file.identity.file;
}

// The shared table does not keep items alive, so an item must take itself out before its memory
// goes.
PwItem::~PwItem() {
  InternedObjects<PwItem>::shared().Forget(this);
}

TRef<PwItem*> PwItem::withURL(QkURLRef url) {
  if (!_QkURLIsFileURL(url)) return nullptr;
  const TRef<ZvURL*> reference = QkURLCreateFileReferenceURL(url);
  // The identity is taken through the reference, so that both describe the same file. Without an
  // identity there is no item.
  const std::optional<QkFileIdentity> identity = QkURLGetFileIdentity(reference.get());
  if (!identity) return nullptr;
  return InternedObjects<PwItem>::shared().Get(File{reference, *identity});
}

TRef<ZvURL*> PwItem::currentURL() const {
  TRef<ZvURL*> url = QkURLCreateFilePathURL(fFile.reference.get());
  // The path found may by now belong to another file. Comparing identities makes sure that
  // attributes are not read from or written to that one.
  return QkURLGetFileIdentity(url.get()) == fFile.identity ? url : nullptr;
}

std::string PwItem::description() const {
  return "<PwItem " + std::to_string(fFile.identity.file) + ">";
}

TRef<PwItemRef> PwItemCreateWithURL(QkURLRef url) {
  return PwItem::withURL(url);
}

TRef<ZvArray*> PwItemCreateForAbsolutePaths(QkArrayRef paths) {
  std::vector<TRef<ZvObject*>> items;
  items.reserve(paths->count());
  for (const TRef<ZvObject*>& path : *paths)
    items.push_back(ItemOrNullObject(ItemAtPath(path.get())));
  return ZvArray::with(std::move(items));
}

TRef<ZvArray*> _PwItemsCreateWithFileIdsAndAbsolutePathsOnDevice(
    QkArrayRef paths, std::span<const uint64_t> fileIDs) {
  std::vector<TRef<ZvObject*>> items;
  items.reserve(paths->count());
  for (size_t i = 0; i < paths->count(); ++i) {
    const TRef<PwItemRef> item = ItemAtPath(paths->objectAtIndex(i));
    // A path now taken by a different file counts as missing. With three paths and two IDs, the
    // third result is kQkNull.
    const bool isExpected = item && i < fileIDs.size() && item->identity().file == fileIDs[i];
    items.push_back(ItemOrNullObject(isExpected ? item : nullptr));
  }
  return ZvArray::with(std::move(items));
}

// Null can mean a null argument, a file that is gone or an attribute without a value. The caller
// cannot tell these apart.
TRef<ZvObject*> PwItemCopyAttribute(PwItemRef item, QkStringRef name) {
  const TRef<ZvURL*> url = item && name ? item->currentURL() : nullptr;
  return url ? ReadAttribute(url.get(), name) : nullptr;
}

TRef<ZvDictionary*> PwItemCopyAttributes(PwItemRef item, QkArrayRef names) {
  // The file is located once for all the names. Null means that it could not be found, whereas a
  // file that has none of the attributes gives an empty dictionary.
  const TRef<ZvURL*> url = item && names ? item->currentURL() : nullptr;
  if (!url) return nullptr;
  QkDictionary::Map values;
  for (const TRef<ZvObject*>& element : *names) {
    const auto name = dynamic_cast<QkStringRef>(element.get());
    if (!name) continue;
    if (TRef<ZvObject*> value = ReadAttribute(url.get(), name))
      values.emplace(name->copy(), std::move(value));
  }
  return ZvDictionary::with(std::move(values));
}

TRef<ZvURL*> _PwItemCopyRealQkURL(PwItemRef item) {
  return item ? item->currentURL() : nullptr;
}

TRef<ZvDictionary*> PwSchemaCopyAttributesForContentType(QkStringRef contentType) {
  if (!contentType || contentType->length() == 0) return nullptr;
  // Nothing indexes the contents of files, so that every type has the same attributes.
  return ZvDictionary::with(
      {{kPwAttributeDisplayValues,
        ZvArray::with({kPwItemKind, kPwItemLogicalSize, kPwItemContentCreationDate,
                       kPwItemFSContentChangeDate, kPwItemLastUsedDate, kPwItemUserTags,
                       kPwItemWayfenComment})}});
}

ErrorNumber PwItemSetAttribute(PwItemRef item, QkStringRef name, QkTypeRef value) {
  if (!name) return kEINVAL;
  // A dictionary cannot hold a null pointer, so kQkNull stands in for an absent value.
  ZvObject* const stored = value ? const_cast<ZvObject*>(value) : kQkNull;
  return PwItemSetAttributes(item, ZvDictionary::with({{name, stored}}).get());
}

ErrorNumber PwItemSetAttributes(PwItemRef item, QkDictionaryRef values) {
  if (!item || !values) return kEINVAL;
  // All names are checked before anything is written. A dictionary with both kPwItemLastUsedDate,
  // which is writable, and kPwItemPath, which is not, returns ENOTSUP and leaves the date as it
  // was.
  for (const auto& [key, value] : *values) {
    const auto name = dynamic_cast<QkStringRef>(key.get());
    if (!name) return kEINVAL;
    if (IsReadOnlyAttribute(name)) return kENOTSUP;
  }
  const TRef<ZvURL*> url = item->currentURL();
  return url ? _PwItemSetAttributesWithURL(url.get(), values) : kENOENT;
}

ErrorNumber PwItemsSetAttributes(QkArrayRef items, QkArrayRef dictionaries) {
  if (!items || !dictionaries || items->count() != dictionaries->count()) return kEINVAL;
  ErrorNumber first = kNoError;
  // A failure does not stop the items after it, and what was written before it stays. If the
  // results are no error, ENOENT and EINVAL, the call returns ENOENT. An element of the wrong
  // type, such as kQkNull for a missing item, becomes null in the cast and yields EINVAL for its
  // place only.
  for (size_t i = 0; i < items->count(); ++i) {
    const ErrorNumber error =
        PwItemSetAttributes(dynamic_cast<PwItemRef>(items->objectAtIndex(i)),
                            dynamic_cast<QkDictionaryRef>(dictionaries->objectAtIndex(i)));
    if (first == kNoError) first = error;
  }
  return first;
}
