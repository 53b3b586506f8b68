#include "nodes/volumes/VolumeFavorites.h"

#include "nodes/volumes/VolumeTest.h"

namespace {

class VolumeFavoritesAsRoot : public VolumeTest {
 protected:
  void SetUp() override {
    TContext::sManageSidebar = true;
    VolumeTest::SetUp();
  }

  TNodePtr AddFavorite(const std::string& name) {
    TNode::GetPlacesFileList();  // the container's own task may not have opened it yet
    TNodePtr favorite;
    EXPECT_EQ(TGlobalNodes::PlacesNode()->CreateNewVirtualChildProxy(FolderNode(name), 0, favorite,
                                                                     nullptr),
              kStatusOK);
    Settle();
    return favorite;
  }
  static bool IsHidden(const TNodePtr& favorite) {
    return ValueOf<bool>(favorite, prHideInWayfenSidebar);
  }
};

TEST_F(VolumeFavoritesAsRoot, HideWithTheirVolumeAndReturnUnlessTheUserHidThem) {
  // A folder that is mounted in another place keeps its contents between two mounts.
  const MountedVolume storage;
  const auto plugIn = [&] {
    fMountPoints.push_back(MakeFolder("disk"));
    ASSERT_EQ(mount(storage.Path().c_str(), At("disk").c_str(), nullptr, MS_BIND, nullptr), 0);
    ASSERT_TRUE(fClient.WaitFor(kEventVolumeAdded, "disk"));
  };
  plugIn();
  fClient.Observe(TGlobalNodes::PlacesNode());
  const TNodePtr shown = AddFavorite("disk/shown");
  const TNodePtr hidden = AddFavorite("disk/hidden");
  const TNodePtr elsewhere = AddFavorite("elsewhere");
  ASSERT_EQ(Put(hidden, prHideInWayfenSidebar, true), kStatusOK);

  PullOut("disk");
  AwaitNotices();
  EXPECT_TRUE(fClient.WaitUntil([&] { return IsHidden(shown); }));
  EXPECT_FALSE(shown->GetAliasTarget());
  EXPECT_FALSE(IsHidden(elsewhere));

  plugIn();
  EXPECT_TRUE(fClient.WaitUntil(
      [&] { return !IsHidden(shown) && shown->GetAliasTarget() && hidden->GetAliasTarget(); }));
  EXPECT_EQ(shown->GetAliasTarget(), Node("disk/shown"));
  EXPECT_TRUE(IsHidden(hidden));
}

}  // namespace
