// The tags that an item or a hit bears. fsaccess/items/TagEncoding.h has their two forms.
#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/files/WayfenLabel.h"
#include "platform/items/MetadataAttributes.h"

namespace {

TRef<QkArrayRef> CopyTagsForPath(const TFSInfo& record) {
  return qk_cast<QkArrayRef>(
      _PwItemCopyExAttrWithURL(record.QkURL().get(), _kPwItemUserTags).get());
}

TRef<QkArrayRef> CopyTagsForPwItem(const TFSInfo& record) {
  const TPwItemRecord::Ptr metadata = record.MetadataRecord();
  return metadata ? metadata->CopyArrayAttribute(_kPwItemUserTags) : nullptr;
}

TRef<QkArrayRef> TagDictionaries(QkArrayRef encodedTags) {
  if (!encodedTags) return nullptr;
  const TRef<ZvMutableArray*> tags = ZvMutableArray::withCapacity(encodedTags->count());
  for (const TRef<ZvObject*>& encoded : *encodedTags) {
    const auto [name, colour] = TagEncoding::DecodeEncodedTagString(encoded.get());
    if (name)
      tags->addObject(as_zv(TagEncoding::CreateTagDictionary(name.get(), colour.get())).get());
  }
  return tags;
}

TRef<ZvDictionary*> TagsAndLabel(QkArrayRef encodedTags, int16_t label) {
  return ZvDictionary::with(
      {{_kPwItemUserTags, as_zv(encodedTags)}, {_kPwItemWayfenLabel, ZvNumber::with(label)}});
}

// In both writers, null removes the tags.
int32_t WriteTagsForPath(const TFSInfo& record, QkArrayRef encodedTags, int16_t label) {
  const TRef<QkURLRef> url = record.QkURL();
  if (!_QkURLIsFileURL(url.get())) return kStatusNoItem;
  const ErrorNumber error =
      encodedTags
          ? _PwItemSetAttributesWithURL(url.get(), TagsAndLabel(encodedTags, label).get())
          : _PwItemRemoveAttributesWithURL(url.get(), ZvArray::with({_kPwItemUserTags}).get());
  return error ? kStatusNoItem : kStatusOK;
}

int32_t WriteTagsForPwItem(const TFSInfo& record, QkArrayRef encodedTags, int16_t label) {
  const TPwItemRecord::Ptr metadata = record.MetadataRecord();
  const TRef<PwItemRef> item = metadata ? metadata->PwItem() : nullptr;
  if (!item) return kStatusIOError;

  // Each value is cached as soon as the disk has it, whatever becomes of the other.
  const auto write = [&](QkStringRef name, const TRef<ZvObject*>& value) {
    if (PwItemSetAttribute(item.get(), name, value.get()) != kNoError) return false;
    metadata->SetAttributeValue(name, value);
    return true;
  };
  const bool written = write(_kPwItemUserTags, encodedTags ? encodedTags->copy() : nullptr) &&
                       write(_kPwItemWayfenLabel, ZvNumber::with(label));
  return written ? kStatusOK : kStatusIOError;
}

// A client in C can hand over any object as an array.
bool IsArrayOrNull(QkArrayRef value) {
  return !value || qk_cast<QkArrayRef>(value);
}

}  // namespace

TRef<QkArrayRef> TFSInfo::CopyTagsAndAttributes(bool fetch) const {
  if (IsQueryHit()) return TagDictionaries(CopyTagsForPwItem(*this).get());
  if (!fetch) return TagDictionaries(Stored(&TFSInfoOverflow::encodedTags).get());

  const TRef<QkArrayRef> encoded = CopyTagsForPath(*this);
  Store(&TFSInfoOverflow::encodedTags, encoded);
  Set(RecordFlag::kTagsFetched);
  return TagDictionaries(encoded.get());
}

int32_t TFSInfo::SetTagsAndAttributes(QkArrayRef tags, bool alreadyEncoded, int16_t label) {
  if (!IsArrayOrNull(tags)) return kStatusWrongType;
  TRef<QkArrayRef> encoded = tags && tags->count() > 0 ? tags : nullptr;
  if (encoded && !alreadyEncoded) {
    if (const int32_t status = TagEncoding::EncodedTags(tags, encoded)) return status;
  }
  return IsQueryHit() ? WriteTagsForPwItem(*this, encoded.get(), label)
                      : WriteTagsForPath(*this, encoded.get(), label);
}

int32_t TFSInfo::SetTagsAndAttributesLabel(QkArrayRef tagsAndLabel) {
  if (!IsArrayOrNull(tagsAndLabel)) return kStatusWrongType;
  TRef<QkArrayRef> encoded;
  int16_t label = 0;
  if (const int32_t status = TagEncoding::EncodedTagsAndLabel(tagsAndLabel, encoded, label))
    return status;

  InitializeIfQueryHit();
  int16_t oldLabel = 0;
  int32_t status = UpdateWayfenInfo(*this, [&](WayfenInfo& info) {
    oldLabel = WayfenLabel(info);
    SetWayfenLabel(info, label);
  });
  if (status != kStatusOK) return status;

  // When the volume has no room for the tags, the item must not keep their colour.
  status = SetTagsAndAttributes(encoded.get(), /*alreadyEncoded=*/true, label);
  if (status != kStatusOK) SetLabel(oldLabel);
  return status;
}

int32_t PropertyFunctions::GetTagsAndAttributes(const PropertyRead& read) {
  const TFSInfo& record = read.record;
  const bool isFinal =
      !read.IsCachedOnly() || record.IsQueryHit() || record.Has(RecordFlag::kTagsFetched);
  const TRef<QkArrayRef> known = record.CopyTagsAndAttributes(/*fetch=*/false);
  const TRef<QkArrayRef> tags =
      read.IsCachedOnly() ? known : record.CopyTagsAndAttributes(/*fetch=*/true);
  read.changed = !QkEqual(known.get(), tags.get());
  return read.Answer(tags.get(), isFinal ? kStatusOK : kStatusPending);
}

int32_t PropertyFunctions::SetTagsAndAttributes(const PropertyWrite& write) {
  return write.With<QkArrayRef>([&](QkArrayRef tags) {
    return write.record.SetTagsAndAttributes(tags, /*alreadyEncoded=*/false,
                                             write.record.GetLabel());
  });
}

int32_t PropertyFunctions::SetTagsAndAttributesLabel(const PropertyWrite& write) {
  return write.With<QkArrayRef>(
      [&](QkArrayRef pair) { return write.record.SetTagsAndAttributesLabel(pair); });
}
