#include "nodes/sidebar/SidebarEntries.h"

#include <fcntl.h>
#include <sys/mount.h>

#include "nodes/sidebar/SidebarTest.h"
#include "tests/MountedVolume.h"

namespace {

// A tmpfs that has its folders before it is attached, as a disk has.
bool MountWithFolders(const std::string& path) {
  const int context = fsopen("tmpfs", FSOPEN_CLOEXEC);
  fsconfig(context, FSCONFIG_SET_STRING, "source", "memory", 0);
  fsconfig(context, FSCONFIG_CMD_CREATE, nullptr, nullptr, 0);
  const int root = fsmount(context, FSMOUNT_CLOEXEC, 0);
  const bool isMounted = mkdirat(root, "shown", 0755) == 0 && mkdirat(root, "hidden", 0755) == 0 &&
                         move_mount(root, "", AT_FDCWD, path.c_str(), MOVE_MOUNT_F_EMPTY_PATH) == 0;
  close(root);
  close(context);
  return isMounted;
}

class SidebarEntriesTest : public SidebarTest {
 protected:
  void SetUp() override {
    TContext::sManageSidebar = true;
    SidebarTest::SetUp();
    Show(GlobalNode::kPlaces);
  }
  static bool IsHidden(const TNodePtr& entry) {
    return ValueOf<bool>(entry, prHideInWayfenSidebar);
  }
  static bool HasLiveTarget(const TNodePtr& entry) {
    return TNode::Validate(entry->GetAliasTarget().get()) == kStatusOK;
  }
};
using SidebarEntriesAsRoot = SidebarEntriesTest;

TEST_F(SidebarEntriesTest, AFavouriteOfAnotherProgramAppearsWithItsTarget) {
  Folder("work");
  XjSharedFileListInsertItemURL(fList.get(), nullptr, "Mine"_qk, URL("work").get(), nullptr);
  ASSERT_TRUE(ComesToShow("Mine"));
  EXPECT_EQ(Entry("Mine")->GetAliasTarget(), Node("work"));
  EXPECT_EQ(Entry("Mine")->DisplayName(), "work");
}

TEST_F(SidebarEntriesTest, TheNewNameOfATargetIsReportedAsADisplayName) {
  const TNodePtr folder = FolderNode("work");
  const TNodePtr entry = Insert(folder, 0, {{prName, TPropertyValue(TString("Mine"))}});
  entry->GetFSInfo()->SetDisplayName("stale");
  fClient->Take();
  ResolveSFLItems({entry});
  ResolveSFLItems({entry});
  EXPECT_THAT(fClient->Take(),
              testing::ElementsAre(SeenEvent{kEventChildPropertyChanged, entry, prDisplayName}));
}

TEST_F(SidebarEntriesTest, AFavouriteFollowsItsTargetUntilThatIsDeleted) {
  const TNodePtr entry = Insert(FolderNode("work"));
  std::filesystem::rename(At("work"), At("play"));
  EXPECT_TRUE(ComesToShow("play"));
  EXPECT_EQ(entry->DisplayName(), "play");
  EXPECT_EQ(entry->GetAliasTarget(), Node("play"));

  std::filesystem::remove(At("play"));
  EXPECT_TRUE(fClient->WaitUntil([&] { return !entry->GetAliasTarget(); }));
  EXPECT_FALSE(Follow(entry));
}

TEST_F(SidebarEntriesAsRoot, AFavouriteHidesWithItsVolumeAndReturnsUnlessTheUserHidIt) {
  const std::string volume = MakeFolder("volume");
  NodeClient volumes;
  volumes.Observe(TGlobalNodes::RootNode());
  if (!gMountsArePrivate || !MountWithFolders(volume)) GTEST_SKIP() << "needs to mount";
  const TNodePtr shown = Insert(Node("volume/shown"));
  const TNodePtr hidden = Insert(Node("volume/hidden"));
  ASSERT_EQ(Put(hidden, prHideInWayfenSidebar, true), kStatusOK);
  ASSERT_FALSE(IsHidden(shown));

  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(umount2(volume.c_str(), MNT_DETACH), 0);
    ASSERT_TRUE(fClient->WaitUntil([&] { return IsHidden(shown); }));
    EXPECT_FALSE(shown->GetAliasTarget());

    ASSERT_TRUE(MountWithFolders(volume));
    ASSERT_TRUE(fClient->WaitUntil(
        [&] { return !IsHidden(shown) && HasLiveTarget(shown) && HasLiveTarget(hidden); }));
    Settle();
    EXPECT_EQ(shown->GetAliasTarget()->Path(), Text(volume + "/shown"));
    EXPECT_TRUE(IsHidden(hidden));
  }
  umount2(volume.c_str(), MNT_DETACH);
}

}  // namespace
