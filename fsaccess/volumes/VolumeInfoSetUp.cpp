// How a volume's record is filled, before it is registered.
#include <cstdlib>

#include "foundation/Preferences.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "platform/volumes/VolumeCalls.h"

int32_t TFSVolumeInfo::InitializeFileSystemVolume(QkURLRef root, ROSPVolumeID identity,
                                                  FSInfoVirtualType type) {
  fIdentity = identity;
  fVirtualType = type;
  const int32_t status = VRefNum() == 0 ? kNoSuchVolume : ReadVolume(root);
  SetDeviceThreads();
  if (status == 0 && !IsVirtual() && !fTraits.fOnBootDevice)
    fTraits.fOnBootDevice = AreVolumesOnOneDisk(VRefNum(), TQkURLInfo::GetBootVRefNum());
  return status;
}

int32_t TFSVolumeInfo::ReadVolume(QkURLRef root) {
  if (IVolumeDelegate* const delegate = gVolumeDelegate) {
    if (const int32_t status = delegate->MakeRoot(root, fRootInfo)) return status;
    fRootParentID = fRootInfo->GetParentObjectIdentifier();
  }
  if (const int32_t status = fTraits.Read(root)) return status;
  fUUID = TQkURLInfo::StringProperty(root, kQkURLVolumeUUIDStringKey);
  fSpace = {kSizeUnknown, kSizeUnknown, kSizeUnknown, kSizeUnknown};
  if (const int32_t status = ReadFormat(root)) return status;

  fTraits.fWritesStores =
      fTraits.fIsLocal ? FormatTakesStores(fFormat) : ShouldWriteNetworkPropertyStores();
  fTraits.fIsBootVolume = fTraits.fOnBootDevice = VRefNum() == TQkURLInfo::GetBootVRefNum();
  fTraits.fHasBackupStore =
      fTraits.fIsDiskImage &&
      QkURLResourceIsReachable(ZvURL::fileURL(root, "Backups.tessarydb"_qk, true).get());
  SetMountPoint();
  fSpace.capacity = fSpace.free = fSpace.used = kSizeUnavailable;
  if (IsRunningInWayfen()) RecalculateFreeSpaceAndCapacity(false);
  if (fTraits.fIsBootVolume) SystemBuildVersion();
  return 0;
}

int32_t TFSVolumeInfo::ReadFormat(QkURLRef root) {
  FSVolumeInfo mount;
  if (const int32_t status = FSGetVolumeInfo(VRefNum(), mount)) return status;
  fTraits.fIsAutofs = mount.typeName == "autofs";
  fFormat = FormatOfTypeName(mount.typeName);
  if (fFormat == kFormatZelvo) fContainerDevice = ParseDeviceName(mount.mountedFrom);

  VolumeInfoRecord record;
  if (const int32_t status = TQkURLInfo::GetVolumeInfoRecord(root, record)) return status;
  if (fFormat == kVolumeFormatNone)
    fFormat = FormatOfSignature(record.signature, record.filesystemID, fTraits.fIsJournaled);
  fTraits.fSupportsFileReferenceURLs = record.flags & VolumeInfoRecord::kHasPathsFromIdentifiers;
  fTraits.fSupportsNotifications = record.flags & VolumeInfoRecord::kIsLegacyAC;
  if (fTraits.fSupportsNotifications) fTraits.fSupportsRemoteEvents = false;
  return 0;
}

void TFSVolumeInfo::InitializeVirtualVolume(FSInfoVirtualType type) {
  fVirtualType = type;
  if (IVolumeDelegate* const delegate = gVolumeDelegate) fRootInfo = delegate->MakeRoot(type);
  fTraits.fWritesStores = type == FSInfoVirtualType::ProviderDomains;
  SetDeviceThreads();
}

// -- Queues

void TFSVolumeInfo::SetDeviceThreads() {
  if (!gFullEnvironment) return;
  const auto sharesQueues = [](const TFSVolumeInfo& volume) {
    return volume.fTraits.fIsLocal && !volume.IsVirtual();
  };
  if (sharesQueues(*this)) {
    for (const Ptr& other : CopyVolumeInfos()) {
      if (other->fThreads.sync && sharesQueues(*other) &&
          AreVolumesOnOneDisk(VRefNum(), other->VRefNum())) {
        fThreads = other->fThreads;
        return;
      }
    }
  }
  fThreads = {std::make_shared<TVolumeSyncThread>(this, "sync queue"),
              std::make_shared<TVolumeSyncThread>(this, "property queue"),
              std::make_shared<TFolderSizingThread>(this)};
}

dispatch_queue_t TFSVolumeInfo::GetSynchingRuvoQueue() const {
  return fThreads.sync ? fThreads.sync->GetSynchingRuvoQueue() : nullptr;
}

dispatch_queue_t TFSVolumeInfo::GetDedicatedRuvoQueue(FSInfoVirtualType type) {
  const dispatch_queue_t queue = TVolumeSyncThread::DedicatedQueue(type);
  if (!queue) std::abort();
  return queue;
}
