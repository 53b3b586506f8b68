#include "fsaccess/volumes/VolumeRegistry.h"

#include <gtest/gtest.h>

#include <latch>
#include <list>
#include <thread>

#include "platform/volumes/VolumeCalls.h"
#include "tamsket/Status.h"
#include "tests/PartitionedDisk.h"
#include "tests/VolumeNotices.h"
#include "tests/VolumeRecords.h"

namespace {

using enum FSInfoVirtualType;
using Ptr = TFSVolumeInfo::Ptr;

class VolumeRegistryTest : public testing::Test {
 protected:
  static Ptr At(const std::string& path) { return VolumeRecords::VolumeAt(path); }

  VolumeRecords fRecords;
};

class VolumeRegistryAsRoot : public VolumeRegistryTest {
 protected:
  void SetUp() override {
    if (!MountedVolume().IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  }
};

TEST_F(VolumeRegistryTest, AVolumeHasOneRecordForAsLongAsSomebodyHoldsIt) {
  Ptr boot = At("/proc");
  EXPECT_TRUE(boot->Traits().fIsBootVolume);
  EXPECT_EQ(boot->GetMountPoint(), "/");
  EXPECT_EQ(At("/"), boot);
  Ptr added;
  EXPECT_EQ(TFSVolumeInfo::AddVolume(TQkURLInfo::BootURL().get(), None, added), 0);
  EXPECT_EQ(added, boot);
  EXPECT_EQ(TFSVolumeInfo::CopyVolumeInfos(), std::vector{boot});

  boot = added = nullptr;
  EXPECT_FALSE(TFSVolumeInfo::VolumeInfoFor(ROSPVolumeID::BootVolumeID()));
  EXPECT_TRUE(At("/"));
}

TEST_F(VolumeRegistryTest, ARecordThatFailedIsHandedOutButNeverFound) {
  Ptr record;
  EXPECT_EQ(TFSVolumeInfo::AddVolume(nullptr, None, record), kNoSuchVolume);
  EXPECT_TRUE(record->GetVolumeSyncThread());
  fRecords.statusOfRoot = [](QkURLRef) { return kStatusAccessDenied; };
  EXPECT_EQ(TFSVolumeInfo::AddVolume(TQkURLInfo::BootURL().get(), None, record),
            kStatusAccessDenied);
  EXPECT_TRUE(TFSVolumeInfo::CopyVolumeInfos().empty());
  EXPECT_FALSE(At("/no such item"));
}

TEST_F(VolumeRegistryTest, AVolumeThatDoesNotAnswerHoldsUpNobodyAndTheFirstRecordWins) {
  std::latch isAsked(1);
  std::latch mayAnswer(1);
  const std::thread::id tester = std::this_thread::get_id();
  fRecords.statusOfRoot = [&](QkURLRef) {
    if (std::this_thread::get_id() == tester) return 0;
    isAsked.count_down();
    mayAnswer.wait();
    return 0;
  };
  Ptr slow;
  std::thread asker([&] { slow = At("/"); });
  isAsked.wait();
  const Ptr quick = At("/");
  mayAnswer.count_down();
  asker.join();
  EXPECT_EQ(slow, quick);
}

TEST_F(VolumeRegistryTest, VirtualVolumesOfOneServiceShareItsQueue) {
  const Ptr nearby = TFSVolumeInfo::GetVolumeInfoFor(NetworkNearby);
  const Ptr sidebar = TFSVolumeInfo::GetVolumeInfoFor(NetworkSidebar);
  EXPECT_EQ(TFSVolumeInfo::GetVolumeInfoFor(NetworkNearby), nearby);
  EXPECT_NE(sidebar, nearby);
  EXPECT_EQ(nearby->GetSynchingRuvoQueue()->label(), "NetworkNearbyQueue");
  EXPECT_EQ(sidebar->GetSynchingRuvoQueue(), TFSVolumeInfo::GetDedicatedRuvoQueue(NetworkNearby));
  EXPECT_EQ(TFSVolumeInfo::GetVolumeInfoFor(CloudLibrary)->GetSynchingRuvoQueue()->label(),
            "sync queue: vRefNum = 0 '<empty>'");
  EXPECT_EQ(At("/")->GetPropertyUpdateThread()->GetSynchingRuvoQueue()->label(),
            "property queue: vRefNum = " + std::to_string(YjGetBootDrive()) + " (boot) '/'");
  EXPECT_TRUE(TFSVolumeInfo::GetVolumeInfoFor(AllCloudLibraries)->IsReadOnly());
}

TEST_F(VolumeRegistryAsRoot, VolumesOfOneDiskShareTheirQueues) {
  const PartitionedDisk disk;
  if (!disk.IsMounted()) GTEST_SKIP() << "no disk can be attached";
  const Ptr boot = At("/");
  const Ptr first = At(disk.first);
  const Ptr second = At(disk.second);
  EXPECT_NE(first, second);
  EXPECT_TRUE(first->SamePhysicalDevice(second.get()));
  EXPECT_EQ(first->GetFolderSizingThread(), second->GetFolderSizingThread());
  EXPECT_FALSE(first->SamePhysicalDevice(boot.get()) || first->Traits().fOnBootDevice);
}

TEST_F(VolumeRegistryAsRoot, EightVolumesThatAreStuckDoNotHoldUpANinth) {
  const std::list<MountedVolume> volumes(9);
  std::vector<Ptr> records;
  for (const MountedVolume& volume : volumes) records.push_back(At(volume.Path()));
  const Ptr ninth = records.back();
  records.pop_back();

  const TRef<DispatchSemaphore*> arrived = DispatchSemaphore::make(0);
  const TRef<DispatchSemaphore*> gate = DispatchSemaphore::make(0);
  for (const Ptr& record : records) {
    record->GetSynchingRuvoQueue()->async([=] {
      arrived->signal();
      gate->wait();
    });
    ASSERT_TRUE(arrived->wait(std::chrono::seconds(60)));
  }
  ninth->GetSynchingRuvoQueue()->async([=] { arrived->signal(); });
  EXPECT_TRUE(arrived->wait(std::chrono::seconds(60)));
  for (size_t i = 0; i < records.size(); ++i) gate->signal();
}

TEST_F(VolumeRegistryAsRoot, AHundredVolumesComeAndGoWhileOthersReadAndEachIsReportedInOrder) {
  const TemporaryFolder folder;
  const std::string place = folder.MakeFolder("place");
  VolumeNotices notices(place);
  std::vector<std::jthread> readers;
  for (int i = 0; i < 3; ++i) {
    readers.emplace_back([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        // The folder underneath must never pass for the root of a volume.
        if (const Ptr record = At(place); record && record->Traits().fIsBootVolume) {
          EXPECT_EQ(record->RootInfo()->QkURL()->path()->utf8(), "/");
        }
        for (const Ptr& record : TFSVolumeInfo::CopyVolumeInfos())
          record->RecalculateFreeSpaceAndCapacity(false);
      }
    });
  }

  std::vector<VolumeNotice> expected;
  for (int i = 0; i < 100; ++i) {
    ASSERT_EQ(mount("memory", place.c_str(), "tmpfs", 0, nullptr), 0);
    const Ptr record = At(place);
    ASSERT_EQ(record->GetMountPoint(), TString(place));
    ASSERT_EQ(umount2(place.c_str(), MNT_DETACH), 0);
    EXPECT_FALSE(TFSVolumeInfo::CopyVolumeURLForVRefnum(record->VRefNum()));
    expected.push_back({kVolumeMounted, record->VRefNum()});
    expected.push_back({kVolumeUnmounted, record->VRefNum()});
  }
  EXPECT_EQ(notices.Next(expected.size()), expected);
}

}  // namespace
