// The colour label of an item, a hit or a tag.
#include "fsinfo/metadata/Labels.h"

#include <algorithm>

#include "fsinfo/Helper.h"
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/metadata/QueryHits.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/files/WayfenLabel.h"
#include "platform/items/LabelColors.h"
#include "platform/metadata/Collation.h"
#include "tamsket/PropertyCodes.h"

namespace {

constexpr NodeRequestOptions kDontTellSearches{0x8};
constexpr auto kLastLabel = static_cast<int16_t>(kLabelColors.size());

int32_t SetLabelOfTag(const TFSInfo& tag, int16_t label) {
  const std::shared_ptr<TFileListItem> entry = tag.GetFileListItem();
  return entry ? entry->SetTagLabel(label) : kStatusNoProperty;
}

int32_t SetLabelThroughHelper(const TFSInfo& record, int16_t label, NodeRequestOptions options) {
  if (!HasAny(options, kMayInteract) || !record.IsLocalVolume()) return kStatusAccessDenied;
  const std::unique_ptr<IHelper> helper = MakeHelper(HasAny(options, kElevated));
  if (!helper) return kStatusAccessDenied;
  if (const int32_t status = helper->Connect()) return status;
  return helper->SetLabel(record.QkURL().get(), record.Path(), label);
}

int32_t SetLabelOfHit(const PropertyWrite& write) {
  TFSInfo::Ptr target;
  if (const int32_t status = write.record.FollowAlias(write.options, target)) return status;
  if (!target) return kStatusNoItem;
  // On a volume without file references, the target is whatever has the hit's path now.
  const TRef<PwItemRef> item = write.record.CachedPwItem();
  if (target->GetPwItemRef().get() != item.get()) return kStatusNotFound;

  const int32_t status = PropertyFunctions::SetLabel(
      {*target, write.value, write.volume, write.options | kDontTellSearches});
  if (status == kStatusOK) NotifyHitsOfChange(write.value, prLabel, item.get());
  return status;
}

}  // namespace

int16_t TFSInfo::GetLabel() const {
  if (IsTag()) {
    if (const auto entry = GetFileListItem()) return entry->TagLabel();
    const int16_t named = LabelNumberForLegacyTagName(Name());
    return named ? named : static_cast<int16_t>(Stored(&TFSInfoOverflow::type));
  }
  if (IsQueryHit()) {
    const TPwItemRecord::Ptr metadata = MetadataRecord();
    if (!metadata) return 0;
    return std::max<int16_t>(metadata->GetOrFetchInt16Attribute(_kPwItemWayfenLabel), 0);
  }
  return WayfenLabel(GetWayfenInfo());
}

int32_t ExchangeLabel(const TFSInfo& record, int16_t label, int16_t& previous) {
  return UpdateWayfenInfo(record, [&](WayfenInfo& info) {
    previous = WayfenLabel(info);
    SetWayfenLabel(info, label);
  });
}

int32_t TFSInfo::SetLabel(int16_t label) {
  int16_t previous = 0;
  return ExchangeLabel(*this, label, previous);
}

void TFSInfo::SetPwItemLabel(int16_t label) const {
  if (const TPwItemRecord::Ptr metadata = MetadataRecord()) metadata->SetLabel(label);
}

int16_t TFSInfo::LabelNumberForLegacyTagName(const TString& name) {
  const TRef<ZvData*> key = _PwStringCopyCollationData(name.Held(), kPwCollationOfTagNames);
  for (int16_t label = 1; label <= kLastLabel; ++label) {
    const TRef<ZvData*> labelKey =
        _PwStringCopyCollationData(LocalizedNameOfLabel(label).get(), kPwCollationOfTagNames);
    if (key->isEqual(labelKey.get())) return label;
  }
  return 0;
}

bool TFSInfo::IsLabelTagNode() const {
  if (!IsTag() || !GetFileListItem()) return false;
  const TRef<QkStringRef> name = LocalizedNameOfLabel(GetLabel());
  return name && Name() == name;
}

int32_t PropertyFunctions::SetLabel(const PropertyWrite& write) {
  TFSInfo& record = write.record;
  if (record.IsQueryHit()) return SetLabelOfHit(write);

  return write.With<int16_t>([&](int16_t label) -> int32_t {
    if (record.IsVirtual() && label == record.GetLabel()) return kStatusOK;
    if (record.IsTag()) return SetLabelOfTag(record, label);

    int16_t previous = 0;
    const int32_t status = ExchangeLabel(record, label, previous);
    if (status == kStatusAccessDenied) return SetLabelThroughHelper(record, label, write.options);
    if (status == kStatusOK && label != previous && !HasAny(write.options, kDontTellSearches))
      NotifyHitsOfChange(write.value, prLabel, record.GetPwItemRef().get());
    return status;
  });
}
