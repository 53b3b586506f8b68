/*
 * Tests the slots of the well-known nodes through whole openings and closings of the library, on a
 * home folder that belongs to the test. The first group covers when a node is made, kept, looked
 * for again or freed, also with several threads. The next maps selectors to nodes, and the last
 * finds user folders by type and by search path. Most of the set-up happens before Open, since
 * opening already makes the home node.
 */
#include "nodes/globals/GlobalNodes.h"

#include <future>

#include "nodes/GraphTest.h"
#include "tamsket/SpecialNodes.h"
#include "tests/HeldQueue.h"

namespace {

using enum GlobalNode;

class GlobalNodes : public GraphTest {
 protected:
  // Replaces the opening done by other fixtures: each test calls Open itself, after it has
  // arranged HOME, the folder list or the links it needs.
  void SetUp() override {}

  // Makes the folder, and enters it in the desktop's list of the user's folders.
  std::string UserFolder(const std::string& key, const std::string& name) const {
    fHome.MakeFolder(".config");
    // Appends, so that several calls build up one list. For the key XDG_MUSIC_DIR and the name
    // Music the line is XDG_MUSIC_DIR="$HOME/Music".
    std::ofstream(fHome.Path(".config/user-dirs.dirs"), std::ios::app)
        << key << "=\"$HOME/" << name << "\"\n";
    return fHome.MakeFolder(name);
  }
};

TEST_F(GlobalNodes, TheFirstOpenMakesTheComputerTheBootVolumeAndHome) {
  Open();
  const TNodePtr root = TGlobalNodes::GetIfMade(kRoot);
  const TNodePtr boot = TGlobalNodes::GetIfMade(kBoot);
  const TNodePtr home = TGlobalNodes::GetIfMade(kHome);
  ASSERT_TRUE(root && boot && home);

  EXPECT_EQ(root->Name(), TNode::ComputerName());
  EXPECT_TRUE(root->IsPopulated());
  EXPECT_EQ(boot, Node("/"));
  EXPECT_FALSE(boot->GetParent());
  EXPECT_EQ(home, Node(fHome.Path()));
  EXPECT_TRUE(home->GetVolumeInfo()->fHoldsHomeFolder);
  EXPECT_EQ(TGlobalNodes::UserLibraryPath(), Text(fHome.Path("Library/")));
  Settle();
  // The boot volume has no parent, yet it is listed under the computer. The count of 1 rules out
  // both a missing entry and a double one.
  EXPECT_EQ(std::ranges::count(root->CopyChildren(), boot), 1);
}

TEST_F(GlobalNodes, AMissingHomeFolderLeavesItsSlotEmpty) {
  setenv("HOME", Path("missing").c_str(), 1);
  Open();
  EXPECT_FALSE(TGlobalNodes::HomeNode());
  // An empty handle against an empty slot: comparing the addresses alone would say yes.
  EXPECT_FALSE(TGlobalNodes::Is(kHome, TNodePtr()));
  EXPECT_EQ(TGlobalNodes::UserLibraryPath(), "");
}

TEST_F(GlobalNodes, HomeIsTheFolderBehindASymlink) {
  std::filesystem::create_symlink(fHome.Path(), Path("link"));
  setenv("HOME", Path("link").c_str(), 1);
  Open();
  // HomeFolder resolves HOME before the look-up, so the node is that of the target and not that of
  // the link.
  EXPECT_EQ(TGlobalNodes::HomeNode(), Node(fHome.Path()));
  EXPECT_TRUE(Node(fHome.Path())->IsHome());
}

TEST_F(GlobalNodes, AUserFolderIsLookedForOnce) {
  const std::string downloads = UserFolder("XDG_DOWNLOAD_DIR", "Fetched");
  Open();
  EXPECT_EQ(TGlobalNodes::DownloadsNode(), Node(downloads));
  // This call settles the slot as empty. The folder listed afterwards comes too late, because only
  // a node that was there and was removed leads to another look.
  EXPECT_FALSE(TGlobalNodes::MusicNode());
  UserFolder("XDG_MUSIC_DIR", "Music");
  EXPECT_FALSE(TGlobalNodes::MusicNode());
}

TEST_F(GlobalNodes, AFolderThatWasDeletedIsLookedForAgain) {
  const std::string downloads = UserFolder("XDG_DOWNLOAD_DIR", "Fetched");
  Open();
  // Home has to come last: the downloads folder lies inside it and would be deleted along with it.
  for (const GlobalNode which : {kDownloads, kHome}) {
    const TNodePtr folder = TGlobalNodes::Get(which);
    const std::string path = folder->Path().Str();
    std::filesystem::remove_all(path);
    // Get goes by the state of the node and not by the disk, so the node has to be removed as well
    // as the folder.
    folder->Remove(/*removeStoreProperties=*/false, nullptr);
    // The answer is empty while the removed node still sits in the slot. That is why the call
    // after the folder is back looks again.
    EXPECT_FALSE(TGlobalNodes::Get(which)) << path;
    std::filesystem::create_directory(path);
    EXPECT_EQ(TGlobalNodes::Get(which), Node(path));
    EXPECT_TRUE(TGlobalNodes::Is(which, Node(path)));
  }
}

TEST_F(GlobalNodes, ThreadsThatAskAtOnceGetOneNode) {
  UserFolder("XDG_PICTURES_DIR", "Pictures");
  Open();
  // One row of each sort: a folder on the disk, a container that posts tasks when it starts, and
  // one that posts none.
  for (const GlobalNode which : {kPictures, kPlaces, kAllTags}) {
    std::vector<std::future<TNodePtr>> answers;
    // Eight threads and the test's own ask together. Those whose candidate is not published have
    // to return the node from the slot.
    for (int i = 0; i < 8; ++i)
      answers.push_back(std::async(std::launch::async, TGlobalNodes::Get, which));
    const TNodePtr node = TGlobalNodes::Get(which);
    ASSERT_TRUE(node);
    for (auto& answer : answers) EXPECT_EQ(answer.get(), node);
  }
}

TEST_F(GlobalNodes, OnlyTheSidebarsContainersAreMadeAgainAfterAClose) {
  Open();
  for (const GlobalNode which :
       {kPublishedFolders, kDevices, kPlaces, kProjects, kRecentDocuments, kCloudDrive}) {
    // Holding on to the old node keeps its address from being reused, so the comparison with the
    // new one below means something.
    const TNodePtr before = TGlobalNodes::Get(which);
    const TNodePtr tags = TGlobalNodes::AllTagsContainerNode();
    Settle();
    Close();
    EXPECT_FALSE(TGlobalNodes::Is(which, before));
    Open();
    EXPECT_TRUE(TGlobalNodes::Get(which));
    EXPECT_NE(TGlobalNodes::Get(which), before);
    // The container of all tags outlives the close, so the same node is expected in every round.
    EXPECT_EQ(TGlobalNodes::AllTagsContainerNode(), tags);
  }
}

TEST_F(GlobalNodes, AContainerIsFreedThoughItsTasksRunAfterTheClose) {
  Open();
  const auto volume = TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::Places);
  // The queue is held before the Places node is asked for, so the tasks that its start posts are
  // still waiting when the library closes. Releasing it lets them run on a node that has left its
  // slot.
  std::optional<HeldQueue> held(volume->GetSynchingRuvoQueue());
  // A weak pointer, since a strong one in the test would itself keep the node alive.
  const TWeakNodePtr places(TGlobalNodes::PlacesNode());
  Close();
  held.reset();
  Settle();
  EXPECT_FALSE(places.Lock());
}

