#include "platform/volumes/Unmount.h"

#include <fcntl.h>
#include <linux/cdrom.h>
#include <linux/loop.h>
#include <sys/ioctl.h>
#include <sys/mount.h>

#include <algorithm>
#include <thread>

#include "platform/files/FileCalls.h"
#include "platform/files/OpenFile.h"
#include "platform/threads/Clock.h"
#include "platform/volumes/DiskService.h"
#include "platform/volumes/Disks.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeObserver.h"

namespace {

// Whoever notices a change on the volume opens something there for a moment: indexers do, and so do
// this library's own listings and folder stores.
constexpr std::chrono::seconds kPatienceWithUsers(1);
constexpr std::chrono::milliseconds kRetryTime(50);

bool IsRefusal(ErrorNumber error) {
  return error == kEPERM || error == kEACCES;
}

bool IsMounted(const Mount& volume) {
  return MountTable::current()->volume(volume.volume) != nullptr;
}

// Also those that are no volumes. The subvolumes of btrfs share a device number too.
size_t CountMountsOfDevice(const Mount& volume) {
  const MountTable::Ptr mounts = MountTable::current();
  return static_cast<size_t>(std::ranges::count(mounts->mounts(), volume.device, &Mount::device));
}

// The service chooses among the mounts of a device, so it is asked only when all of them may go.
ErrorNumber UnmountByService(const Mount& volume, UnmountScope scope, ErrorNumber refusal) {
  const std::string device = Disks().deviceOf(volume);
  if (device.empty()) return refusal;
  while (IsMounted(volume)) {
    const size_t before = CountMountsOfDevice(volume);
    if (before > 1 && scope == UnmountScope::ThisVolume) return refusal;
    const ErrorNumber error = DiskService::Unmount(device);
    // Its success alone proves nothing: this process may have a mount namespace of its own.
    if (CountMountsOfDevice(volume) >= before) return error ? error : kEPERM;
  }
  return kNoError;
}

// The handlers take a while, so the volume's path is looked up after them.
ErrorNumber UnmountIfThere(int16_t number, UnmountScope scope) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const volume = mounts->volume(number);
  if (!volume) return kNoError;
  const ErrorNumber error =
      Files::Done([&] { return umount2(volume->path.c_str(), UMOUNT_NOFOLLOW); });
  return IsRefusal(error) ? UnmountByService(*volume, scope, error) : error;
}

ErrorNumber UnmountOnceUnused(int16_t number, UnmountScope scope) {
  const SteadyTime deadline = SteadyAfter(kPatienceWithUsers);
  ErrorNumber error = UnmountIfThere(number, scope);
  while (error == kEBUSY && SteadyNow() < deadline) {
    std::this_thread::sleep_for(kRetryTime);
    error = UnmountIfThere(number, scope);
  }
  return error;
}

// All are announced first, because the service may take them in another order.
ErrorNumber AnnounceAndUnmount(const std::vector<Mount>& volumes, UnmountScope scope) {
  for (const Mount& volume : volumes) QkVolumeObserver::announce(kVolumeWillUnmount, volume);
  ErrorNumber error = kNoError;
  for (const Mount& volume : volumes) {
    if (!error) error = UnmountOnceUnused(volume.volume, scope);
    if (error && IsMounted(volume)) QkVolumeObserver::announce(kVolumeUnmountCancelled, volume);
  }
  return error;
}

OpenFile OpenDisk(const Disk& disk, int flags) {
  return OpenFile(open(("/dev/" + disk.name).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC | flags));
}

// Exclusive opening fails while anything is still mounted from the disk, anywhere.
ErrorNumber EjectMedium(const Disk& disk) {
  const OpenFile drive = OpenDisk(disk, O_EXCL);
  if (!drive) return LastErrorNumber();
  return Files::Done([&] { return ioctl(drive.descriptor(), CDROMEJECT); });
}

// A loop device that loses its last user may let its image go, and get somebody else's at once.
// So it is held from before the unmount. A user who may not open it compares the image's path.
class AttachedImage {
 public:
  explicit AttachedImage(const Disk& disk)
      : fDisk(disk), fDevice(OpenDisk(disk, 0)), fPath(Disks().imageOf(disk)) {}

  ErrorNumber detach() const {
    if (fDevice) {
      const ErrorNumber error =
          Files::Done([&] { return ioctl(fDevice.descriptor(), LOOP_CLR_FD); });
      if (!IsRefusal(error)) return error;
    }
    if (!isAttached()) return kNoError;
    const ErrorNumber error = DiskService::DetachImage(fDisk.name);
    return isAttached() ? error : kNoError;
  }

 private:
  bool isAttached() const { return Disks().imageOf(fDisk) == fPath; }

  Disk fDisk;
  OpenFile fDevice;
  std::string fPath;
};

ErrorNumber UnmountDisks(const Mount& volume, const std::vector<Disk>& disks,
                         const MountTable& mounts) {
  std::vector<AttachedImage> images;
  for (const Disk& disk : disks) {
    if (disk.isImage) images.emplace_back(disk);
  }

  std::vector<Mount> volumes;
  std::ranges::copy_if(mounts.mounts(), std::back_inserter(volumes), [&](const Mount& other) {
    return other.isVolume && Disks().areShared(volume, other);
  });
  std::ranges::sort(volumes, std::greater(), &Mount::path);  // those inside others first
  if (const ErrorNumber error = AnnounceAndUnmount(volumes, UnmountScope::WholeDisk)) return error;

  for (const AttachedImage& image : images) {
    if (const ErrorNumber error = image.detach()) return error;
  }
  for (const Disk& disk : disks) {
    if (const ErrorNumber error = EjectDisk(disk)) return error;
  }
  return kNoError;
}

}  // namespace

ErrorNumber UnmountVolume(int16_t number, UnmountScope scope) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const volume = mounts->volume(number);
  if (!volume) return kENODEV;
  // The machine would report success, and make it read-only for everybody.
  if (volume == &mounts->root()) return kEBUSY;

  const std::vector<Disk> disks = Disks().of(*volume);
  const bool takesDisks = scope == UnmountScope::WholeDisk && !disks.empty() &&
                          !Disks().areShared(*volume, mounts->root());
  if (takesDisks) return UnmountDisks(*volume, disks, *mounts);
  return AnnounceAndUnmount({*volume}, UnmountScope::ThisVolume);
}

ErrorNumber EjectDisk(const Disk& disk) {
  if (disk.isRemovable) {
    const ErrorNumber error = EjectMedium(disk);
    return IsRefusal(error) ? DiskService::EjectMedium(disk.name) : error;
  }
  if (!disk.isInternal && !disk.isImage) DiskService::PowerOff(disk.name);
  return kNoError;
}
