/*
 * Checks the search for disks against a small copy of /sys in a temporary folder. Add creates a
 * device's folder and the two links by which Disks finds it, by name and by number, and returns a
 * mount with that number. The tests then nest partitions or add "slaves" to shape the machine.
 */
#include "platform/volumes/Disks.h"

#include <gmock/gmock.h>
#include <sys/sysmacros.h>

#include "tests/TemporaryFolder.h"

namespace {

// A machine with an inner disk and one at a USB port, as /sys shows them.
class DisksTest : public testing::Test {
 protected:
  DisksTest() {
    fSystem.MakeFolder("class/block");
    fSystem.MakeFolder("dev/block");
    AddDisk("devices/pci/nvme0n1", "0\n");
    AddDisk("devices/pci/usb2/sdb", "1\n");
  }

  void AddDisk(const std::string& folder, const std::string& rotates) {
    fSystem.MakeFolder(folder + "/queue");
    fSystem.Write(folder + "/queue/rotational", rotates);
    Add(folder);
  }
  Mount AddPartition(const std::string& folder) {
    const Mount volume = Add(folder);
    fSystem.Write(folder + "/partition");
    return volume;
  }
  // Returns a volume on the new device.
  Mount Add(const std::string& folder) {
    const std::string path = fSystem.MakeFolder(folder);
    fSystem.MakeLink("class/block" + folder.substr(folder.rfind('/')), path);
    // The two disks of the constructor take 8:1 and 8:2, so a test's first device is 8:3. The
    // mount below has to carry the same number as this link.
    fSystem.MakeLink("dev/block/8:" + std::to_string(++fCount), path);
    Mount volume;
    volume.device = makedev(8, fCount);
    return volume;
  }

  // Declared before fDisks, whose initializer needs the path.
  TemporaryFolder fSystem;
  Disks fDisks{fSystem.Path()};
  unsigned fCount = 0;
};

TEST_F(DisksTest, APartitionLiesOnItsDisk) {
  const Mount inner = AddPartition("devices/pci/nvme0n1/nvme0n1p1");
  const Mount outer = AddPartition("devices/pci/usb2/sdb/sdb1");
  EXPECT_EQ(fDisks.deviceOf(outer), "sdb1");
  // The fields are, in order, the name, solid state, removable, internal and image.
  EXPECT_THAT(fDisks.of(inner),
              testing::ElementsAre(testing::FieldsAre("nvme0n1", true, false, true, false)));
  EXPECT_THAT(fDisks.of(outer),
              testing::ElementsAre(testing::FieldsAre("sdb", false, false, false, false)));
  EXPECT_FALSE(fDisks.areShared(inner, outer));
  EXPECT_TRUE(fDisks.areShared(outer, AddPartition("devices/pci/usb2/sdb/sdb2")));
}

TEST_F(DisksTest, AnArrayLiesOnAllOfItsDisks) {
  const Mount inner = AddPartition("devices/pci/nvme0n1/nvme0n1p1");
  AddPartition("devices/pci/usb2/sdb/sdb1");
  const Mount array = Add("devices/virtual/md0");
  // The name alone counts: it is looked up in class/block, which leads to the partition and so to
  // its disk.
  fSystem.MakeFolder("devices/virtual/md0/slaves/nvme0n1p1");
  fSystem.MakeFolder("devices/virtual/md0/slaves/sdb1");
  EXPECT_EQ(fDisks.of(array).size(), 2u);
  EXPECT_TRUE(fDisks.areShared(inner, array));
}

TEST_F(DisksTest, AProgramCannotClaimADiskByItsName) {
  Mount volume;
  // The device number stays 0, so only the type decides whether the source is used. The file's
  // name, "sdb", matches the USB disk.
  volume.source = fSystem.Write("sdb");
  volume.type = "btrfs";
  EXPECT_EQ(fDisks.of(volume).size(), 1u);
  volume.type = "fuse.anything";
  EXPECT_TRUE(fDisks.of(volume).empty());
}

}  // namespace
