// Giving an item a custom icon, and taking it away.
#include "fsinfo/FSInfo.h"
#include "fsinfo/Helper.h"
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/icons/IconFile.h"
#include "platform/icons/Icon.h"

using enum IconFile::Kind;

namespace {

// A fresh record of the item that bears the icon. The caller's may never have been fetched, and
// knows nothing of an icon that was set through it.
int32_t FindBearer(const TFSInfo& record, TFSInfo::Ptr& bearer) {
  const TString path = record.InitializeAndGetPath();
  if (path.IsEmpty()) return kStatusNoItem;
  if (ReachedItem item; const int32_t status = ReachItemOf(record, item)) return status;
  bearer = std::make_shared<TFSInfo>();
  if (const int32_t status = bearer->Initialize(path.c_str())) return status;
  if (TFSInfo::Ptr dataVolume = bearer->GetWritableDataVolumeMountpointInfo()) bearer = dataVolume;
  return kStatusOK;
}

int32_t SetHasCustomIcon(const TFSInfo& item, bool hasIcon) {
  return UpdateWayfenFlags(item, kWayfenHasCustomIcon, hasIcon ? kWayfenHasCustomIcon : 0);
}

int32_t WriteCustomIcon(const TFSInfo& item, QkDataRef family, IHelper* helper) {
  if (!item.IsContainer()) return WriteIconResource(item.Path(), family);
  // The lock of a folder does not guard the contents of its children.
  if (item.IsLocked()) return kStatusAccessDenied;
  if (item.IsVolumeRoot()) return IconFile(item, kOfVolume, helper).Write(family);

  IconFile ownFile(item, kOfFolder, helper);
  if (!item.IsBurnFolder()) return ownFile.Write(family);

  // A burn folder also holds the icon of the volume that it will become.
  const TRef<QkDataRef> old = ownFile.Read();
  if (const int32_t status = ownFile.Write(family)) return status;
  const int32_t status = IconFile(item, kOfVolume, helper).Write(family);
  if (status != kStatusOK) ownFile.Restore(old.get());
  return status;
}

int32_t RemoveStoredIcon(const TFSInfo& item, IHelper* helper) {
  if (item.IsVolumeRoot() || (item.IsContainer() && item.IsBurnFolder()))
    return IconFile(item, kOfVolume, helper).Remove();

  // The record gives zeros for flags that cannot be read, and the icon would silently stay.
  bool hasIcon = false;
  const int32_t status = UpdateWayfenInfo(
      item, [&](const WayfenInfo& info) { hasIcon = WayfenFlags(info) & kWayfenHasCustomIcon; });
  // Flags that the user may not read are left to the helper.
  if (!hasIcon) return status == kStatusAccessDenied ? kStatusOK : status;
  return item.IsContainer() ? IconFile(item, kOfFolder, helper).Remove()
                            : RemoveIconResource(item.Path());
}

int32_t RemoveCustomIcon(const TFSInfo& item, IHelper* helper) {
  if (const int32_t status = RemoveStoredIcon(item, helper)) return status;
  if (SetHasCustomIcon(item, false) != kStatusAccessDenied) return kStatusOK;
  if (!helper) return kStatusAccessDenied;
  if (const int32_t refusal = helper->Connect()) return refusal;
  return helper->RemoveIconFile(item.Path(), /*iconFile=*/TString());
}

}  // namespace

int32_t TFSInfo::SetCustomIcon(TRef<QkDataRef> family, bool elevated) {
  Ptr bearer;
  if (const int32_t status = FindBearer(*this, bearer)) {
    const bool isNoItem = status == kStatusNoItem || status == kStatusNotFound;
    return isNoItem && !family ? kStatusOK : status;
  }
  const std::unique_ptr<IHelper> helper = MakeHelper(elevated);
  if (!family) return RemoveCustomIcon(*bearer, helper.get());

  const int32_t status = WriteCustomIcon(*bearer, family.get(), helper.get());
  if (status == kStatusOK) SetHasCustomIcon(*bearer, true);
  return status;
}

int32_t TFSInfo::SetCustomIcon(const QkIcon& icon, bool elevated) {
  const int32_t status = SetCustomIcon(icon.familyData(), elevated);
  // A theme's pictures take 10 to 80 KB, more than ext4 keeps in a fork. Its names do as well.
  if (status != kStatusDiskFull || icon.isCustom()) return status;
  return SetCustomIcon(icon.familyDataWithoutPictures(), elevated);
}
