#include "fsinfo/metadata/PwItemRecord.h"

#include <mutex>
#include <unordered_map>

#include "foundation/Cast.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/types/TypeCache.h"
#include "platform/sources/SourceKeys.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/Status.h"

namespace {

TString StringOf(const TRef<ZvObject*>& value) {
  return qk_cast<QkStringRef>(value.get());
}

// The search index has other names for some attributes of files.
TRef<ZvObject*> RzAttribute(const RzSearchableItem& item, const TString& name) {
  if (name == kPwItemDisplayName) {
    static const TString& linkPrefix = *new TString("Link: "_qk);
    ZvObject* const value = item.attributeForKey(kPwItemFilename);
    const TString text = StringOf(value);
    return text.BeginsWith(linkPrefix) ? text.SubStringFrom(linkPrefix.Length()).Held()->copy()
                                       : value;
  }
  if (ZvObject* const value = item.attributeForKey(name.Held())) return value;
  if (name == _kPwItemFileName) return item.attributeForKey(kPwItemFilename);
  if (name == kPwItemFSContentChangeDate) return item.attributeForKey(kPwItemContentCreationDate);
  return nullptr;
}

// The property that a change of each attribute is reported as.
const std::unordered_map<TString, Property>& GetAttributePropertyDictionary() {
  static const auto& properties = *new std::unordered_map<TString, Property>{
      {kPwItemDisplayName, prDisplayName},
      {kPwItemContentCreationDate, prCreationDate},
      {kPwItemFSContentChangeDate, prModificationDate},
      {kPwItemLastUsedDate, prLastUsedDate},
      {_kPwItemWayfenLabel, prLabel},
      {_kPwItemGroupId, prItemGroupID},
      {kPwItemKind, prKind},
      {kPwItemContentType, prZbType},
      {kPwItemPhysicalSize, prPhysicalSize},
      {kPwItemLogicalSize, prLogicalSize},
      {kPwItemDateAdded, prDateAdded},
      {kPwQueryResultMenuRelevance, prPwSortIdentifier},
      {_kPwItemUserTags, prWayfenTagAndAttrs},
      {kPwItemIsApplicationManaged, prIsApplicationManaged},
      {_kPwItemFileName, prName},
      {kPwItemResumableCopy, prIsResumableCopyTarget},
      {_kPwItemIsShared, prIsTopLevelSharedItem},
      {_kPwItemOwnerName, prOstrelSharePersonString},
      {kPwItemCollaborationIdentifier, prKwHighlightID},
      {kPwItemReturnToSenderID, prOriginatorInfo},
  };
  return properties;
}

}  // namespace

// -- The item

TRef<PwItemRef> TPwItemRecord::PwItem() const {
  const std::lock_guard guard(fLock);
  const auto* const item = std::get_if<TRef<PwItemRef>>(&fItem);
  return item ? *item : nullptr;
}

TRef<RzSearchableItem*> TPwItemRecord::RzItem() const {
  const std::lock_guard guard(fLock);
  const auto* const item = std::get_if<TRef<RzSearchableItem*>>(&fItem);
  return item ? *item : nullptr;
}

void TPwItemRecord::SetPwItem(PwItemRef item) {
  // The old item is released after the lock.
  decltype(fItem) other = TRef<PwItemRef>(item);
  const std::lock_guard guard(fLock);
  if (other != fItem) fFetchedContentType.reset();
  fItem.swap(other);
}

TRef<ZvObject*> TPwItemRecord::Read(const TString& name) const {
  if (const TRef<RzSearchableItem*> item = RzItem()) return RzAttribute(*item, name);
  return PwItemCopyAttribute(PwItem().get(), name.Held());
}

// -- The cache

std::optional<TRef<ZvObject*>> TPwItemRecord::Cached(const TString& name) const {
  const std::lock_guard guard(fLock);
  const auto* const entry = fCache.Find(name);
  return entry ? std::optional(entry->value) : std::nullopt;
}

TAttributesValues TPwItemRecord::CopyCache() const {
  const std::lock_guard guard(fLock);
  return fCache;
}

TPwItemRecord::Value TPwItemRecord::CopyAttributeValue(const TString& name) const {
  if (name.IsEmpty()) return {nullptr, kStatusNoValue};
  if (RzItem()) return Read(name);
  const auto cached = Cached(name);
  return cached ? Value(*cached) : Value(nullptr, kStatusPending);
}

bool TPwItemRecord::BooleanAttribute(const TString& name) const {
  return Cached(name).value_or(nullptr).get() == kQkBooleanTrue;
}