// -- Selectors

TEST_F(GlobalNodes, SelectorsNameTheirContainers) {
  using enum FSInfoVirtualType;
  const std::pair<uint32_t, FSInfoVirtualType> cases[] = {
      {kSpecialNodeRoot, Computer},
      {kSpecialNodeFavorites, Places},
      {kSpecialNodeDevices, Devices},
      {kSpecialNodeSidebarTags, Tag},
      {kSpecialNodeAllTags, AllTags},
      {kSpecialNodePublishedFolders, PublishedFolders},
      {kSpecialNodeRecentDocuments, RecentDocuments},
      {kSpecialNodeCloudDrive, CloudDrive},
      {kSpecialNodeCloudAccounts, AllCloudAccounts},
      {kSpecialNodeCloudLibraries, AllCloudLibraries},
      {kSpecialNodeDataSeparatedCloudLibraries, AllDataSeparatedCloudLibraries},
      {kSpecialNodeProviders, ProviderDomains},
      {kSpecialNodeMediaDevices, MediaDevices},
  };
  Open();
  for (const auto& [selector, kind] : cases) {
    TNodePtr node;
    ASSERT_EQ(TNode::GetSpecialNodeForClient(selector, node), kStatusOK);
    ASSERT_TRUE(node) << static_cast<int>(kind);
    EXPECT_EQ(node->VirtualType(), kind);
  }
}

