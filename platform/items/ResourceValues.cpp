/*
 * Answers questions about a file URL's item by key, and also writes, fetches ahead or forgets such
 * values. A key is sorted step by step: unknown ones go to the source reader, then come parts of
 * the URL itself, the item's type, packed facts, and last single objects read from contents or
 * volume. Facts and objects both live in the URL's `knownValues()`, which reading fills and which
 * setting and clearing drop in part or whole. Setting collects its changes first and writes only
 * if all were accepted.
 */
#include "platform/items/ResourceValues.h"

#include "platform/files/FolderReader.h"
#include "platform/items/ItemChanges.h"
#include "platform/items/Placeholder.h"
#include "platform/items/URLFacts.h"
#include "platform/items/ValueSources.h"
#include "platform/sources/SourceKeys.h"
#include "platform/types/ItemType.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeValues.h"

namespace {

// A path of one character, such as "/", has no parent: the null becomes a missing value, not an
// error.
TRef<ZvURL*> ParentOf(QkURLRef url) {
  const TRef<ZvString*> path = url->path();
  if (path->length() == 1) return nullptr;
  return ZvURL::fileURL(path->deletingLastPathComponent().get(), true);
}

ErrorNumber CountEntries(QkURLRef folder, TRef<ZvObject*>& count) {
  OpenFile file;
  std::vector<FolderEntry> entries;
  const TRef<ZvString*> path = folder->path();
  // The kind that led here may have been known for a while, so a link that now stands in the
  // folder's place is refused instead of followed.
  if (const ErrorNumber error = Files::OpenFolder(*path, Files::Links::RefuseLast, file))
    return error;
  if (const ErrorNumber error = Files::ReadFolder(file.descriptor(), entries)) return error;
  count = ZvNumber::with(static_cast<int64_t>(entries.size()));
  return kNoError;
}

// Values that are not made of facts. Only what was read for this one is kept.
ErrorNumber ReadValue(ResourceKey key, QkURLRef url, TRef<ZvObject*>& value) {
  ItemFacts facts;
  if (const ErrorNumber error = KnowFacts(url, kStatusFacts, facts)) return error;
  switch (key) {
    case ResourceKey::DirectoryEntryCount:
      return facts.kind == ItemKind::Folder ? CountEntries(url, value) : kNoError;
    case ResourceKey::ContentType:
      value = TypeFromContents(url);
      return kNoError;
    case ResourceKey::StratafilePlaceholderDictionary:
      value = const_cast<QkDictionary*>(PlaceholderDictionary(url).get());
      return kNoError;
    default:
      // Keys that get this far are taken as volume keys. `mounts` must outlive the use of
      // `volume`, which points into the table that it holds.
      const std::shared_ptr<const MountTable> mounts = MountTable::current();
      const Mount* const volume = mounts->volume(facts.volume);
      return volume ? ReadVolumeValue(key, *volume, value) : kENODEV;
  }
}

// The disk is read between getObject and keepObject. The `moment` from the miss goes back with the
// value, and if keepObject declines it, the loop looks and reads again instead of answering with
// it. A read error ends the loop with nothing kept.
ErrorNumber KnowValue(ResourceKey key, QkURLRef url, TRef<ZvObject*>& value) {
  KnownValues& known = url->knownValues();
  uint32_t moment = 0;
  while (!known.getObject(key, value, moment)) {
    if (const ErrorNumber error = ReadValue(key, url, value)) return error;
    if (known.keepObject(key, value, moment)) break;
  }
  return kNoError;
}

TRef<ZvObject*> KnownValue(ResourceKey key, QkURLRef url) {
  TRef<ZvObject*> value;
  uint32_t moment = 0;
  url->knownValues().getObject(key, value, moment);
  return value;
}

// The null test comes before the cast, so an unknown type stays null. Whatever key is neither the
// type itself nor its identifier gets the description, so callers check IsPartOfType first.
TRef<ZvObject*> PartOfType(ResourceKey key, const TRef<ZvObject*>& object) {
  if (!object || key == ResourceKey::ContentType) return object;
  const auto& type = static_cast<const ZbType&>(*object);
  return key == ResourceKey::TypeIdentifier ? type.identifier() : type.localizedDescription();
}

// The URL keeps a type only when the contents had to tell it.
ErrorNumber KnowType(QkURLRef url, TRef<ZvObject*>& type) {
  ItemFacts facts;
  if (const ErrorNumber error = KnowFacts(url, kTypeFacts, facts)) return error;
  // Null here means that name and facts do not settle the type; KnowValue then has the contents
  // looked at and keeps the result.
  type = TypeFromFacts(*url->lastPathComponent(), facts);
  return type ? kNoError : KnowValue(ResourceKey::ContentType, url, type);
}

TRef<ZvObject*> KnownType(QkURLRef url) {
  ItemFacts facts;
  url->knownValues().getFacts(facts);
  // Part of the facts is not enough to name a type, so the answer stays null until some read has
  // filled them in.
  if ((facts.known & kTypeFacts) != kTypeFacts) return nullptr;
  if (ZbType* const type = TypeFromFacts(*url->lastPathComponent(), facts)) return type;
  return KnownValue(ResourceKey::ContentType, url);
}

// Values that nothing here gives to any item.
bool IsAlwaysMissing(ResourceKey key) {
  return key == ResourceKey::TagNames;
}

// What the URL itself tells.
bool IsPartOfURL(ResourceKey key) {
  return key == ResourceKey::Path || key == ResourceKey::ParentDirectoryURL;
}

TRef<ZvObject*> PartOfURL(ResourceKey key, QkURLRef url) {
  if (key == ResourceKey::Path) return FileSystemPathOf(url);
  return ParentOf(url);
}

TRef<QkErrorRef> Apply(QkURLRef url, const ItemChanges& changes) {
  if (!url || !url->isFileURL()) return ErrorAbout(url, kEINVAL);
  const TRef<ZvString*> path = url->path();
  const ErrorNumber error = changes.apply(*path);
  // Comes before the error is passed on, so after a failed write, too, the next read asks the
  // disk.
  url->knownValues().forgetFacts();
  return ErrorAbout(url, error);
}

}  // namespace