TRef<QkArrayRef> TPwItemRecord::CopyArrayAttribute(const TString& name) const {
  return qk_cast<QkArrayRef>(Cached(name).value_or(nullptr).get());
}

TRef<QkArrayRef> TPwItemRecord::CopyCachedAttributesNames() const {
  std::vector<TRef<ZvObject*>> names;
  for (const auto& entry : CopyCache()) names.push_back(entry.name.Held());
  return ZvArray::with(std::move(names));
}

void TPwItemRecord::SetAttributeValue(const TString& name, TRef<ZvObject*> value) {
  const std::lock_guard guard(fLock);
  fCache.AddValue(name, std::move(value));
}

void TPwItemRecord::CopyAttributesCache(const TPwItemRecord& other) {
  if (&other == this) return;
  TAttributesValues cache = other.CopyCache();
  const std::lock_guard guard(fLock);
  std::swap(fCache, cache);
}

void TPwItemRecord::CacheAttributes(
    QkArrayRef names, const std::function<TRef<ZvObject*>(QkStringRef name)>& valueOf) {
  if (!names) return;
  for (const TRef<ZvObject*>& element : *names) {
    if (const auto name = qk_cast<QkStringRef>(element.get()))
      SetAttributeValue(name, valueOf(name));
  }
}

void TPwItemRecord::SetLabel(int16_t label) {
  SetAttributeValue(_kPwItemWayfenLabel, ZvNumber::with(label));
}

void TPwItemRecord::SetLastUsedDate(QkAbsoluteTime time) {
  SetAttributeValue(kPwItemLastUsedDate, ZvDate::with(time));
}

void TPwItemRecord::SetReturnToSenderID(const TString& identifier) {
  SetAttributeValue(kPwItemReturnToSenderID, identifier.Held()->copy());
}

void TPwItemRecord::InvalidateLastUsedAndAddedDates() {
  const std::lock_guard guard(fLock);
  fCache.RemoveValueForKey(kPwItemLastUsedDate);
}

// -- Reads that fill the cache

TRef<ZvObject*> TPwItemRecord::ReadAndCache(const TString& name) {
  TRef<ZvObject*> value = Read(name);
  SetAttributeValue(name, value);
  return value;
}

TPwItemRecord::Value TPwItemRecord::CopyOrFetchPwAttribute(const TString& name,
                                                           NodeRequestOptions options) {
  if (name.IsEmpty()) return {nullptr, kStatusNoValue};
  if (!RzItem() && !HasAny(options, kFetchNow)) {
    Value cached = CopyAttributeValue(name);
    if (cached.error != kStatusPending || HasAny(options, kOnlyWhatIsKnown)) return cached;
  }
  return ReadAndCache(name);
}

TRef<QkDictionaryRef> TPwItemRecord::CopyOrFetchPwAttributes(QkArrayRef names,
                                                             NodeRequestOptions options) {
  const TRef<QkArrayRef> values = CopyOrFetchPwAttributesAsArray(names, options);
  const TRef<ZvMutableDictionary*> byName = ZvMutableDictionary::withCapacity(values->count());
  for (size_t i = 0; i < values->count(); ++i) {
    ZvObject* const value = values->objectAtIndex(i);
    if (value != kQkNull) byName->setObject(value, names->objectAtIndex(i));
  }
  return byName;
}

TRef<QkArrayRef> TPwItemRecord::CopyOrFetchPwAttributesAsArray(QkArrayRef names,
                                                               NodeRequestOptions options) {
  const TRef<ZvMutableArray*> values = ZvMutableArray::withCapacity(names ? names->count() : 0);
  if (!names) return values;
  for (const TRef<ZvObject*>& name : *names) {
    const TRef<ZvObject*> value = CopyOrFetchPwAttribute(StringOf(name), options).value;
    values->addObject(value ? value.get() : kQkNull);
  }
  return values;
}

void TPwItemRecord::FetchAttributes(QkArrayRef names, NodeRequestOptions options) {
  if (!names) return;
  for (const TRef<ZvObject*>& name : *names) CopyOrFetchPwAttribute(StringOf(name), options);
}

QkAbsoluteTime TPwItemRecord::GetOrFetchTimeAttribute(const TString& name, bool fetch) {
  TRef<ZvObject*> value;
  if (RzItem()) {
    value = Read(name);
    if (!qk_cast<QkDateRef>(value.get())) value = nullptr;
    SetAttributeValue(name, value);
  } else {
    value = fetch ? ReadAndCache(name) : Cached(name).value_or(nullptr);
  }
  const auto date = qk_cast<QkDateRef>(value.get());
  return date ? date->absoluteTime() : kMissingDate;
}

