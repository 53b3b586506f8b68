/*
 * Implements the values that list sources and files exchange: properties that share one dictionary
 * until they are changed, entries identified by a number, and the comparisons that decide whether
 * a list must be written. Empty properties are kept as null throughout, and equality relies on
 * that. A target is described either by derived, which goes by the URL alone, or by setTarget,
 * which asks the disk and the mount table.
 */
#include "platform/lists/ListContents.h"

#include <algorithm>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/items/Bookmark.h"
#include "platform/lists/ListItemKeys.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeLabels.h"
#include "platform/volumes/VolumeValues.h"

namespace {

// 32-bit FNV-1a. Files hold these numbers, so the function must never change.
uint32_t IdentifierFor(std::string_view key) {
  uint32_t hash = 2166136261;
  // The cast matters where char is signed: the byte 0xC3 would else enter as 0xFFFFFFC3 and give
  // another identifier.
  for (const char byte : key) hash = (hash ^ static_cast<uint8_t>(byte)) * 16777619;
  // ListFile refuses an identifier of 0 when it reads.
  return hash != 0 ? hash : 1;
}

}  // namespace

ListProperties::ListProperties(QkDictionaryRef values) {
  if (values && values->count() != 0) fValues = static_cast<QkDictionaryRef>(values->copy().get());
}

void ListProperties::set(QkStringRef key, const TRef<ZvObject*>& value) {
  QkDictionary::Map values;
  if (fValues) values.insert(fValues->begin(), fValues->end());
  if (value) {
    values.insert_or_assign(key->copy(), value);
  } else {
    values.erase(key->copy());
  }
  // Back to null when the last value goes, so that setting and removing a key equals never having
  // set it.
  fValues = values.empty() ? nullptr : ZvDictionary::with(std::move(values));
}

bool ListProperties::operator==(const ListProperties& other) const {
  if (!fValues || !other.fValues) return fValues == other.fValues;
  // The number 1 equals the Boolean true, but only the Boolean counts as one.
  return fValues->count() == other.fValues->count() &&
         std::ranges::all_of(*fValues, [&](const auto& pair) {
           // With equal counts, finding each key of one side in the other is enough. A missing key
           // gives null, which QkEqual must reject before typeID is called.
           const ZvObject* const value = other.fValues->objectForKey(pair.first.get());
           return QkEqual(pair.second.get(), value) && pair.second->typeID() == value->typeID();
         });
}

ListEntry ListEntry::derived(std::string_view key, QkURLRef target) {
  ListEntry entry{.id = IdentifierFor(key), .isDerived = true};
  if (!target) return entry;
  entry.bookmark = QkURLCreateBookmarkDataOfPlace(target);
  entry.properties.set(kXjSharedFileListItemTargetName, target->lastPathComponent());
  entry.properties.set(kXjSharedFileListItemTargetIsDirectory,
                       QkBooleanWith(target->hasDirectoryPath()));
  return entry;
}

ErrorNumber ListEntry::setTarget(QkURLRef target) {
  TRef<ZvData*> data;
  if (const TRef<QkErrorRef> error = QkURLCreateBookmarkData(target, nullptr, data))
    return static_cast<ErrorNumber>(error->code());
  bookmark = data;
  if (!target->isFileURL()) return kNoError;

  FileStatus status;
  if (const ErrorNumber error = Files::Status(*target->path(), status)) return error;
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(status);
  // Only the mount point itself counts: "/media/usb" is a volume, "/media/usb/a" a plain item on
  // it.
  const bool isVolume = mount && mount->isVolume && mount->path == target->path()->utf8();
  properties.set(kXjSharedFileListItemTargetName, isVolume
                                                      ? ZvString::withFileName(VolumeNameOf(*mount))
                                                      : target->lastPathComponent());
  properties.set(kXjSharedFileListItemTargetIsDirectory,
                 QkBooleanWith(status.kind == ItemKind::Folder));
  properties.set(kXjSharedFileListItemTargetIsVolume, QkBooleanWith(isVolume));
  // isVolume is tested first, as mount may be null.
  properties.set(kXjSharedFileListItemIsEjectableVolume,
                 QkBooleanWith(isVolume && IsVolumeEjectable(*mount)));
  return kNoError;
}

bool ListEntry::operator==(const ListEntry& other) const {
  return id == other.id && isDerived == other.isDerived && QkEqual(name.get(), other.name.get()) &&
         QkEqual(bookmark.get(), other.bookmark.get()) && properties == other.properties;
}

std::vector<ListEntry>::iterator ListContents::find(uint32_t id) {
  return std::ranges::find(entries, id, &ListEntry::id);
}

bool ListContents::has(uint32_t id) const {
  return std::ranges::find(entries, id, &ListEntry::id) != entries.end();
}

bool ListContents::holdsTheSameAs(const ListContents& other) const {
  // Vectors compare in order, so moving an entry counts as a change and gets written.
  return entries == other.entries && properties == other.properties;
}
