/*
 * Feeds lines in the form of /proc/self/mountinfo to the parser and checks what it reads and which
 * mounts it counts as volumes. The helpers put a root mount in front, and the result is sorted by
 * identifier, so the root is at index 0 and a test's mount 2 at index 1.
 */
#include "platform/volumes/MountList.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Mounts beside the root, which is number 1.
std::vector<Mount> Parsed(const std::string& lines) {
  Mount root;
  root.id = 1;
  return ParseMountList("1 0 8:1 / / rw - ext4 /dev/sda1 rw\n" + lines, root);
}

std::vector<uint64_t> VolumesIn(const std::string& lines) {
  std::vector<uint64_t> volumes;
  for (const Mount& mount : Parsed(lines)) {
    if (mount.isVolume) volumes.push_back(mount.id);
  }
  return volumes;
}

TEST(MountList, ReadsNamesWithSpacesAndAnEmptySource) {
  // "\\040" is the list's octal form of a space. The two spaces after "tmpfs" enclose the empty
  // source, which must not swallow the options behind it.
  const Mount mount = Parsed("2 1 0:9 / /mnt/my\\040disk ro shared:1 - tmpfs  rw,size=4k\n")[1];
  EXPECT_EQ(mount.path, "/mnt/my disk");
  EXPECT_EQ(mount.type, "tmpfs");
  EXPECT_EQ(mount.source, "");
  EXPECT_TRUE(mount.hasOption("ro"));
  EXPECT_TRUE(mount.hasOption("size=4k"));
}

TEST(MountList, KnowsWhatHoldsFilesOfUsers) {
  // Device 0:30 has major number 0, so there the type and the path decide. "/devices" shows that
  // "/dev" is compared as a whole folder name. The last case asks the machine that runs the test,
  // where /etc/passwd has to be a file.
  const struct {
    const char* line;
    bool isVolume;
  } kCases[] = {
      {"8:2 / /home rw - ext4 /dev/sda2 rw", true},
      {"8:3 / /boot/efi rw - vfat /dev/sda3 rw", true},
      {"0:30 / /data rw - btrfs /dev/sdb rw", true},
      {"0:30 / /tmp rw - tmpfs tmpfs rw", true},
      {"0:30 / /devices rw - tmpfs tmpfs rw", true},
      {"0:30 / /mnt/a rw - nfs4 server:/a rw", true},
      {"0:30 / /mnt/a rw - fuse.sshfs joe@server: rw", true},
      {"8:17 / /run/media/joe/stick rw - exfat /dev/sdb1 rw", true},
      {"0:30 / /run/user/1000 rw - tmpfs tmpfs rw", false},
      {"0:30 / /dev/shm rw - tmpfs tmpfs rw", false},
      {"0:30 / /mnt/chroot/proc rw - proc proc rw", false},
      {"0:30 / /mnt/nfsd rw - nfsd nfsd rw", false},
      {"0:30 / /net rw - autofs auto.net rw", false},
      {"0:30 / /var/lib/docker/containers/1/shm rw - tmpfs shm rw", false},
      {"0:30 / /srv/merged rw - overlay overlay rw", false},
      {"8:2 /passwd /etc/passwd rw - ext4 /dev/sda2 rw", false},  // a single file
  };
  for (const auto& [line, isVolume] : kCases)
    EXPECT_EQ(Parsed(std::string("2 1 ") + line + "\n")[1].isVolume, isVolume) << line;
}

TEST(MountList, AMountUnderAnotherIsNoVolume) {
  // Mount 5 lies on mount 2 at the same path and hides it. That hides 3, whose path leads through
  // "/a" in mount 2, and with it 4. Mount 6 stands on 5 and stays visible, and "/ab" is not below
  // "/a".
  EXPECT_THAT(VolumesIn("2 1 0:2 / /a rw - tmpfs x rw\n"
                        "3 2 0:3 / /a/b rw - tmpfs x rw\n"
                        "4 3 0:4 / /a/b/c rw - tmpfs x rw\n"
                        "5 2 0:5 / /a rw - tmpfs x rw\n"
                        "6 5 0:6 / /a/b rw - tmpfs x rw\n"
                        "7 1 0:7 / /ab rw - tmpfs x rw\n"),
              ElementsAre(1, 5, 6, 7));
}

TEST(MountList, KnowsWhatTheAutomounterMounted) {
  const std::vector<Mount> mounts = Parsed(
      "2 1 0:2 / /net rw - autofs auto.net rw\n"
      "3 2 0:3 / /net rw - nfs server:/ rw\n");
  // Mount 3 counts as automounted because its parent is of type autofs. The root has no parent in
  // the list.
  EXPECT_TRUE(mounts[2].isVolume && mounts[2].isAutomounted && !mounts[2].isLocal());
  EXPECT_FALSE(mounts[0].isAutomounted);
}

TEST(MountList, AChangedRootIsAVolumeThoughTheListLacksIt) {
  Mount root;
  root.id = 7;
  // Mount 9 names 7 as its parent, but no line describes 7, so the parser has to add it from
  // `root`.
  const std::vector<Mount> mounts = ParseMountList("9 7 0:2 / /proc rw - proc proc rw\n", root);
  EXPECT_TRUE(FindMount(mounts, 7)->isVolume);
}

}  // namespace