bool TPwItemRecord::GetOrFetchIsResumableCopyTarget() {
  return qk_cast<QkStringRef>(CopyOrFetchPwAttribute(kPwItemResumableCopy, kNoOptions).value.get());
}

// -- Reads that leave the cache alone

TString TPwItemRecord::GetOrFetchStringAttribute(const TString& name) const {
  const auto cached = Cached(name);
  return StringOf(cached ? *cached : Read(name));
}

int16_t TPwItemRecord::GetOrFetchInt16Attribute(const TString& name) const {
  return static_cast<int16_t>(GetOrFetchInt64Attribute(name));
}

int64_t TPwItemRecord::GetOrFetchInt64Attribute(const TString& name) const {
  const auto cached = Cached(name);
  const TRef<ZvObject*> value = cached ? *cached : Read(name);
  if (const auto number = qk_cast<QkNumberRef>(value.get())) return number->int64Value();
  return !cached && RzItem() ? 0 : -1;
}

TString TPwItemRecord::GetOrFetchDisplayName() const {
  TString name = GetOrFetchStringAttribute(kPwItemDisplayName);
  if (!name.IsEmpty()) return name;
  const TRef<ZvURL*> url = _PwItemCopyRealQkURL(PwItem().get());
  return url ? url->lastPathComponent() : TString();
}

TString TPwItemRecord::GetOrFetchRawName() const {
  return GetOrFetchStringAttribute(_kPwItemFileName);
}

TString TPwItemRecord::GetOrFetchKind() const {
  return GetOrFetchStringAttribute(kPwItemKind);
}

TRef<ZbType*> TPwItemRecord::GetOrFetchZbType() const {
  std::optional<TString> identifier;
  {
    const std::lock_guard guard(fLock);
    const auto* const delivered = fCache.Find(kPwItemContentType);
    identifier = delivered ? StringOf(delivered->value) : fFetchedContentType;
  }
  if (!identifier) {
    identifier = StringOf(Read(kPwItemContentType));
    const std::lock_guard guard(fLock);
    fFetchedContentType = identifier;
  }
  return TypeForZBO(*identifier);
}

TString TPwItemRecord::GetOrFetchReturnToSenderID() const {
  return GetOrFetchStringAttribute(kPwItemReturnToSenderID);
}

TString TPwItemRecord::GetOrFetchKwHighlightID() const {
  if (!BooleanAttribute(_kPwItemIsShared)) return {};
  return GetOrFetchStringAttribute(kPwItemCollaborationIdentifier);
}

TString TPwItemRecord::GetOrFetchOstrelSharePerson() const {
  const TString role = GetOrFetchStringAttribute(_kPwItemSharedItemCurrentUserRole);
  if (role == kQkURLUbiquitousSharedItemRoleOwner) return {};
  return GetOrFetchStringAttribute(_kPwItemOwnerName);
}

TString GetOrFetchDisplayNameForPwItem(const TPwItemRecord& record) {
  const TString name = record.GetOrFetchDisplayName();
  return name.IsEmpty() ? TString("?"_qk) : name;
}

// -- Comparing

void TPwItemRecord::SynchronizeQueryProperties(const TPwItemRecord& newer,
                                               std::set<Property>& changed) const {
  // An invitation was accepted and has become a file.
  if (RzItem() && newer.PwItem()) changed.insert({prAttributeChanged, prIconRef, prDisplayName});

  const auto& properties = GetAttributePropertyDictionary();
  for (const TString& name : CopyCache().NamesThatDifferFrom(newer.CopyCache())) {
    const auto found = properties.find(name);
    changed.insert(found == properties.end() ? prAttributeChanged : found->second);
  }
}

int CompareHits(const HitIdentity& a, const HitIdentity& b) {
  if (a.item.get() != b.item.get()) return std::less()(a.item.get(), b.item.get()) ? -1 : 1;

  const auto compare = [&](ZvString* (RzSearchableItem::*text)() const) {
    const auto of = [&](const RzSearchableItem* item) { return item ? (item->*text)() : ""_qk; };
    return QkStringCompare(of(a.searchItem.get()), of(b.searchItem.get()), kQkCompareLiteral);
  };
  const int order = compare(&RzSearchableItem::uniqueIdentifier);
  return order ? order : compare(&RzSearchableItem::bundleID);
}
