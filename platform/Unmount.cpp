#include "platform/Unmount.h"

#include <fcntl.h>
#include <linux/cdrom.h>
#include <linux/loop.h>
#include <sys/ioctl.h>
#include <sys/mount.h>

#include <algorithm>

#include "platform/Disks.h"
#include "platform/FileCalls.h"
#include "platform/Mounts.h"
#include "platform/OpenFile.h"
#include "platform/VolumeObserver.h"

namespace {

// The handlers take a while, so the volume's path is looked up after them.
ErrorNumber UnmountIfThere(int16_t number) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const volume = mounts->volume(number);
  if (!volume) return kNoError;
  return Files::Done([&] { return umount2(volume->path.c_str(), UMOUNT_NOFOLLOW); });
}

ErrorNumber AnnounceAndUnmount(const Mount& volume) {
  QkVolumeObserver::announce(kVolumeWillUnmount, volume);
  const ErrorNumber error = UnmountIfThere(volume.volume);
  if (error) QkVolumeObserver::announce(kVolumeUnmountCancelled, volume);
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

ErrorNumber UnmountDisks(const Mount& volume, const std::vector<Disk>& disks,
                         const MountTable& mounts) {
  // Held from before: a device that loses its last user may get somebody else's image at once.
  std::vector<OpenFile> images;
  for (const Disk& disk : disks) {
    if (disk.isImage) images.push_back(OpenDisk(disk, 0));
  }

  std::vector<Mount> volumes;
  std::ranges::copy_if(mounts.mounts(), std::back_inserter(volumes), [&](const Mount& other) {
    return other.isVolume && Disks().areShared(volume, other);
  });
  std::ranges::sort(volumes, std::greater(), &Mount::path);  // those inside others first
  for (const Mount& each : volumes) {
    if (const ErrorNumber error = AnnounceAndUnmount(each)) return error;
  }

  for (const OpenFile& image : images) {
    if (ioctl(image.descriptor(), LOOP_CLR_FD) != 0) return LastErrorNumber();
  }
  for (const Disk& disk : disks) {
    if (const ErrorNumber error = disk.isRemovable ? EjectMedium(disk) : kNoError) return error;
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
  return takesDisks ? UnmountDisks(*volume, disks, *mounts) : AnnounceAndUnmount(*volume);
}
