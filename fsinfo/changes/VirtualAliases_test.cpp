#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/VirtualKinds.h"
#include "fsinfo/changes/ChangeTest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/lists/SharedFileList.h"
#include "platform/network/BrowserNode.h"
#include "tests/HomeFolder.h"

namespace {

using enum FSInfoVirtualType;

class VirtualAliasTest : public ChangeTest {
 protected:
  TFSInfo::Ptr SidebarEntry(const TRef<QkURLRef>& url) const {
    const auto list = XjSharedFileListCreate(kXjSharedFileListFavoriteItems);
    const auto item =
        XjSharedFileListInsertItemURL(list.get(), nullptr, "entry"_qk, url.get(), nullptr);
    return std::make_shared<TFSInfo>(Places, item.get());
  }

  const HomeFolder fHome;
};

TEST_F(VirtualAliasTest, ASidebarEntryLeadsToItsItemWhileThatExists) {
  MakeFolder("Disc.ybbf");
  const TFSInfo::Ptr entry = SidebarEntry(URL("Disc.ybbf"));
  bool isVolume = true, isContainer = false;
  TString name;
  ASSERT_EQ(entry->GetAliasInfoFrom(isVolume, isContainer, nullptr, &name), kStatusOK);
  EXPECT_TRUE(isContainer && !isVolume && entry->Has(RecordFlag::kTargetIsBurnFolder));
  EXPECT_EQ(name, "Disc.ybbf");

  ASSERT_EQ(entry->FollowAlias(kNoOptions, fOut), kStatusOK);
  EXPECT_EQ(fOut->Path(), Text(At("Disc.ybbf")));
  std::filesystem::remove(At("Disc.ybbf"));
  EXPECT_EQ(entry->FollowAlias(kNoOptions, fOut), kStatusNotFound);
  EXPECT_EQ(Record()->ResolveSharedFileListItem(kNoOptions, fOut), kStatusNoItem);
}

TEST_F(VirtualAliasTest, TheEntryOfTheCloudDriveLeadsToAllLibraries) {
  ASSERT_EQ(SidebarEntry(GetOstrelContainerURL(""))->FollowAlias(kNoOptions, fOut), kStatusOK);
  EXPECT_EQ(fOut->VirtualType(), AllCloudLibraries);
}

TEST_F(VirtualAliasTest, AHitLeadsToItsFile) {
  File("a");
  const TFSInfo hit(TPwItemRecord::Make(PwItemCreateWithURL(URL("a").get()).get()));
  ASSERT_EQ(hit.FollowAlias(kNoOptions, fOut), kStatusOK);
  EXPECT_FALSE(fOut->IsVirtual());
  EXPECT_EQ(fOut->Path(), Text(At("a")));

  if (!hit.ItemURL()->isFileReferenceURL()) return;
  std::filesystem::rename(At("a"), At("b"));
  File("a");
  ASSERT_EQ(hit.FollowAlias(kNoOptions, fOut), kStatusOK);
  EXPECT_EQ(fOut->Path(), Text(At("b")));
}

TEST_F(VirtualAliasTest, ASavedSearchLeadsToTheContainerOfItsHits) {
  struct Query final : INodeQuery {
    int32_t GenerationCount() const override { return 0; }
  };
  const auto query = std::make_shared<Query>();
  TFSInfo search(QueryAlias, "Today", nullptr, query);
  ASSERT_EQ(search.FollowAlias(kNoOptions, fOut), kStatusOK);
  EXPECT_EQ(fOut->VirtualType(), QueryHits);
  EXPECT_EQ(fOut->Name(), "Today");
  EXPECT_EQ(fOut->GetNodeQuery(), query);

  search.SetNodeQuery(nullptr);
  EXPECT_EQ(search.FollowAlias(kNoOptions, fOut), kStatusNoTarget);
  EXPECT_EQ(TFSInfo(Trash).FollowAlias(kNoOptions, fOut), kStatusNoTarget);
}

TEST_F(VirtualAliasTest, TheEntriesForAllServersAndForPeersLeadToTheirVolumes) {
  struct Roots final : VolumeRootMaker {
    Roots() { gVolumeDelegate = this; }
    ~Roots() { gVolumeDelegate = nullptr; }
    void ReclaimableSpaceChanged(ROSPVolumeID) override {}
    using VolumeRootMaker::MakeRoot;
    IItemRecord::Ptr MakeRoot(FSInfoVirtualType kind) override {
      return std::make_shared<ItemRecord>(std::make_shared<TFSInfo>(kind));
    }
  } roots;
  for (const auto& [kind, volume] :
       {std::pair(kHqNodeKindAll, NetworkNearby), std::pair(kHqNodeKindSkimlet, PeerSharing)}) {
    const TRef<HqNodeRef> node =
        HqBrowserNode::make({.kinds = ZvSet::with({kind}), .isNeighborhood = true});
    ASSERT_EQ(TFSInfo(NetworkSidebar, node.get()).FollowAlias(kNoOptions, fOut), kStatusOK);
    EXPECT_EQ(fOut->VirtualType(), volume);
  }
}

}  // namespace
