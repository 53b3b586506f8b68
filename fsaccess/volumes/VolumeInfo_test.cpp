#include "fsaccess/volumes/VolumeInfo.h"

#include <gmock/gmock.h>

#include <thread>

#include "tamsket/Status.h"
#include "tests/PartitionedDisk.h"
#include "tests/VolumeRecords.h"

namespace {

using Ptr = TFSVolumeInfo::Ptr;

bool IsMounted(const Ptr& volume) {
  return TFSVolumeInfo::CopyVolumeURLForVRefnum(volume->VRefNum()) != nullptr;
}

class VolumeInfoAsRoot : public testing::Test {
 protected:
  void SetUp() override {
    if (!fMount.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
    fVolume = VolumeRecords::VolumeAt(fMount.Path());
  }
  void Write(const std::string& name, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(fMount.Path(name)).parent_path());
    std::ofstream(fMount.Path(name)) << text;
  }

  VolumeRecords fRecords;
  MountedVolume fMount{"size=1m"};
  Ptr fVolume;
};

TEST(VolumeInfo, OnlyTheFirstAndTheLastRemoteDiskAreNews) {
  TFSVolumeInfo a;
  TFSVolumeInfo b;
  EXPECT_TRUE(a.SetIsNetworkRemoteDisk(true));
  EXPECT_FALSE(a.SetIsNetworkRemoteDisk(true));
  EXPECT_FALSE(b.SetIsNetworkRemoteDisk(true));
  EXPECT_FALSE(a.SetIsNetworkRemoteDisk(false));
  EXPECT_TRUE(b.SetIsNetworkRemoteDisk(false));
}

TEST_F(VolumeInfoAsRoot, ANativeVolumeCanDoAll) {
  EXPECT_EQ(fVolume->GetVolumeFormat(), kVolumeFormatNative);
  const VolumeTraits& traits = fVolume->Traits();
  EXPECT_TRUE(traits.fIsLocal && traits.fWritesStores && traits.fSupportsFileReferenceURLs);
  EXPECT_FALSE(traits.fIsBootVolume || traits.fOnBootDevice || fVolume->IsReadOnly());
  EXPECT_TRUE(fVolume->VolumeSupportsUNIXPermissions() && !fVolume->IsIgnoreOwnership());

  const TRef<ZvURL*> root = VolumeRecords::URL(fMount.Path());
  EXPECT_EQ(TFSVolumeInfo::VolumeSuitableAsBackupTarget(root.get(), fVolume->VRefNum(), true), 0);
  EXPECT_EQ(TFSVolumeInfo::VolumeSuitableAsBackupTarget(root.get(), fVolume->VRefNum(), false),
            kStatusWrongVolumeCase);

  TFSVolumeInfo::SetPopulationPrefs(false, false, false);
  EXPECT_FALSE(fVolume->ShouldUseReadDir());
  TFSVolumeInfo::SetPopulationPrefs(false, true, false);
  EXPECT_TRUE(fVolume->ShouldUseReadDir());
}

TEST_F(VolumeInfoAsRoot, AChangeOfTheFormatIsNewsOnlyOnceItWasShown) {
  std::set<Property> changed;
  EXPECT_FALSE(fVolume->SyncVolumeProperties(changed));
  EXPECT_EQ(fVolume->GetVolumeFormatString(), "tmpfs");
  EXPECT_FALSE(fVolume->SyncVolumeProperties(changed));
  fMount.Unmount();
  EXPECT_TRUE(fVolume->SyncVolumeProperties(changed));
  EXPECT_EQ(changed, std::set<Property>{"vstr"_4cc});
  EXPECT_EQ(fVolume->GetVolumeFormatString(), "?");
}

TEST_F(VolumeInfoAsRoot, AllThreadsSeeTheWholeVersionOfAnInstalledSystem) {
  Write("System/Library/Mornbase/SystemVersion.plist",
        "<plist><dict><key>ProductUserVisibleVersion</key><string>1.2</string></dict></plist>");
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] { EXPECT_EQ(fVolume->SystemBuildVersion(), "1.2"); });
}

TEST_F(VolumeInfoAsRoot, HidesWhatItsRootLists) {
  Write(".hidden", "Notes\n");
  EXPECT_FALSE(fVolume->IsHiddenFile("Notes"));
  fVolume->ReadHiddenListFile();
  EXPECT_TRUE(fVolume->IsHiddenFile("Notes"));
  EXPECT_FALSE(TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::Tag)->IsHiddenFile("mach"));
}

// -- Space

TEST_F(VolumeInfoAsRoot, SpaceIsCalculatedWhenAskedFor) {
  EXPECT_EQ(fVolume->GetFreeSpace(), kSizeUnavailable);
  Write("file", std::string(1 << 16, 'x'));
  fVolume->RecalculateFreeSpaceAndCapacity(false);
  EXPECT_EQ(fVolume->GetCapacity(), 1 << 20);
  EXPECT_EQ(fVolume->VolumeSize(), 1 << 16);
  EXPECT_EQ(fVolume->GetReclaimableSpace(), 0);
  EXPECT_TRUE(fVolume->SpaceAndCapacityAreUpToDate(false));
  EXPECT_FALSE(fVolume->SpaceAndCapacityAreUpToDate(true));
  fVolume->RecalculateFreeSpaceAndCapacity(true);
  EXPECT_TRUE(fVolume->SpaceAndCapacityAreUpToDate(true));
  EXPECT_EQ(fRecords.changedVolumes, std::vector{fVolume->Identity()});

  fVolume->InvalidateFeeSpaceAndCapacityOfContainer();
  fVolume->fUnmountAnnounced = true;
  fVolume->RecalculateFreeSpaceAndCapacity(false);
  EXPECT_FALSE(fVolume->SpaceAndCapacityAreUpToDate(false));
}

