// Type, creator and the other fields of an item's 32 bytes of legacy information.
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/properties/PropertyFunctions.h"

namespace {

using LocationField = WayfenField<Point, 10>;
// Of folders.
using ViewField = WayfenField<uint16_t, 14>;
using IconOriginField = WayfenField<Point, 16>;
using ExtendedFlagsField = WayfenField<uint16_t, 24>;

// A folder has no such codes: it keeps the rectangle of its window in their place.
template <class Field>
int32_t WriteCode(const TFSInfo& item, uint32_t code, uint32_t TFSInfoOverflow::*stored) {
  if (item.IsContainer()) return kStatusOK;
  const int32_t status = UpdateWayfenInfo(item, [&](WayfenInfo& info) { Field::Set(info, code); });
  if (status == kStatusOK) item.Store(stored, code);
  return status;
}

}  // namespace

WayfenInfo TFSInfo::GetWayfenInfo() const {
  const auto values = ReadValue(kResourceValueWayfenInfo);
  return values ? values->wayfenInfo : WayfenInfo();
}

int32_t TFSInfo::SetType(uint32_t type) {
  return WriteCode<WayfenTypeField>(*this, type, &TFSInfoOverflow::type);
}

int32_t TFSInfo::SetCreator(uint32_t creator) {
  return WriteCode<WayfenCreatorField>(*this, creator, &TFSInfoOverflow::creator);
}

bool TFSInfo::HasBeenInited() const {
  return !Has(RecordFlag::kNeverFetched) && GetWayfenFlags() & kWayfenIsInited;
}

int16_t TFSInfo::GetOldViewStyle() const {
  if (!HasBeenInited() || !IsContainer()) return 0;
  const WayfenInfo info = GetWayfenInfo();
  if (ViewField::Of(info) & 0x0E00) return 1;
  if (ViewField::Of(info) & 0x0040) return 2;
  if (!(ExtendedFlagsField::Of(info) & 0x2000)) return 3;
  return ExtendedFlagsField::Of(info) & 0x0800 ? 4 : 5;
}

Point TFSInfo::GetOldLocation() const {
  const Point location =
      !IsVolumeRoot() && HasBeenInited() ? LocationField::Of(GetWayfenInfo()) : Point();
  return location == Point() ? Point{-1, -1} : location;
}

Point TFSInfo::GetOldIconOrigin() const {
  return IsContainer() && HasBeenInited() ? IconOriginField::Of(GetWayfenInfo()) : Point();
}

// -- Properties

int32_t PropertyFunctions::SetType(const PropertyWrite& write) {
  return write.With<uint32_t>([&](uint32_t type) {
    return write.record.IsVirtual() ? kStatusOK : write.record.SetType(type);
  });
}

int32_t PropertyFunctions::SetCreator(const PropertyWrite& write) {
  return write.With<uint32_t>([&](uint32_t creator) {
    return write.record.IsVirtual() ? kStatusOK : write.record.SetCreator(creator);
  });
}

int32_t PropertyFunctions::SetIsStationery(const PropertyWrite& write) {
  return write.With<bool>([&](bool isStationery) {
    if (isStationery == write.record.IsStationery()) return kStatusOK;
    return UpdateWayfenFlags(write.record, kWayfenIsStationery,
                             isStationery ? kWayfenIsStationery : 0);
  });
}
