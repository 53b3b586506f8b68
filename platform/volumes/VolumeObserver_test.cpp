/*
 * Tries the notices and the unmounting on real mounts: memory file systems, a FUSE mount that
 * nobody serves, bind mounts and disk images. Tests that need to mount something skip themselves
 * where that fails. What the observers heard is compared by event and volume number, in order.
 */
#include "platform/volumes/VolumeObserver.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/files/Files.h"
#include "platform/volumes/Unmount.h"
#include "platform/volumes/VolumeCalls.h"
#include "tests/PartitionedDisk.h"
#include "tests/VolumeNotices.h"

namespace {

using Notices = std::vector<VolumeNotice>;

TEST(VolumeObserver, ListsWhatIsMountedAtTheStart) {
  EXPECT_THAT(VolumeNotices("/").AtStart(),
              testing::Contains(VolumeNotice{kVolumeMounted, YjGetBootDrive()}));
}

TEST(VolumeObserverAsRoot, HearsByItselfOfAVolumeThatComesMovesAndGoes) {
  const TemporaryFolder folder;
  const std::string here = folder.MakeFolder("here");
  const std::string there = folder.MakeFolder("there");
  VolumeNotices notices(folder.Path());
  if (mount("memory", here.c_str(), "tmpfs", 0, nullptr) != 0)
    GTEST_SKIP() << "nothing may be mounted";
  // The number is kept for the later comparisons, since after the move the first path no longer
  // leads to this volume.
  const VolumeNotice mounted = notices.Next(1).at(0);
  EXPECT_EQ(mounted, (VolumeNotice{kVolumeMounted, VolumeNumberOf(here)}));
  // The mount stays the same one and only changes its place, so a single notice of a move is
  // expected, not a departure and an arrival.
  ASSERT_EQ(mount(here.c_str(), there.c_str(), nullptr, MS_MOVE, nullptr), 0);
  EXPECT_EQ(notices.Next(1), (Notices{{kVolumeMoved, mounted.volume}}));
  ASSERT_EQ(umount(there.c_str()), 0);
  EXPECT_EQ(notices.Next(1), (Notices{{kVolumeUnmounted, mounted.volume}}));
}

TEST(VolumeObserverAsRoot, AVolumeThatNeverAnswersHoldsUpNoNotice) {
  const TemporaryFolder folder;
  const std::string dead = folder.MakeFolder("dead");
  const std::string alive = folder.MakeFolder("alive");
  VolumeNotices notices(folder.Path());
  OpenFile server;
  // The kernel sends the requests for this mount to the descriptor. Nobody reads them here, so
  // whoever asks the volume anything waits.
  Files::Open("/dev/fuse", {.access = Files::Access::ReadWrite}, server);
  const std::string options =
      "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(server.descriptor());
  if (mount("nobody", dead.c_str(), "fuse.sshfs", 0, options.c_str()) != 0)
    GTEST_SKIP() << "no program may play a disk";
  // Only the event is compared, so that the test itself asks nothing at the dead path.
  EXPECT_EQ(notices.Next(1).at(0).event, kVolumeMounted);
  EXPECT_EQ(mount("memory", alive.c_str(), "tmpfs", 0, nullptr), 0);
  EXPECT_EQ(notices.Next(1), (Notices{{kVolumeMounted, VolumeNumberOf(alive)}}));
  // Closing the descriptor ends the connection, and requests that still wait for an answer fail.
  // It has to come before the cleaning up.
  server.close();
  for (const std::string& path : {dead, alive}) umount2(path.c_str(), MNT_DETACH);
}

TEST(Unmount, TheBootVolumeAndOneThatIsGoneAreRefused) {
  EXPECT_EQ(UnmountVolume(YjGetBootDrive(), UnmountScope::WholeDisk), kEBUSY);
  EXPECT_EQ(UnmountVolume(0, UnmountScope::ThisVolume), kENODEV);
}

TEST(UnmountAsRoot, AVolumeInUseStaysAndTheObserversHearBoth) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  const int16_t number = VolumeNumberOf(volume.Path());
  VolumeNotices notices(volume.Path());
  OpenFile user;
  // An open folder is enough to make the kernel refuse the unmount as busy.
  ASSERT_EQ(Files::OpenFolder(volume.Path(), Files::Links::RefuseLast, user), kNoError);
  EXPECT_EQ(UnmountVolume(number, UnmountScope::ThisVolume), kEBUSY);
  // The warning goes out before the outcome is known, so a refused unmount has to be followed by
  // its cancellation.
  EXPECT_EQ(notices.Next(2),
            (Notices{{kVolumeWillUnmount, number}, {kVolumeUnmountCancelled, number}}));

