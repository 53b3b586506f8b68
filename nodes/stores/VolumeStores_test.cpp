// The volumes' cache and flush timer, with the stores that they have in real life.
#include <gtest/gtest.h>

#include <thread>

#include "Storage/SampleRecords.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "tests/MountedVolume.h"
#include "tests/VolumeRecords.h"

namespace {

using namespace std::chrono_literals;
using Store = TBrindaPlusPropertyStore;

// The flag for stores made by root is shared by the whole process, so the destructor resets it for
// the tests that follow.
class VolumeStoresTest : public testing::Test {
 protected:
  VolumeStoresTest() { Store::InstallInVolumes(); }
  ~VolumeStoresTest() override { TFSVolumeInfo::gAllowRootStoreCreation = false; }

  // Changes path and volume together. Tests that stay on the same volume set only `fPath`.
  void Use(const std::string& folder) {
    fPath = folder;
    fVolume = VolumeRecords::VolumeAt(folder);
  }
  // With `create` false this shows what the cache holds without adding to it.
  Store::Ptr Cached(bool create = true) const {
    return std::static_pointer_cast<Store>(
        fVolume->GetExtendedPropertyStore(VolumeRecords::Item(fPath), create));
  }
  // As every edit does, it asks for a flush.
  void Edit(const TString& name) {
    TString comment = "text";
    EXPECT_EQ(Cached()->SetProperty(name, "cmmt"_4cc, &comment, false), 0);
    fVolume->Flush(false);
  }
  // Reads the file through a store of its own, outside the cache, so edits that are still in
  // memory do not show.
  std::string Saved() const {
    const auto folder = std::make_shared<TQkURLInfo>();
    EXPECT_EQ(folder->Initialize(fPath.c_str()), 0);
    return Describe(Store::CreateReadOnlyPropertyStore(folder)->GetProperties().Records());
  }
  // Returns when the timers that are due by then have run.
  void Pass(std::chrono::seconds time) {
    AdvanceClock(time);
    const TRef<DispatchSemaphore*> done = DispatchSemaphore::make(0);
    // The block is due at once and goes to the queue of the flush timers, so it comes after those
    // that were due before it.
    fVolume->GetSynchingRuvoQueue()->after(0s, [done] { done->signal(); });
    done->wait();
  }

  VolumeRecords fRecords;
  TemporaryFolder fFolder;
  // Members are initialised in the order of their declaration: the path needs the folder, and the
  // volume needs the path.
  std::string fPath = fFolder.Path();
  TFSVolumeInfo::Ptr fVolume = VolumeRecords::VolumeAt(fPath);
};
using VolumeStoresAsRoot = VolumeStoresTest;

// Four threads ask for a store that does not exist yet, and all must get the one that the cache
// keeps. If two were made, edits to one would be missing from the other.
TEST_F(VolumeStoresTest, AllWhoAskForAFoldersStoreGetTheSame) {
  EXPECT_FALSE(Cached(false));
  Store::Ptr stores[4];
  {
    std::vector<std::jthread> threads;
    // `store` refers to an element of the array, so each thread fills its own slot. The end of the
    // block joins them all.
    for (Store::Ptr& store : stores) threads.emplace_back([&] { store = Cached(); });
  }
  ASSERT_TRUE(Cached(false));
  for (const Store::Ptr& store : stores) EXPECT_EQ(store, Cached(false));

  // A mapped folder gets the store it was mapped to. FlushPropertyStores then empties the cache,
  // the mapping included.
  fPath = fFolder.MakeFolder("other");
  fVolume->MapExtendedPropertyStore(VolumeRecords::Item(fPath), stores[0]);
  EXPECT_EQ(Cached(), stores[0]);
  fVolume->FlushPropertyStores();
  EXPECT_FALSE(Cached(false));
}

// The path is the same, and the file system may give the new folder the old one's identifier. The
// birth time can still tell them apart.
TEST_F(VolumeStoresTest, ANewFolderDoesNotInheritTheStoreOfADeletedOne) {
  fPath = fFolder.MakeFolder("folder");
  // Held to the end, so that a new store cannot get the same address and pass for the old one.
  const Store::Ptr old = Cached();
  std::filesystem::remove(fPath);
  std::this_thread::sleep_for(20ms);  // birth times count in the kernel's ticks
  fFolder.MakeFolder("folder");
  EXPECT_NE(Cached(), old);
}

// These stores are found even with `create` false, and the same one is found after a flush that
// would drop a folder's store.
TEST_F(VolumeStoresTest, TheContainerOfProvidersKeepsItsStoresByName) {
  const auto storeOf = [&](const char* name) {
    return fVolume->GetExtendedPropertyStore(
        std::make_shared<TestItemRecord>(FSInfoVirtualType::ProviderDomains, name), false);
  };
  const TFSVolumeInfo::Store store = storeOf("a");
  fVolume->FlushPropertyStores();
  EXPECT_EQ(storeOf("a"), store);
  EXPECT_NE(storeOf("b"), store);
}

// No flush came before `a`, so it is written at once. `b` and `c` follow too closely and wait for
// one timer, which has run when six seconds are over.
TEST_F(VolumeStoresTest, TheFirstEditIsWrittenAtOnceAndTheNextOnesByTheTimer) {
  Edit("a");
  Edit("b");
  Edit("c");
  EXPECT_EQ(Saved(), "a:cmmt");
  Pass(6s);
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt c:cmmt");
}

// `a` is written at 0 s and `b` arms the timer. The forced flush at 3 s writes both, and `c` comes
// right after it. When the old timer runs at 6 s it may be too early for the next flush, so
// another has to be armed, and by 12 s `c` must be saved.
TEST_F(VolumeStoresTest, AnEditAfterAForcedFlushIsNotLeftWithoutATimer) {
  Edit("a");
  Edit("b");  // arms the timer
  Pass(3s);
  TFSVolumeInfo::FlushVolumes(true);
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt");
  Edit("c");
  Pass(3s);  // it comes too soon after the forced flush
  Pass(6s);
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt c:cmmt");
}

// The removal itself asks for no flush, so only the timer set in the next line can write it.
TEST_F(VolumeStoresTest, ADeadlineThatIsPastFlushesAtOnce) {
  Edit("a");
  Pass(6s);
  Cached()->RemovePropertiesForName("a");
  // A deadline of 1 lies far behind the clock. The wait must come out as zero and not wrap round
  // to a huge one.
  TFSVolumeInfo::SetTimerToHandleFlushRequest(fVolume->Identity(), 1);
  Pass(0s);
  EXPECT_EQ(Saved(), "");
}

// Each thread forces a flush after every edit, so edits keep arriving while another thread is
// writing.
TEST_F(VolumeStoresTest, ThreadsThatEditAndFlushAtOnceLoseNothing) {
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
      threads.emplace_back([this, i] {
        for (int j = 0; j < 20; ++j) {
          Edit(std::to_string(i) + "." + std::to_string(j));
          fVolume->Flush(true);
        }
      });
    }
  }
  // Each record has one colon and the names have none, so 4 threads with 20 edits each give 80.
  EXPECT_EQ(std::ranges::count(Saved(), ':'), 80);
}

