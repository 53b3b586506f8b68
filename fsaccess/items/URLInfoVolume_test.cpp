/*
 * Checks what items report about their volumes: the boot volume, a path with nothing behind it,
 * and a small memory volume mounted for the test. The items come from a helper that needs an
 * existing path, so the missing one is asked through a bare URL. The last test is about the shared
 * state that Initialize sets up from the preferences.
 */
#include <gmock/gmock.h>

#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/Status.h"
#include "tests/LogRecorder.h"
#include "tests/MountedVolume.h"
#include "tests/TestPreferences.h"

namespace {

TQkURLInfo::Ptr Item(const std::string& path) {
  const auto item = std::make_shared<TQkURLInfo>();
  EXPECT_EQ(item->Initialize(path.c_str()), 0) << path;
  return item;
}

TEST(ItemVolume, TheBootVolumeIsTheSystemsButRestrictsNothing) {
  TQkURLInfo::Initialize();
  const TQkURLInfo::Ptr root = Item("/");
  EXPECT_TRUE(root->IsOnSystemVolume());
  EXPECT_FALSE(root->IsSystemRestrictionEffective());
  EXPECT_EQ(TQkURLInfo::GetVolumeID(root->URL()), ROSPVolumeID::BootVolumeID());
  EXPECT_NE(ROSPVolumeID(), ROSPVolumeID::BootVolumeID());
  // /proc is a mount of its own on Linux, yet it counts as part of the boot volume.
  EXPECT_TRUE(TQkURLInfo::AreOnSameVolume(root, Item("/proc")));
  EXPECT_TRUE(TQkURLInfo::SamePhysicalDevice(root->URL(), TQkURLInfo::BootURL().get()));
  // /etc is a folder within the tree and not the root of the boot volume, and the answer for it is
  // false.
  EXPECT_FALSE(TQkURLInfo::SamePhysicalDevice(root->URL(), Item("/etc")->URL()));
}

TEST(ItemVolume, AMissingItemHasNone) {
  const TemporaryFolder folder;
  const TRef<ZvURL*> url = ZvURL::fileURL(TString(folder.Path("missing")).Held(), false);
  // Must exist before the call, or the message would be written unrecorded.
  const LogRecorder log;
  EXPECT_EQ(TQkURLInfo::GetVRefNum(url.get()), 0);
  EXPECT_THAT(log.lines(), testing::Contains(testing::HasSubstr("No _kQkURLVolumeRefNumKey")));
  // With no flags asked for, the comparison itself would succeed, so false can only come from the
  // error.
  EXPECT_FALSE(TQkURLInfo::VolumeIsAll(url.get(), 0));
  VolumeInfoRecord record;
  EXPECT_EQ(TQkURLInfo::GetVolumeInfoRecord(url.get(), record), kStatusNotFound);
  // An item that was never initialized has no URL, which is reported differently from a URL that
  // leads nowhere.
  EXPECT_EQ(TQkURLInfo().GetVolumeInfoRecord(record), kStatusNoItem);
}

TEST(ItemVolumeAsRoot, TheRecordTellsWhatAVolumeCanDoAndHold) {
  const MountedVolume volume("size=1m");
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  const TQkURLInfo::Ptr item = Item(volume.Path());
  VolumeInfoRecord record;
  ASSERT_EQ(item->GetVolumeInfoRecord(record), 0);
  using R = VolumeInfoRecord;
  // Compared as a whole, so flags that are not named must be absent: no cloning, no access lists,
  // and no complaint about missing sizes.
  EXPECT_EQ(record.flags, R::kIsLocal | R::kSupportsHardLinks | R::kSupportsHiddenFiles |
                              R::kSupportsSymbolicLinks | R::kIsCaseSensitive |
                              R::kHasPathsFromIdentifiers);
  EXPECT_EQ(record.signature, kNativeSignature);
  // The 1m from the mount option is 1048576 bytes, exactly 256 blocks of 4096, so rounding leaves
  // it as it is.
  EXPECT_EQ(record.freeBytes, 1u << 20);
  EXPECT_TRUE(TQkURLInfo::VolumeIsAll(item->URL(), kVolumeIsLocal | kVolumeIsCaseSensitive));
  // One flag that is not set, here read-only, is enough for false.
  EXPECT_FALSE(TQkURLInfo::VolumeIsAll(item->URL(), kVolumeIsLocal | kVolumeIsReadOnly));
  EXPECT_FALSE(item->IsOnSystemVolume());
  EXPECT_FALSE(TQkURLInfo::AreOnSameVolume(item, Item("/")));
  EXPECT_FALSE(TQkURLInfo::IsOnSSD(volume.Path().c_str()));
}

TEST(SystemState, ReadsThePreferenceForExtensionsAtEveryStart) {
  TestPreferences preferences;
  // Going from true to false shows that a later start replaces the earlier value instead of
  // keeping it.
  for (const bool show : {true, false}) {
    preferences.set("com.corvell.rivenset"_qk, "ShowAllExtensions"_qk, ZvNumber::with(int{show}));
    TQkURLInfo::Initialize();
    EXPECT_EQ(TQkURLInfo::ShowAllExtensions(), show);
  }
}

}  // namespace
