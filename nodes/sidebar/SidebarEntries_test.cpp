#include "nodes/sidebar/SidebarEntries.h"

#include "nodes/sidebar/SidebarTest.h"
#include "tests/MountedVolume.h"

namespace {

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
  const auto mountWithFolders = [&] {
    // It is filled elsewhere, so that it comes with its folders as a disk does.
    const std::string disk = MakeFolder("disk");
    return MountedVolume::Run("mount -t tmpfs memory " + disk + " && mkdir " + disk + "/shown " +
                              disk + "/hidden && mount --move " + disk + " " + volume);
  };
  if (!gMountsArePrivate || !mountWithFolders()) GTEST_SKIP() << "needs to mount";
  const TNodePtr shown = Insert(Node("volume/shown"));
  const TNodePtr hidden = Insert(Node("volume/hidden"));
  ASSERT_EQ(Put(hidden, prHideInWayfenSidebar, true), kStatusOK);
  ASSERT_FALSE(IsHidden(shown));

  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(MountedVolume::Run("umount -l " + volume));
    ASSERT_TRUE(fClient->WaitUntil([&] { return IsHidden(shown); }));
    EXPECT_FALSE(shown->GetAliasTarget());

    ASSERT_TRUE(mountWithFolders());
    ASSERT_TRUE(fClient->WaitUntil(
        [&] { return !IsHidden(shown) && HasLiveTarget(shown) && HasLiveTarget(hidden); }));
    Settle();
    EXPECT_EQ(shown->GetAliasTarget()->Path(), Text(volume + "/shown"));
    EXPECT_TRUE(IsHidden(hidden));
  }
  MountedVolume::Run("umount -l " + volume);
}

}  // namespace