TEST_F(VolumeInfoAsRoot, AVolumeWithoutSizesSaysSo) {
  const MountedVolume endless("size=0");
  const Ptr volume = VolumeRecords::VolumeAt(endless.Path());
  volume->RecalculateFreeSpaceAndCapacity(false);
  EXPECT_EQ(volume->GetCapacity(), kSizeUnavailable);
  EXPECT_TRUE(volume->SpaceAndCapacityAreUpToDate(true));
}

TEST_F(VolumeInfoAsRoot, TwoMountsOfOneFileSystemHaveTheirSpaceInCommon) {
  const TemporaryFolder place;
  ASSERT_EQ(mount(fMount.Path().c_str(), place.Path().c_str(), nullptr, MS_BIND, nullptr), 0);
  const Ptr twin = VolumeRecords::VolumeAt(place.Path());
  const Ptr boot = VolumeRecords::VolumeAt("/");
  for (const Ptr& volume : {twin, boot}) volume->RecalculateFreeSpaceAndCapacity(false);
  fVolume->InvalidateFeeSpaceAndCapacityOfContainer();
  EXPECT_NE(twin, fVolume);
  EXPECT_FALSE(twin->SpaceAndCapacityAreUpToDate(false));
  EXPECT_TRUE(boot->SpaceAndCapacityAreUpToDate(false));
  umount2(place.Path().c_str(), MNT_DETACH);
}

// -- Trash

TEST_F(VolumeInfoAsRoot, AMissingTrashIsLookedForAgainAndFollowsItsVolume) {
  EXPECT_EQ(fVolume->TrashPath(false), "");
  EXPECT_EQ(fVolume->TrashPath(true), TString(fMount.Path(".Trashes/0")));

  const TemporaryFolder place;
  ASSERT_EQ(mount(fMount.Path().c_str(), place.Path().c_str(), nullptr, MS_MOVE, nullptr), 0);
  fVolume->SetMountPoint();
  EXPECT_EQ(fVolume->TrashPath(false), TString(place.Path(".Trashes/0")));
  umount2(place.Path().c_str(), MNT_DETACH);
}

TEST_F(VolumeInfoAsRoot, ATrashThatOthersCanLookIntoIsNone) {
  Write(".Trashes/0/bait", "");
  EXPECT_EQ(fVolume->TrashPath(true), "");
}

TEST_F(VolumeInfoAsRoot, ATrashThatAnotherUserHasReplacedIsNone) {
  const std::string trash = fMount.Path(".Trashes/0");
  ASSERT_EQ(fVolume->TrashPath(true), TString(trash));
  std::filesystem::rename(trash, fMount.Path(".Trashes/aside"));
  std::filesystem::create_directory(trash);
  ASSERT_EQ(chown(trash.c_str(), 7, 7), 0);
  EXPECT_EQ(fVolume->TrashPath(true), "");
  EXPECT_EQ(fVolume->TrashPath(false), "");
  std::filesystem::remove(trash);
  EXPECT_EQ(fVolume->TrashPath(true), TString(trash));
}

// -- Leaving

TEST_F(VolumeInfoAsRoot, ARecordLeavesAloneWhatIsMountedInPlaceOfItsVolume) {
  fVolume->RecalculateFreeSpaceAndCapacity(false);
  ASSERT_EQ(fVolume->Unmount(), 0);
  ASSERT_FALSE(IsMounted(fVolume));
  ASSERT_EQ(mount("memory", fMount.Path().c_str(), "tmpfs", 0, "size=2m"), 0);
  fVolume->RecalculateFreeSpaceAndCapacity(false);
  EXPECT_EQ(fVolume->GetCapacity(), 1 << 20);
  EXPECT_EQ(fVolume->TrashPath(true), "");
  fVolume->Eject();
  EXPECT_EQ(VolumeRecords::VolumeAt(fMount.Path())->GetMountPoint(), TString(fMount.Path()));
}

TEST_F(VolumeInfoAsRoot, EjectingTakesTheWholeDisk) {
  const PartitionedDisk disk;
  if (!disk.IsMounted()) GTEST_SKIP() << "no disk can be attached";
  const Ptr second = VolumeRecords::VolumeAt(disk.second);
  EXPECT_EQ(VolumeRecords::VolumeAt(disk.first)->Eject(), 0);
  EXPECT_FALSE(IsMounted(second));
  EXPECT_TRUE(IsMounted(fVolume));
}

TEST_F(VolumeInfoAsRoot, AVolumeStaysWhileAnOperationRunsOnIt) {
  const PartitionedDisk disk;
  if (!disk.IsMounted()) GTEST_SKIP() << "no disk can be attached";
  const Ptr idle = VolumeRecords::VolumeAt(disk.first);
  const Ptr busy = VolumeRecords::VolumeAt(disk.second);
  ++busy->fOperationCount;
  EXPECT_EQ(busy->Eject(), kStatusLockRefused);
  EXPECT_EQ(busy->Unmount(), kStatusLockRefused);
  EXPECT_EQ(idle->Eject(), 0);
  EXPECT_FALSE(IsMounted(idle));
  EXPECT_TRUE(IsMounted(busy));
}

}  // namespace
