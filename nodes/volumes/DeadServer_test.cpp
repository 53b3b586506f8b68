// A server that does not answer holds up only those who ask it. These tests hang when they fail.
#include <gmock/gmock.h>

#include "nodes/sidebar/SidebarEntries.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/volumes/VolumeTest.h"
#include "tests/FileServer.h"

namespace {

// The server is mounted in the test's folder, beside the other volumes.
class DeadServerAsRoot : public VolumeTest {
 protected:
  void SetUp() override {
    // Mounts a server just to see whether that works here. It is a temporary and is gone before
    // the test's own server is mounted.
    if (!gMountsArePrivate || !FileServer(MakeFolder("server"), FileServer::kRemote).IsMounted())
      GTEST_SKIP() << "no program may play a disk";
    TFSVolumeInfo::gAllowRootStoreCreation = true;
    VolumeTest::SetUp();
  }
  void TearDown() override {
    // The server goes first, so that the base class does not take down its things around one that
    // may be stopped.
    fServer.reset();
    VolumeTest::TearDown();
  }

  // Gives the node of the server's folder, which is observed.
  TNodePtr Connect(const char* type = FileServer::kRemote) {
    fServer.emplace(At("server"), type);
    // The node is asked for only once the volume has been announced. The Settle below lets the
    // work of observing finish before a test stops the server.
    EXPECT_TRUE(fClient.WaitFor(kEventVolumeAdded, "server"));
    const TNodePtr folder = Node("server/folder");
    fClient.Observe(folder);
    Settle();
    return folder;
  }

  // Takes other volumes through listing, change, unmount and mount while the first server may be
  // silent. A step that waited for that server would not get its event.
  void ExpectOtherVolumesToWork() {
    const TNodePtr disk = Mount("disk");
    ASSERT_TRUE(disk);
    for (const TNodePtr& folder : {disk, FolderNode("local")}) {
      fClient.Observe(folder);
      // The first listing must be complete before the file is written, so that the file is
      // reported as an added child.
      ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted, folder));
      File(folder->Name().Str() + "/a");
      ASSERT_TRUE(fClient.WaitFor(kEventChildAdded, "a"));
    }
    EXPECT_EQ(disk->VolumeUnmount(), kStatusOK);
    EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, disk));

    const FileServer other(MakeFolder("other"), FileServer::kRemote);
    EXPECT_TRUE(fClient.WaitFor(kEventVolumeAdded, "other"));
  }

  // Optional, so that a test can mount it late or already stopped, and TearDown can remove it
  // early.
  std::optional<FileServer> fServer;
};

TEST_F(DeadServerAsRoot, ThatIsMountedHoldsUpNoOtherVolumeAndComesWhenItAnswers) {
  fServer.emplace(At("server"), FileServer::kRemote, FileServer::State::kStopped);
  File("file");
  // The silent server is mounted but not listed yet. It appears after Resume.
  EXPECT_EQ(Children(Node()), Names{"file"});
  ExpectOtherVolumesToWork();

  fServer->Resume();
  EXPECT_TRUE(fClient.WaitFor(kEventVolumeAdded, "server"));
  EXPECT_THAT(Children(Node()), testing::Contains("server"));
}

TEST_F(DeadServerAsRoot, KeepsItsNodesWhenTheFolderAroundItIsListed) {
  const TNodePtr folder = Connect();
  fServer->Stop();
  // Sends a request to the silent server first. The listing of the folder around it must finish
  // all the same, even with a link whose target lies on that server.
  folder->RequestSynchronize(kSyncPopulate);
  std::filesystem::create_symlink("server/folder", At("link"));
  EXPECT_EQ(Sync(Node()), kStatusOK);
  EXPECT_THAT(Children(Node()), testing::UnorderedElementsAre("link", "server"));
  EXPECT_EQ(folder->Validate(), kStatusOK);
  ExpectOtherVolumesToWork();
}

TEST_F(DeadServerAsRoot, HoldsUpNeitherOpeningNorClosingThoughItCountsAsLocal) {
  // Counting as local, this server cannot be passed over for being remote.
  Connect(FileServer::kLocal);
  fServer->Stop();
  Close();
  Open();
  ExpectOtherVolumesToWork();
  Close();
}

TEST_F(DeadServerAsRoot, WithAFavoriteHoldsUpNoOtherFavorite) {
  TContext::sManageSidebar = true;
  ASSERT_TRUE(TNode::GetPlacesFileList());
  for (const TNodePtr& target : {FolderNode("near"), Connect()}) {
    TNodePtr first;
    ASSERT_EQ(TGlobalNodes::PlacesNode()->CreateNewVirtualChildProxy(target, 0, first, nullptr),
              kStatusOK);
  }
  Settle();
  fServer->Stop();
  // Opening again makes the favorites be read with the server already silent.
  Close();
  Open();
  fClient.Observe(TGlobalNodes::PlacesNode());

  const auto hasFavorite = [&](const TString& target) {
    return std::ranges::any_of(GetSidebarFavorites(), [&](const TNodePtr& favorite) {
      const TNodePtr node = favorite->GetAliasTarget();
      // A favorite whose target cannot be given yet does not count as present.
      return node && node->Name() == target;
    });
  };
  EXPECT_TRUE(fClient.WaitUntil([&] { return hasFavorite("near"); }));
  // An empty task run synchronously returns only when the queue gets to it, so this hangs if the
  // silent server's favorite blocks the queue.
  TGlobalNodes::PlacesNode()->GetVolumeInfo()->GetSynchingRuvoQueue()->sync([] {});
  fServer->Resume();
  EXPECT_TRUE(fClient.WaitUntil([&] { return hasFavorite("folder"); }));
}

TEST_F(DeadServerAsRoot, WithAnUnwrittenStoreHoldsUpNeitherOtherVolumesNorClosing) {
  const TNodePtr folder = Connect();
  // The second value follows at once, to leave the store with something unwritten when the server
  // stops.
  for (const char* const comment : {"first", "second, too soon to be written at once"})
    ASSERT_EQ(Put(folder, prWayfenComment, TString(comment)), kStatusOK);
  fServer->Stop();
  const TNode::Store store =
      folder->GetExtendedPropertyStore(/*create=*/false, /*forIconPosition=*/false);
  if (!store->IsDirty()) GTEST_SKIP() << "the timer has flushed it already";
  ExpectOtherVolumesToWork();
  Close();
  // Close has returned without the store being written, as the server never answered again.
  EXPECT_TRUE(store->IsDirty());
}

}  // namespace
