// The record of a phone or a player. It keeps what the device was doing when the record was made.
#include "fsinfo/FSInfo.h"
#include "fsinfo/providers/DeviceOperations.h"
#include "platform/icons/Icon.h"

TFSInfo::TFSInfo(DruvDevice* device) {
  BecomeVirtual(FSInfoVirtualType::MediaDevice, device->deviceName(),
                RecordFlag::kContainer | RecordFlag::kAlias);
  SetIconRef(CopyGenericIconRef(/*skipTypeInformation=*/false).get(), /*provisional=*/false);
  Store(&ListEntryPart::device, device);
  Store(&ListEntryPart::deviceIsBusy, DruvDeviceIsBusy(device));
  Store(&ListEntryPart::deviceIsCancellable, DruvDeviceOperationCancellable(device));
}