// -- Single values

TRef<QkErrorRef> QkURLCopyResourcePropertyForKey(QkURLRef url, QkStringRef name,
                                                 TRef<ZvObject*>& value) {
  // Cleared first, so that a missing value or an early error does not hand back what the caller
  // had in it.
  value = nullptr;
  if (!url || !url->isFileURL()) return ErrorAbout(url, kEINVAL);
  const ResourceKey key = ResourceKeyNamed(name);
  if (key == ResourceKey::Unknown) return ErrorAbout(url, SourceKeyReader(url).Read(name, value));
  if (IsPartOfURL(key)) {
    value = PartOfURL(key, url);
    return nullptr;
  }
  if (IsAlwaysMissing(key) || IsToldByVolumeNotice(key, url, value)) return nullptr;
  if (IsPartOfType(key)) {
    // `value` holds the whole type for a moment; PartOfType then swaps it for the part that was
    // asked for.
    if (const ErrorNumber error = KnowType(url, value)) return ErrorAbout(url, error);
    value = PartOfType(key, value);
    return nullptr;
  }
  // Zero groups means that the key is not made of facts and is kept as an object of its own.
  if (const uint8_t groups = FactsFor(key)) {
    ItemFacts facts;
    if (const ErrorNumber error = KnowFacts(url, groups, facts)) return ErrorAbout(url, error);
    value = ValueFromFacts(key, url, facts);
    return nullptr;
  }
  return ErrorAbout(url, KnowValue(key, url, value));
}

TRef<ZvObject*> _QkURLCopyResourcePropertyForKeyFromCache(QkURLRef url, QkStringRef name) {
  if (!url || !url->isFileURL()) return nullptr;
  const ResourceKey key = ResourceKeyNamed(name);
  if (IsPartOfURL(key)) return PartOfURL(key, url);
  if (IsPartOfType(key)) return PartOfType(key, KnownType(url));
  if (const uint8_t groups = FactsFor(key)) {
    ItemFacts facts;
    url->knownValues().getFacts(facts);
    // Every needed group must be there: with groups 0b011 and known 0b001 the masked result is
    // 0b001, so the answer is null.
    return (facts.known & groups) == groups ? ValueFromFacts(key, url, facts) : nullptr;
  }
  return KnownValue(key, url);
}

TRef<QkErrorRef> QkURLCopyResourcePropertiesForKeys(QkURLRef url, QkArrayRef keys,
                                                    TRef<QkDictionaryRef>& values) {
  values = nullptr;
  // Fetching the facts of all keys first lets the loop below answer those keys from the URL.
  if (TRef<QkErrorRef> error = QkURLPrefetchResourceProperties(url, ResourceKeySet(keys)))
    return error;
  const TRef<ZvMutableDictionary*> found = ZvMutableDictionary::withCapacity(keys->count());
  SourceKeyReader sources(url);
  for (const TRef<ZvObject*>& key : *keys) {
    if (key->typeID() != kQkTypeString) return ErrorAbout(url, kEINVAL);
    const auto name = static_cast<QkStringRef>(key.get());
    TRef<ZvObject*> value;
    const TRef<QkErrorRef> error = ResourceKeyNamed(name) == ResourceKey::Unknown
                                       ? ErrorAbout(url, sources.Read(name, value))
                                       : QkURLCopyResourcePropertyForKey(url, name, value);
    if (error) return error;
    if (value) found->setObject(value.get(), key.get());
  }
  // Set only here, so an error at any key leaves the caller with null and not with a partial
  // dictionary.
  values = found.get();
  return nullptr;
}

TRef<QkErrorRef> QkURLPrefetchResourceProperties(QkURLRef url, const ResourceKeySet& keys) {
  ItemFacts facts;
  // `facts` is thrown away; what KnowFacts leaves with the URL is what counts. Contents types and
  // volume values are not facts and are still read when asked for.
  return ErrorAbout(url, KnowFacts(url, keys.facts(), facts));
}

TRef<QkErrorRef> QkURLSetResourcePropertyForKey(QkURLRef url, QkStringRef key, QkTypeRef value) {
  ItemChanges changes;
  const ErrorNumber error = changes.add(ResourceKeyNamed(key), value);
  return error ? ErrorAbout(url, error) : Apply(url, changes);
}

TRef<QkErrorRef> QkURLSetResourcePropertiesForKeys(QkURLRef url, QkDictionaryRef values) {
  ItemChanges changes;
  // One bad entry returns before Apply, so none of the others is written.
  const ErrorNumber error = changes.add(values);
  return error ? ErrorAbout(url, error) : Apply(url, changes);
}

void QkURLClearResourcePropertyCacheForKey(QkURLRef url, QkStringRef name) {
  if (!url) return;
  const ResourceKey key = ResourceKeyNamed(name);
  // A type may rest on facts or on a kept contents type, so both must go.
  if (IsPartOfType(key)) {
    url->knownValues().forgetFacts();
    url->knownValues().forgetObject(ResourceKey::ContentType);
  } else if (FactsFor(key)) {
    // Facts go as a whole: clearing the size also drops the known dates.
    url->knownValues().forgetFacts();
  } else {
    url->knownValues().forgetObject(key);
  }
}

void QkURLClearResourcePropertyCache(QkURLRef url) {
  if (url) url->knownValues().forgetAll();
}