TEST_F(GlobalNodes, EachEntryPointKnowsItsSelectors) {
  Open();
  // Stands in the output before each call. Where a selector is refused, finding it there
  // afterwards shows that the call left the output alone.
  const TNodePtr unchanged = Node();
  // An empty node with kStatusOK means that the selector is known but there is no such folder, as
  // for applications and for music, which this test does not list. kSpecialNodeNetworkNearby shows
  // the entry points differ: GetSpecialNode refuses it and GetSpecialNodeWithStatus answers it.
  const struct {
    int32_t (*select)(uint32_t, TNodePtr&);
    uint32_t selector;
    int32_t status;
    TNodePtr node;
  } cases[] = {
      {TNode::GetSpecialNode, kSpecialNodeDesktop, kStatusOK, TGlobalNodes::HomeNode()},
      {TNode::GetSpecialNode, kSpecialNodeApplications, kStatusOK, {}},
      {TNode::GetSpecialNode, kSpecialNodeMusic, kStatusOK, {}},
      {TNode::GetSpecialNode, kSpecialNodeSavedSearches, kStatusBadParameter, unchanged},
      {TNode::GetSpecialNode, kSpecialNodeReserved, kStatusNoSuchThing, unchanged},
      {TNode::GetSpecialNode, kSpecialNodeNetworkNearby, kStatusNoSuchThing, unchanged},
      {TNode::GetSpecialNodeWithStatus, kSpecialNodeHome, kStatusOK, TGlobalNodes::HomeNode()},
      {TNode::GetSpecialNodeWithStatus, kSpecialNodeReserved, kStatusNoValue, unchanged},
      {TNode::GetSpecialNodeWithStatus, kSpecialNodeNetworkNearby, kStatusOK,
       TGlobalNodes::NetworkNearbyNode()},
      {TNode::GetSpecialNodeWithStatus, kSpecialNodeProviders, kStatusNoSuchThing, unchanged},
  };
  for (const auto& each : cases) {
    // Adds the index of the case to a failure message, as the rows have no names.
    SCOPED_TRACE(&each - cases);
    TNodePtr node = unchanged;
    EXPECT_EQ(each.select(each.selector, node), each.status);
    EXPECT_EQ(node, each.node);
  }
  EXPECT_FALSE(TNode::GetNetworkNode(kSpecialNodeHome));
  EXPECT_FALSE(TGlobalNodes::HomeNode()->IsNetworkNode(kSpecialNodeHome));
}

// -- Folders by type and by search path

TEST_F(GlobalNodes, AUserFolderIsFoundByTypeAndMadeOnRequest) {
  const std::string movies = UserFolder("XDG_VIDEOS_DIR", "Films");
  // Only the entry in the list remains, so the first search fails and the second has to make the
  // folder.
  std::filesystem::remove(movies);
  Open();
  TNodePtr folder;
  EXPECT_EQ(TNode::FindUserFolder(kMoviesFolderType, /*create=*/false, folder), kStatusNotFound);
  EXPECT_EQ(TNode::FindUserFolder(kMoviesFolderType, /*create=*/true, folder), kStatusOK);
  EXPECT_EQ(folder, Node(movies));
  EXPECT_EQ(TGlobalNodes::HomeNode()->FindFolder(kMoviesFolderType, /*create=*/false, folder),
            kStatusOK);
  EXPECT_EQ(folder, Node(movies));
  // The computer has no such folder. The output still holds the one found before, so the call has
  // to clear it.
  EXPECT_EQ(TGlobalNodes::RootNode()->FindFolder(kMoviesFolderType, /*create=*/false, folder),
            kStatusNoItem);
  EXPECT_FALSE(folder);
}

TEST_F(GlobalNodes, ASearchPathFollowsASymlinkOnRequest) {
  const std::string link = UserFolder("XDG_MUSIC_DIR", "Music");
  // The folder made by the helper has to go first, because a symlink cannot be created over an
  // existing path.
  std::filesystem::remove(link);
  std::filesystem::create_symlink(MakeFolder("songs"), link);
  Open();
  for (const bool resolve : {false, true}) {
    TNodePtr node;
    EXPECT_EQ(TGlobalNodes::GetNodeForSearchPathDirectory(
                  ZvSearchPathDirectory::Music, ZvUserDomainMask, /*create=*/false, resolve, node),
              kStatusOK);
    // Without resolving, the answer is the node of the link itself. With it, the answer is the
    // folder "songs" that the link points to.
    EXPECT_EQ(node, Node(resolve ? "songs" : link));
  }
}

}  // namespace
