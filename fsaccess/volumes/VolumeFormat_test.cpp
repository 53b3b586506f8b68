/*
 * Checks the path from a Linux file system type to a format number, then signatures and device
 * names on their own. The first test goes through KindOfFileSystem(), so it also fails when the
 * platform's kinds and the formats here drift apart.
 */
#include "fsaccess/volumes/VolumeFormat.h"

#include <gtest/gtest.h>

#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/MountList.h"
#include "platform/volumes/VolumeValues.h"

namespace {

TEST(VolumeFormat, EveryFileSystemOfLinuxHasOne) {
  const struct {
    const char* type;
    int32_t format;
    bool takesStores;
  } kCases[] = {{"ext4", 3, true},    {"xfs", 3, true},     {"btrfs", 3, true}, {"tmpfs", 3, true},
                {"f2fs", 3, true},    {"nfs4", 5, true},    {"cifs", 22, true}, {"vfat", 8, false},
                {"exfat", 21, false}, {"ntfs3", 18, false}, {"smb3", 22, true}};
  for (const auto& [type, expected, takesStores] : kCases) {
    Mount volume;
    volume.type = type;
    const FileSystemKind kind = KindOfFileSystem(volume);
    VolumeFormat format = FormatOfTypeName(kind.name);
    // The same order as the header asks for: the signature counts only when the name says nothing.
    if (format == kVolumeFormatNone)
      format = FormatOfSignature(kind.signature, kind.identifier, kind.flags & kVolumeIsJournaled);
    EXPECT_EQ(format, expected) << type;
    EXPECT_EQ(FormatTakesStores(format), takesStores) << type;
  }
}

TEST(VolumeFormat, SomeSignaturesLeaveItToTheIdentifier) {
  // A signature of its own wins over the identifier, whose 0x4244 would give 1.
  EXPECT_EQ(FormatOfSignature(0x482B, 0x4244, false), 2);
  EXPECT_EQ(FormatOfSignature(0, 0x4244, false), 1);
  EXPECT_EQ(FormatOfSignature(0x6375, 0x6173, false), 13);
  EXPECT_EQ(FormatOfSignature(0x6375, 0x4244, false), 0);
}

TEST(VolumeFormat, ADeviceNameTellsItsContainer) {
  EXPECT_EQ(ParseDeviceName("/dev/disk3s1"), (ContainerDevice{"disk3", 1}));
  EXPECT_EQ(ParseDeviceName("/dev/disk0s2s1"), (ContainerDevice{"disk0", 2}));
  EXPECT_EQ(ParseDeviceName("disk12s255"), (ContainerDevice{"disk12", 255}));
  // These fail for lack of a second "s" or of a number that fits in eight bits.
  for (const char* name : {"/dev/disk3", "disk1s256", "disk1s", "/dev/sda1", "/", ""})
    EXPECT_FALSE(ParseDeviceName(name)) << name;
}

}  // namespace