  // This handler lets go of the volume, so the unmount must have waited for it.
  const auto observer = _QkVolumeObserverCreate(kVolumeWillUnmount, [&](auto...) { user.close(); });
  EXPECT_EQ(UnmountVolume(number, UnmountScope::ThisVolume), kNoError);
  EXPECT_EQ(notices.Next(2), (Notices{{kVolumeWillUnmount, number}, {kVolumeUnmounted, number}}));
}

TEST(UnmountAsRoot, AVolumeIsWaitedForWhileSomebodyHasALook) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  OpenFile user;
  ASSERT_EQ(Files::OpenFolder(volume.Path(), Files::Links::RefuseLast, user), kNoError);
  // Declared after the open folder, so it is joined before that is destroyed, also when an
  // expectation fails.
  const std::jthread indexer([&] {
    usleep(100'000);
    user.close();
  });
  // The folder stays open for a tenth of a second, so giving up at the first busy answer would
  // fail here.
  EXPECT_EQ(UnmountVolume(VolumeNumberOf(volume.Path()), UnmountScope::ThisVolume), kNoError);
}

TEST(UnmountAsRoot, AWholeDiskGoesWithAllItsVolumesAndNoOthers) {
  const PartitionedDisk disk;
  // A second disk of the same make, whose volumes have to survive.
  const PartitionedDisk other;
  if (!disk.IsMounted()) GTEST_SKIP() << "no disk can be attached";
  ASSERT_EQ(UnmountVolume(VolumeNumberOf(disk.first), UnmountScope::WholeDisk), kNoError);
  // Where nothing is mounted any more, a path has the number of the volume around it. Equal
  // numbers therefore mean that the volume is gone.
  EXPECT_EQ(VolumeNumberOf(disk.first), VolumeNumberOf(disk.Folder()));
  EXPECT_EQ(VolumeNumberOf(disk.second), VolumeNumberOf(disk.Folder()));
  EXPECT_NE(VolumeNumberOf(other.first), VolumeNumberOf(other.Folder()));
  // The image goes with the device's last user, who may be a program that just looks at all.
  for (int i = 0; i < 1000 && disk.IsAttached(); ++i) usleep(10'000);
  // The loop has given up after 1000 waits of 10 ms, about ten seconds.
  EXPECT_FALSE(disk.IsAttached());
}

TEST(UnmountAsRoot, TheDiskOfTheSystemLosesOnlyTheVolumeThatWasNamed) {
  const TemporaryFolder folder;
  const std::string first = folder.MakeFolder("1");
  const std::string second = folder.MakeFolder("2");
  const std::string source = folder.MakeFolder("source");
  // The case needs a folder on the volume that the system runs from.
  if (VolumeNumberOf(source) != YjGetBootDrive()) GTEST_SKIP() << "the test has no folder there";
  for (const std::string& path : {first, second}) {
    // A bind mount shows the folder at another place as a mount of its own, on the same disk as
    // the system.
    if (mount(source.c_str(), path.c_str(), nullptr, MS_BIND, nullptr) != 0)
      GTEST_SKIP() << "nothing may be mounted";
  }
  // The whole disk is asked for, yet the second mount must still be there to detach, while
  // detaching the first must fail.
  EXPECT_EQ(UnmountVolume(VolumeNumberOf(first), UnmountScope::WholeDisk), kNoError);
  EXPECT_EQ(umount2(second.c_str(), MNT_DETACH), 0);
  EXPECT_NE(umount2(first.c_str(), MNT_DETACH), 0);
}

}  // namespace
