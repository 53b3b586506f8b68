/*
 * Checks what volumes tell about themselves, partly on Mount entries filled in by hand and partly
 * on images and memory file systems mounted for the purpose. Value and Has start from a path and
 * take the way through a URL, as callers do. Copies of a mount entry with a false path close the
 * quick way to the identifier and the label, so that the others get tested. Tests that cannot
 * mount skip themselves.
 */
#include "platform/volumes/VolumeValues.h"

#include <gtest/gtest.h>

#include "platform/items/ResourceValues.h"
#include "platform/volumes/Disks.h"
#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeCalls.h"
#include "platform/volumes/VolumeLabels.h"
#include "tests/MountedVolume.h"
#include "tests/VolumeNotices.h"

namespace {

constexpr char kUUID[] = "0a1b2c3d-1111-4222-8333-abcdef012345";
constexpr char kUpperUUID[] = "0A1B2C3D-1111-4222-8333-ABCDEF012345";

TRef<ZvURL*> At(const std::string& path) {
  return ZvURL::fileURL(ZvString::withFileName(path).get(), true);
}

// A missing value reads as "none", which tells it from an empty string.
std::string Value(const std::string& path, QkStringRef key) {
  TRef<ZvObject*> value;
  EXPECT_FALSE(QkURLCopyResourcePropertyForKey(At(path).get(), key, value));
  return value ? value->description() : "none";
}

// The flag also serves as the mask. Given several flags, this is true if one of them is set, so a
// false answer denies them all.
bool Has(const std::string& path, uint64_t flag) {
  uint64_t flags = 0;
  EXPECT_FALSE(_QkURLGetVolumePropertyFlags(At(path).get(), flag, flags));
  return flags != 0;
}

TEST(VolumeValues, FileSystemsOfOtherMachinesGoByTheirCommonNames) {
  Mount volume;
  volume.type = "vfat";
  EXPECT_EQ(KindOfFileSystem(volume).name, "msdos");
  // FAT keeps a file's size in 32 bits, so the largest file is one byte short of 4 GiB.
  EXPECT_EQ(KindOfFileSystem(volume).largestFile, 0xFFFFFFFFu);
  EXPECT_NE(KindOfFileSystem(volume).signature, kNativeSignature);
  EXPECT_EQ(VolumeFlagsOf(volume, kVolumeIsCaseSensitive | kVolumeSupportsHardLinks), 0u);
  volume.type = "smb3";
  EXPECT_EQ(KindOfFileSystem(volume).name, "smbfs");
  // The type alone has to mark it as a server's volume, for the entry holds nothing else.
  EXPECT_EQ(VolumeFlagsOf(volume, kVolumeIsLocal), 0u);
}

TEST(VolumeValuesAsRoot, ADiskTellsWhatItIs) {
  for (const std::string make : {"mkfs.ext4 -q", "mkfs.btrfs"}) {
    // Both programs take -L and -U, so one command line serves for both. The size is for Btrfs,
    // which refuses much smaller disks.
    const MountedVolume volume(make + " -L 'My Disk' -U " + kUUID, "ro", 150'000'000);
    if (!volume.IsMounted()) GTEST_SKIP() << "no image can be mounted with " << make;
    EXPECT_EQ(Value(volume.Path(), kQkURLVolumeUUIDStringKey), kUpperUUID);
    EXPECT_EQ(Value(volume.Path(), kQkURLVolumeLocalizedNameKey), "My Disk");
    EXPECT_TRUE(Has(volume.Path(), kVolumeIsDiskImage));
    EXPECT_TRUE(Has(volume.Path(), kVolumeIsReadOnly));
    EXPECT_FALSE(Has(volume.Path(), kVolumeIsInternal | kVolumeIsNotBrowsed));
    // Of these two, only Btrfs can clone files.
    EXPECT_EQ(Has(volume.Path(), kVolumeSupportsCloning), make == "mkfs.btrfs");
    EXPECT_FALSE(AreVolumesOnOneDisk(VolumeNumberOf(volume.Path()), YjGetBootDrive()));

    // The kernel says nothing for some types, FAT among them.
    Mount silent = *MountTable::current()->volume(VolumeNumberOf(volume.Path()));
    // Nothing can be asked through this path, so the answers must come by way of the device. If
    // the label were not found, the name would be "nowhere".
    silent.path = "/nowhere";
    EXPECT_EQ(VolumeUUIDOf(silent), kUpperUUID);
    EXPECT_EQ(VolumeNameOf(silent), "My Disk");
  }
}

TEST(VolumeValuesAsRoot, TheLinksOfTheDeviceManagerServeWhoMayNotReadTheDisk) {
  const MountedVolume volume("mkfs.ext4 -q", "rw", 8 << 20);
  if (!volume.IsMounted() || !gMountsArePrivate) GTEST_SKIP() << "no image can be mounted";
  Mount silent = *MountTable::current()->volume(VolumeNumberOf(volume.Path()));
  silent.path = "/nowhere";

  // Covers the device files, so the disk cannot be opened by its path there and the links made
  // below are what is left. Private mounts are required above because other programs would lose
  // their devices too.
  ASSERT_EQ(mount("memory", "/dev", "tmpfs", 0, nullptr), 0);
  // In the names of such links a space is written as \x20, which the expected label has to show
  // decoded.
  for (const std::filesystem::path link :
       {"/dev/disk/by-uuid/1a2b-3c4d", "/dev/disk/by-label/My\\x20Stick"}) {
    std::filesystem::create_directories(link.parent_path());
    // From /dev/disk/by-uuid, two steps up lead to /dev. The device need not exist there for the
    // link to be made.
    std::filesystem::create_symlink("../../" + Disks().deviceOf(silent), link);
  }
  EXPECT_EQ(VolumeUUIDOf(silent), "1A2B-3C4D");
  EXPECT_EQ(VolumeNameOf(silent), "My Stick");
  // Later tests in this process need the real devices again.
  umount("/dev");
}

TEST(VolumeValuesAsRoot, MemoryIsANativeVolumeThatMayHaveNoSize) {
  const MountedVolume limited;
  // To tmpfs a size of 0 means no limit, and statvfs then reports a total of zero blocks.
  const MountedVolume endless("size=0");
  if (!limited.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  FSVolumeInfo info;
  ASSERT_EQ(FSGetVolumeInfo(VolumeNumberOf(limited.Path()), info), 0);
  EXPECT_EQ(info.signature, kNativeSignature);
  EXPECT_EQ(info.root->path()->utf8(), limited.Path());
  // Memory has no label, so the name of the mount's folder is used.
  EXPECT_EQ(Value(limited.Path(), kQkURLVolumeLocalizedNameKey), "volume");
  EXPECT_TRUE(Has(limited.Path(), kVolumeIsJournaled));
  EXPECT_TRUE(Has(limited.Path(), kVolumeTellsItsSizes));
  EXPECT_FALSE(Has(endless.Path(), kVolumeTellsItsSizes));
}

TEST(VolumeValuesAsRoot, AMountMayAskNotToBeShown) {
  const TemporaryFolder folder;
  if (!gMountsArePrivate) GTEST_SKIP() << "nothing may be mounted";
  // The mount program notes the option in /run/mount/utab. A fresh /run keeps that note out of the
  // machine's own list.
  ASSERT_EQ(mount("memory", "/run", "tmpfs", 0, nullptr), 0);
  // The space makes sure that the path is unescaped before it is compared.
  const std::string path = folder.MakeFolder("my disk");
  // Done by the program because the bare system call would leave no note of the option.
  ASSERT_TRUE(MountedVolume::Run("mount -t tmpfs -o x-gvfs-hide memory '" + path + "'"));
  EXPECT_TRUE(Has(path, kVolumeIsNotBrowsed));
  umount(path.c_str());
  umount("/run");
}

TEST(VolumeValuesAsRoot, TheNextVolumeAtOnePlaceHasAnotherNumber) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  const int16_t first = VolumeNumberOf(volume.Path());
  // Without a serial number the two mounts cannot be expected to be told apart.
  if (MountTable::current()->volume(first)->serial == 0) GTEST_SKIP() << "needs Linux 6.8";

  ASSERT_EQ(umount(volume.Path().c_str()), 0);
  ASSERT_EQ(mount("memory", volume.Path().c_str(), "tmpfs", 0, nullptr), 0);
  // Same path and same type, yet the number must be a new and higher one.
  EXPECT_GT(VolumeNumberOf(volume.Path()), first);
  FSVolumeInfo info;
  // Whoever kept the old number must get an error and not the newcomer's facts.
  EXPECT_EQ(FSGetVolumeInfo(first, info), kNoSuchVolume);
}

}  // namespace
