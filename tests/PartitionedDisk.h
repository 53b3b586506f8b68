// A disk image with two volumes, mounted for the time of a test. Needs root, as MountedVolume does.
#pragma once

#include <string>

#include "tests/MountedVolume.h"

// Attaches an image to a loop device and mounts an ext4 volume from each of its two partitions on
// folders inside one temporary folder; the destructor unmounts both before it detaches the device.
class PartitionedDisk {
 public:
  PartitionedDisk() {
    if (geteuid() != 0) return;
    std::filesystem::resize_file(fImage, 16 << 20);
    // addpart counts sectors of 512 bytes: for n = 2 the partition starts at sector 16384, or 8
    // MiB, and is 4 MiB long, so it ends at 12 of the image's 16 MiB.
    fIsMounted = MountedVolume::Run(
        "(disk=$(losetup --find --show --partscan " + fImage + ") && for n in 1 2; do" +
        " addpart $disk $n $((n * 8192)) 8192 && mkfs.ext4 -q ${disk}p$n &&" +
        " mount ${disk}p$n " + fFolder.Path() + "/$n || exit 1; done)");
  }
  ~PartitionedDisk() {
    for (const std::string& path : {first, second}) umount2(path.c_str(), MNT_DETACH);
    MountedVolume::Run("losetup -nO NAME -j " + fImage + " | xargs -r losetup --detach");
  }

  bool IsMounted() const { return fIsMounted; }
  bool IsAttached() const { return MountedVolume::Run("losetup -j " + fImage + " | grep loop"); }
  const std::string& Folder() const { return fFolder.Path(); }

 private:
  TemporaryFolder fFolder;
  const std::string fImage = fFolder.Write("image");
  bool fIsMounted = false;

 public:
  const std::string first = fFolder.MakeFolder("1");
  const std::string second = fFolder.MakeFolder("2");
};
