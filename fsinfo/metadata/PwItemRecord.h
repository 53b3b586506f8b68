// TPwItemRecord, the metadata record: a metadata item or a search-index item, with a cache of its
// attributes. What a query delivered with a hit, or what was read once, is answered without the
// disk. The copies of a file information record share one.
//
// Any thread may call. The disk is asked outside the lock, so two threads may fetch one attribute
// at the same time, and the later value stays.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <variant>

#include "foundation/OptionalErr.h"
#include "foundation/Property.h"
#include "foundation/String.h"
#include "fsinfo/RequestOptions.h"
#include "fsinfo/metadata/AttributesValues.h"
#include "platform/metadata/MetadataItem.h"
#include "platform/metadata/SearchableItem.h"
#include "platform/objects/UnfairLock.h"
#include "platform/objects/Values.h"
#include "platform/types/Type.h"

class TFSInfo;

class TPwItemRecord {
 public:
  using Ptr = std::shared_ptr<TPwItemRecord>;
  using Value = wstd::optional_err<TRef<ZvObject*>, int>;  // null with status 0: known to be absent

  static Ptr Make(PwItemRef item) { return std::make_shared<TPwItemRecord>(item); }
  static Ptr Make(RzSearchableItem* item) { return std::make_shared<TPwItemRecord>(item); }
  explicit TPwItemRecord(PwItemRef item) : fItem(TRef<PwItemRef>(item)) {}
  explicit TPwItemRecord(RzSearchableItem* item) : fItem(TRef<RzSearchableItem*>(item)) {}

  // -- The item. One of the two is null.

  TRef<PwItemRef> PwItem() const;
  TRef<RzSearchableItem*> RzItem() const;
  void SetPwItem(PwItemRef item);  // the cache stays

  // -- The cache. None of these asks the disk.

  // -8074 for a name that is not cached. A search-index item answers without the cache.
  Value CopyAttributeValue(const TString& name) const;
  // False or null unless a value of that type is cached.
  bool BooleanAttribute(const TString& name) const;
  TRef<QkArrayRef> CopyArrayAttribute(const TString& name) const;
  TRef<QkArrayRef> CopyCachedAttributesNames() const;

  void SetAttributeValue(const TString& name, TRef<ZvObject*> value);
  void CopyAttributesCache(const TPwItemRecord& other);
  // Keeps what a query gathered for this hit, absent values included.
  // LATER(searches): CacheProperties, which calls this with the query's names and values.
  void CacheAttributes(QkArrayRef names,
                       const std::function<TRef<ZvObject*>(QkStringRef name)>& valueOf);

  void SetLabel(int16_t label);
  void SetLastUsedDate(QkAbsoluteTime time);
  void SetReturnToSenderID(const TString& identifier);
  void InvalidateLastUsedAndAddedDates();  // drops only the last-used date

  // -- Reads that fill the cache. The options are kOnlyWhatIsKnown and kFetchNow.

  Value CopyOrFetchPwAttribute(const TString& name, NodeRequestOptions options);
  // What has no value is left out of the dictionary, and is kQkNull in the array.
  TRef<QkDictionaryRef> CopyOrFetchPwAttributes(QkArrayRef names, NodeRequestOptions options);
  TRef<QkArrayRef> CopyOrFetchPwAttributesAsArray(QkArrayRef names, NodeRequestOptions options);
  void FetchAttributes(QkArrayRef names, NodeRequestOptions options = kNoOptions);

  // With `fetch` it reads again what is cached. The missing date when there is none.
  QkAbsoluteTime GetOrFetchTimeAttribute(const TString& name, bool fetch);
  bool GetOrFetchIsResumableCopyTarget();

  // -- Reads that leave the cache alone, since a difference between two caches becomes an event.

  TString GetOrFetchStringAttribute(const TString& name) const;
  // -1 when there is no number, but 0 when a search-index item has none and nothing is cached.
  int16_t GetOrFetchInt16Attribute(const TString& name) const;
  int64_t GetOrFetchInt64Attribute(const TString& name) const;

  TString GetOrFetchDisplayName() const;  // may be empty
  TString GetOrFetchRawName() const;
  TString GetOrFetchKind() const;
  TRef<ZbType*> GetOrFetchZbType() const;  // asks the disk once at most
  TString GetOrFetchReturnToSenderID() const;
  TString GetOrFetchKwHighlightID() const;      // empty unless the item is known to be shared
  TString GetOrFetchOstrelSharePerson() const;  // the owner's name; empty for the user's own

  // Adds the properties whose attributes differ in the cache of a fresher record of the item.
  void SynchronizeQueryProperties(const TPwItemRecord& newer, std::set<Property>& changed) const;

 private:
  std::optional<TRef<ZvObject*>> Cached(const TString& name) const;
  TAttributesValues CopyCache() const;
  TRef<ZvObject*> Read(const TString& name) const;  // from the item
  TRef<ZvObject*> ReadAndCache(const TString& name);

  // All guarded by fLock. Nothing else is locked while it is held.
  mutable UnfairLock fLock;
  std::variant<TRef<PwItemRef>, TRef<RzSearchableItem*>> fItem;
  TAttributesValues fCache;
  mutable std::optional<TString> fFetchedContentType;  // for a type that the query did not deliver
};

// The record's display name, or "?" when it has none.
TString GetOrFetchDisplayNameForPwItem(const TPwItemRecord& record);

// What tells one hit of a search from another.
struct HitIdentity {
  TRef<PwItemRef> item;
  TRef<RzSearchableItem*> searchItem;
};

// The order of hits: -1, 0 for the same hit, or 1. It holds only within a process.
int CompareHits(const HitIdentity& a, const HitIdentity& b);
int CompareHits(const TFSInfo& a, const TFSInfo& b);
