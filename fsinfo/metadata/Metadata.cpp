// A record's metadata item, and the attributes that are read and written through it.
#include "foundation/Cast.h"
#include "foundation/StatusTranslation.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "tamsket/PropertyCodes.h"

namespace {

// Answers with what `read` makes of the metadata record, which is attached first if that is
// allowed.
template <class Result>
Result ReadMetadata(const TFSInfo& record, NodeRequestOptions options, const auto& read) {
  if (HasAny(options, kOnlyWhatIsKnown) && !record.CachedPwItem()) return {nullptr, kStatusPending};
  record.GetPwItemRef();
  const TPwItemRecord::Ptr metadata = record.MetadataRecord();
  return metadata ? Result(read(*metadata)) : Result(nullptr, kStatusNoProperty);
}

}  // namespace

// -- The item

TRef<PwItemRef> TFSInfo::CachedPwItem() const {
  const TPwItemRecord::Ptr metadata = MetadataRecord();
  return metadata ? metadata->PwItem() : nullptr;
}

TRef<RzSearchableItem*> TFSInfo::RzItem() const {
  const TPwItemRecord::Ptr metadata = MetadataRecord();
  return metadata ? metadata->RzItem() : nullptr;
}

TRef<PwItemRef> TFSInfo::GetPwItemRef() const {
  if (IsCollaborationInvitation()) return nullptr;
  if (TRef<PwItemRef> cached = CachedPwItem()) return cached;
  // The record's path may lead to another file by now, and its reference never does.
  TRef<PwItemRef> item = PwItemCreateWithURL((ItemURL() ? CreateQkURLRef() : MakeURL()).get());
  if (item) SetPwItemRef(item.get());
  return item;
}

void TFSInfo::SetPwItemRef(PwItemRef item) const {
  if (!item) {
    Store(&TFSInfoOverflow::metadata, nullptr);
    return;
  }
  TPwItemRecord::Ptr metadata;
  {
    const std::lock_guard guard(fLock);
    if (!fOverflow) fOverflow = std::make_unique<TFSInfoOverflow>();
    if (!fOverflow->metadata) fOverflow->metadata = TPwItemRecord::Make(item);
    metadata = fOverflow->metadata;
  }
  const bool isOtherFile = metadata->PwItem().get() != item;
  metadata->SetPwItem(item);
  // After an atomic save a hit is given the new file. Its URLs are made again on first need.
  if (isOtherFile && IsQueryHit()) SetURLs(nullptr, nullptr);
}

// -- Comparing with another record of the item

void TFSInfo::FetchMetadataOf(const TFSInfo& older) const {
  const TPwItemRecord::Ptr known = older.MetadataRecord();
  const TRef<PwItemRef> olderItem = known ? known->PwItem() : nullptr;
  if (!olderItem) return;

  // For the same file this is the older item again. Asking anew lets that item find its file after
  // another program has moved it.
  TRef<PwItemRef> item = GetPwItemRef();
  if (!item && GetObjectIdentifier() == older.GetObjectIdentifier()) {
    item = olderItem;
    SetPwItemRef(item.get());
  }
  const TPwItemRecord::Ptr metadata = MetadataRecord();
  if (!item || !metadata) return;

  // A file that has just vanished must not report each of its attributes as changed.
  if (PwItemCopyAttribute(item.get(), kPwItemFSContentChangeDate)) {
    metadata->FetchAttributes(known->CopyCachedAttributesNames().get(), kFetchNow);
  } else {
    metadata->CopyAttributesCache(*known);
  }
}

void TFSInfo::SynchronizeQueryProperties(const TFSInfo& newer, PropertySet& changed) const {
  const TPwItemRecord::Ptr known = MetadataRecord();
  const TPwItemRecord::Ptr fresh = newer.MetadataRecord();
  if (known && fresh && known != fresh) known->SynchronizeQueryProperties(*fresh, changed);
}

// -- Attributes

wstd::optional_err<TRef<ZvObject*>, int> TFSInfo::CopyPwAttribute(
    const TString& name, NodeRequestOptions options) const {
  return ReadMetadata<TPwItemRecord::Value>(*this, options, [&](TPwItemRecord& metadata) {
    return metadata.CopyOrFetchPwAttribute(name, options);
  });
}

wstd::optional_err<TRef<QkDictionaryRef>, int> TFSInfo::CopyPwAttributes(
    QkArrayRef names, NodeRequestOptions options) const {
  using Result = wstd::optional_err<TRef<QkDictionaryRef>, int>;
  return ReadMetadata<Result>(*this, options, [&](TPwItemRecord& metadata) {
    return metadata.CopyOrFetchPwAttributes(names, options);
  });
}

wstd::optional_err<TRef<QkArrayRef>, int> TFSInfo::CopyPwAttributesAsArray(
    QkArrayRef names, NodeRequestOptions options) const {
  using Result = wstd::optional_err<TRef<QkArrayRef>, int>;
  return ReadMetadata<Result>(*this, options, [&](TPwItemRecord& metadata) {
    return metadata.CopyOrFetchPwAttributesAsArray(names, options);
  });
}

TRef<QkDictionaryRef> TFSInfo::CopyPwAttributes(const TString& selector) const {
  const TRef<PwItemRef> item = GetPwItemRef();
  if (!item) return nullptr;
  TRef<ZbType*> type;
  GetZbType(type, kNoOptions);
  if (!type) return nullptr;
  const TRef<ZvDictionary*> schema = PwSchemaCopyAttributesForContentType(type->identifier());
  ZvArray* const names =
      schema ? obix_cast<ZvArray>(schema->objectForKey(selector.Held())) : nullptr;
  const TRef<ZvDictionary*> values = PwItemCopyAttributes(item.get(), names);
  if (!values) return nullptr;

  const TRef<ZvMutableDictionary*> answer = obix_cast<ZvMutableDictionary>(values->mutableCopy());
  answer->setObject(names, "VKAttributesArray"_qk);
  answer->setObject(selector.Held()->copy().get(), "VKAttributesKey"_qk);
  return answer;
}

int32_t TFSInfo::SetPwAttributeIfAppropriate(Property code, QkTypeRef value) const {
  if (code != prWayfenComment) return kStatusOK;
  const TRef<PwItemRef> item = GetPwItemRef();
  if (!item) return kStatusNoItem;
  return TranslatePOSIXError(PwItemSetAttribute(item.get(), kPwItemWayfenComment, value), nullptr);
}

int32_t PropertyFunctions::GetItemGroupID(const PropertyRead& read) {
  const TPwItemRecord::Ptr metadata = read.record.MetadataRecord();
  if (!metadata) return kStatusNoProperty;
  return read.Answer(metadata->GetOrFetchInt16Attribute(_kPwItemGroupId));
}

int32_t PropertyFunctions::GetMenuRelevance(const PropertyRead& read) {
  const TPwItemRecord::Ptr metadata = read.record.MetadataRecord();
  if (!metadata) return kStatusNoProperty;
  return read.Answer(metadata->GetOrFetchInt64Attribute(kPwQueryResultMenuRelevance));
}