// FlushPropertyStores empties the cache as before an unmount, but the volume stays. The next edit
// gets a fresh store, which has to read `a` and `b` from the file, or writing `c` would lose them.
TEST_F(VolumeStoresTest, EditsAfterAnUnmountThatDidNotHappenAreWritten) {
  Edit("a");
  Edit("b");
  // Keeps the old store alive next to the new one, as a user of it might.
  const Store::Ptr forgotten = Cached();
  fVolume->FlushPropertyStores();
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt");
  Edit("c");
  fVolume->Flush(true);
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt c:cmmt");
}

// No store file may appear inside a package. The edit must still stop counting as unwritten, or
// the store would stay dirty for good.
TEST_F(VolumeStoresTest, AStoreInAPackageBecomesCleanWithoutAFile) {
  fPath = fFolder.MakeFolder("Program.app/Contents");
  Edit("a");
  EXPECT_FALSE(Cached()->IsDirty());
  EXPECT_EQ(Saved(), "");
}

// Edit still reports success, and the store becomes clean, but no file appears while the flag is
// off.
TEST_F(VolumeStoresAsRoot, TheAdministratorLeavesNoStoresUnlessAllowed) {
  if (getuid() != 0) GTEST_SKIP() << "needs root";
  Edit("a");
  EXPECT_FALSE(Cached()->IsDirty());
  EXPECT_EQ(Saved(), "");
}

// `a` is written at once and `b` is still waiting, so Unmount has to write it before the volume
// goes.
TEST_F(VolumeStoresAsRoot, EditsReachTheDiskBeforeItLeaves) {
  TFSVolumeInfo::gAllowRootStoreCreation = true;
  const MountedVolume disk;
  if (!disk.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  // A second mount shows what the first has left behind.
  ASSERT_EQ(mount(disk.Path().c_str(), fFolder.Path().c_str(), nullptr, MS_BIND, nullptr), 0);
  Use(fFolder.Path());
  Edit("a");
  Edit("b");
  EXPECT_EQ(fVolume->Unmount(), 0);
  // The path now shows the folder beneath the mount, where nothing may have been written. The
  // disk's other mount shows what really reached it.
  EXPECT_EQ(Saved(), "");
  fPath = disk.Path();
  EXPECT_EQ(Saved(), "a:cmmt b:cmmt");
}

// The disk goes without the volume being told, while `b` is still unwritten. Its path is then an
// ordinary folder of another volume, and a late flush would leave a store there.
TEST_F(VolumeStoresAsRoot, EditsOfAVolumeThatWasPulledOutGoNowhereElse) {
  TFSVolumeInfo::gAllowRootStoreCreation = true;
  MountedVolume disk;
  if (!disk.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  Use(disk.Path());
  Edit("a");
  Edit("b");
  disk.Unmount();
  Pass(6s);
  // Letting go of the volume may be the last chance to write, so it happens before the check too.
  fVolume = nullptr;
  EXPECT_TRUE(std::filesystem::is_empty(disk.Path()));
}

}  // namespace
