// The tags that an item or a hit bears. fsaccess/items/TagEncoding.h has their two forms.
#include <optional>

#include "foundation/Cast.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/metadata/Labels.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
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

// In the writers, null removes the tags, and without a label the item keeps the one it has.
int32_t WriteTagsForPath(TFSInfo& record, QkArrayRef encodedTags, std::optional<int16_t> label) {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(record, item)) return status;
  ZvObject* const value = as_zv(encodedTags);
  const auto values = ZvDictionary::with({{_kPwItemUserTags, value ? value : kQkNull}});
  if (const ErrorNumber error = SetMetadataAttributes(item.place(), values.get()))
    return TranslatePOSIXError(error, nullptr);
  return encodedTags && label ? record.SetLabel(*label) : kStatusOK;
}

int32_t WriteTagsForPwItem(const TFSInfo& record, QkArrayRef encodedTags,
                           std::optional<int16_t> label) {
  const TPwItemRecord::Ptr metadata = record.MetadataRecord();
  const TRef<PwItemRef> item = metadata ? metadata->PwItem() : nullptr;
  if (!item) return kStatusIOError;

  // Each value is cached as soon as the disk has it, whatever becomes of the other.
  const auto write = [&](QkStringRef name, const TRef<ZvObject*>& value) -> int32_t {
    if (const ErrorNumber error = PwItemSetAttribute(item.get(), name, value.get()))
      return TranslatePOSIXError(error, nullptr);
    metadata->SetAttributeValue(name, value);
    return kStatusOK;
  };
  const int32_t status = write(_kPwItemUserTags, encodedTags ? encodedTags->copy() : nullptr);
  return status == kStatusOK && label ? write(_kPwItemWayfenLabel, ZvNumber::with(*label)) : status;
}

int32_t WriteTags(TFSInfo& record, QkArrayRef encodedTags, std::optional<int16_t> label) {
  if (encodedTags && encodedTags->count() == 0) encodedTags = nullptr;
  return record.IsQueryHit() ? WriteTagsForPwItem(record, encodedTags, label)
                             : WriteTagsForPath(record, encodedTags, label);
}

// What clients are told when tags cannot be written, whatever the cause.
int32_t StatusOfFailedWrite(const TFSInfo& record) {
  return record.IsQueryHit() ? kStatusIOError : kStatusNoItem;
}

// A client in C can hand over any object as an array.
bool IsArrayOrNull(QkArrayRef value) {
  return !value || qk_cast<QkArrayRef>(value);
}

int32_t SetTags(TFSInfo& record, QkArrayRef tags, bool alreadyEncoded,
                std::optional<int16_t> label) {
  if (!IsArrayOrNull(tags)) return kStatusWrongType;
  TRef<QkArrayRef> encoded = tags;
  if (!alreadyEncoded) {
    if (const int32_t status = TagEncoding::EncodedTags(tags, encoded)) return status;
  }
  return WriteTags(record, encoded.get(), label) ? StatusOfFailedWrite(record) : kStatusOK;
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
  return SetTags(*this, tags, alreadyEncoded, label);
}

int32_t TFSInfo::SetTagsAndAttributesLabel(QkArrayRef tagsAndLabel) {
  if (!IsArrayOrNull(tagsAndLabel)) return kStatusWrongType;
  TRef<QkArrayRef> encoded;
  int16_t label = 0;
  const int32_t status = TagEncoding::EncodedTagsAndLabel(tagsAndLabel, encoded, label);
  return status ? status : SetEncodedTagsAndLabel(*this, encoded.get(), label);
}

int32_t SetEncodedTagsAndLabel(TFSInfo& record, QkArrayRef encodedTags, int16_t label) {
  int16_t previous = 0;
  if (const int32_t status = ExchangeLabel(record, label, previous)) return status;
  const int32_t status = WriteTags(record, encodedTags, label);
  if (status == kStatusOK) return kStatusOK;

  // When the volume has no room for the tags, the item must not keep their colour.
  record.SetLabel(previous);
  // A refusal is what sends the caller to the helper.
  return status == kStatusAccessDenied ? status : StatusOfFailedWrite(record);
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
    // The record's own label may be an old one, and must not be written back.
    return SetTags(write.record, tags, /*alreadyEncoded=*/false, /*label=*/std::nullopt);
  });
}

int32_t PropertyFunctions::SetTagsAndAttributesLabel(const PropertyWrite& write) {
  return write.With<QkArrayRef>(
      [&](QkArrayRef pair) { return write.record.SetTagsAndAttributesLabel(pair); });
}
