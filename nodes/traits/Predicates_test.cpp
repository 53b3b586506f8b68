/*
 * Checks the yes-or-no questions that a node answers about the home folder, protection, trash,
 * lock files and publishing, on nodes of real folders and files. The plain cases work in the
 * fixture's home folder and test folder. Those ending in AsRoot mount file systems of their own
 * and are skipped where mounting fails. Trash cases first have the trash created, and the
 * publishing cases write a share definition before the library is opened.
 */
#include <unistd.h>

#include <fstream>

#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/lists/SambaShares.h"
#include "tests/MountedVolume.h"

namespace {

class NodePredicates : public GraphTest {
 protected:
  TNodePtr InHome(const std::string& name) const { return FolderNode(fHome.Path(name)); }
  // TrashPathForNode asks the volume without creating, and gives nothing for an empty path, so a
  // test must have the trash made before it expects IsInTrash to hold. A failed assertion leaves
  // only this helper, and the test goes on.
  void MakeTrash() const {
    ASSERT_FALSE(TGlobalNodes::HomeNode()->GetVolumeInfo()->TrashPath(/*create=*/true).IsEmpty());
  }
};

TEST_F(NodePredicates, KnowTheHomeFolderAndWhatLiesInIt) {
  const TNodePtr home = Node(fHome.Path());
  // IsInHome begins its walk at the node itself, so the home folder counts as lying in itself,
  // while its parent does not.
  EXPECT_TRUE(home->IsHome());
  EXPECT_TRUE(home->IsInHome());
  EXPECT_TRUE(InHome("a/b")->IsInHome());
  EXPECT_FALSE(InHome("a")->IsHome());
  EXPECT_FALSE(home->GetParent()->IsInHome());

  // The name must match to the letter and the parent must be the home folder itself: a/Desktop
  // fails because its parent is a.
  EXPECT_TRUE(InHome("Desktop")->IsDesktopInHome());
  EXPECT_FALSE(InHome("desktop")->IsDesktopInHome());
  EXPECT_FALSE(InHome("a/Desktop")->IsDesktopInHome());
}

TEST_F(NodePredicates, ProtectTheUsersFoldersButNoSymlinkToThem) {
  std::filesystem::create_symlink(fHome.Path(), At("link"));
  EXPECT_TRUE(Node(fHome.Path())->IsFolderProtected());
  EXPECT_TRUE(InHome("Desktop")->IsFolderProtected());
  EXPECT_FALSE(InHome("other")->IsFolderProtected());
  // The link points to a folder that is protected. Its own record is a symlink's, which settles
  // the answer before the path is looked up.
  EXPECT_FALSE(
      Node()->FindChild("link", /*resync=*/false, /*doNotProbe=*/false)->IsFolderProtected());
  EXPECT_FALSE(TGlobalNodes::PlacesNode()->IsFolderProtected());
}

TEST_F(NodePredicates, OnlyTheVolumesOwnTrashHoldsTrashedItems) {
  MakeTrash();
  EXPECT_TRUE(InHome(".Trash")->IsInTrash());
  // Two attributes are asked for and one comes back, so the answer is compared whole and not just
  // tested for one bit.
  EXPECT_EQ(InHome(".Trash/a/b")->NodeIs(kNodeIsInTrash | kNodeIsAlias), kNodeIsInTrash);
  // Both of these paths contain "/.Trash" and so pass the quick text search in IsInTrash. Only the
  // comparison with the volume's own trash path turns them down.
  EXPECT_FALSE(InHome(".Trashy/a")->IsInTrash());
  EXPECT_FALSE(InHome("a/.Trash/b")->IsInTrash());
  EXPECT_EQ(InHome("a")->TrashPathForNode(fHome.Path("a")), TString(fHome.Path(".Trash")));
}

TEST_F(NodePredicates, FindTheTrashOfAHomeBehindASymlink) {
  std::filesystem::create_symlink(fHome.Path(), At("home"));
  // IsInTrash compares paths as text. The trash found through HOME must therefore come out under
  // the same path as the node, which is built from the real folder and not from the link.
  setenv("HOME", At("home").c_str(), 1);
  MakeTrash();
  EXPECT_TRUE(InHome(".Trash/a")->IsInTrash());
}

TEST_F(NodePredicates, AnItemThatACopyIsWritingIsALockFile) {
  File("busy");
  ASSERT_EQ(Record("busy")->SetType(TQkURLInfo::kLockFileType), kStatusOK);
  const TNodePtr busy = Node("busy");
  EXPECT_TRUE(busy->LowLevelIsLockFile());
  EXPECT_FALSE(FileNode("whole")->LowLevelIsLockFile());
}

TEST_F(NodePredicates, OnlyTheRootOfAnUnmountingVolumeIsALockFile) {
  const TNodePtr file = FileNode("a");
  const TNodePtr root = file->GetVolume(/*byNumber=*/false);
  EXPECT_FALSE(root->LowLevelIsLockFile());
  // The flag belongs to the volume, which the file has too, but LowLevelIsLockFile fetches the
  // volume only for a record that is a volume's root.
  root->GetVolumeInfo()->fUnmountAnnounced = true;
  EXPECT_TRUE(root->LowLevelIsLockFile());
  EXPECT_FALSE(file->LowLevelIsLockFile());
}

TEST_F(NodePredicates, AnApplicationOutsideTheSystemsFoldersIsNotTheSystems) {
  // Created without a parent, so both questions have to cope with an empty one.
  const TNodePtr orphan = TNode::CreateNode({}, FolderRecord("a.app"));
  // Without this flag IsSystemApp would return early, and the test would say nothing about where
  // the application lies.
  orphan->GetFSInfo()->Set(RecordFlag::kApplication);
  EXPECT_FALSE(orphan->IsSystemApp());
  EXPECT_FALSE(orphan->IsAppWithKEXTS());
}

// LATER(network browsers): ask the network's containers too, once they exist.
TEST_F(NodePredicates, AttributesAnswerOnlyWhatWasAsked) {
  constexpr NodeAttributes kOfNetwork =
      kNodeIsAllOfNetwork | kNodeIsNearbyNetwork | kNodeIsPeerSharing;
  EXPECT_EQ(Node()->NodeIs(kOfNetwork | kNodeIsContainer | kNodeIsPublishedFolder),
            kNodeIsContainer);
  EXPECT_EQ(TGlobalNodes::PublishedFoldersNode()->NodeIs(kNodeIsPublishedFolder),
            kNodeIsPublishedFolder);
  // Asking for nothing gives no bits, whatever the node is.
  EXPECT_EQ(Node()->NodeIs(0), 0u);
}

using NodePredicatesAsRoot = NodePredicates;

TEST_F(NodePredicatesAsRoot, TheUsersTrashOnAVolumeLiesRightBelowItsRoot) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  // For user 0 this is .Trashes/0, the name and parent that IsTrash looks for.
  const std::string own = ".Trashes/" + std::to_string(getuid());
  ASSERT_FALSE(Node(volume.Path())->GetVolumeInfo()->TrashPath(/*create=*/true).IsEmpty());

  EXPECT_TRUE(Node(volume.Path(own))->IsTrash());
  EXPECT_TRUE(FileNode(volume.Path(own + "/a"))->IsInTrash());
  // The last two names are right, but the folder above .Trashes is deeper and not the volume's
  // root.
  EXPECT_FALSE(FolderNode(volume.Path("deeper/" + own))->IsTrash());
  EXPECT_FALSE(FolderNode(volume.Path(".Trashes/12345"))->IsTrash());
  // "/.Trashes" begins with "/.Trash", so this path too gets past the text search and is refused
  // by the comparison with the user's own trash.
  EXPECT_FALSE(Node(volume.Path(".Trashes/12345"))->IsInTrash());
}

TEST_F(NodePredicatesAsRoot, AVolumeMountedInTheHomeFolderIsNotInIt) {
  const std::string mountPoint = fHome.MakeFolder("disk");
  if (mount("memory", mountPoint.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP();
  // The walk up from a meets disk, which is a volume's root, and stops there before it reaches the
  // home folder.
  EXPECT_FALSE(FolderNode(mountPoint + "/a")->IsInHome());
  // Detaching takes the mount out of the tree at once, even if something still holds a file or
  // folder on it.
  umount2(mountPoint.c_str(), MNT_DETACH);
}

class PublishedFoldersAsRoot : public GraphTest {
 protected:
  void SetUp() override {
    // The memory file system covers the machine's own /var/lib, so it is tried only where mounts
    // are private to the test.
    if (!gMountsArePrivate || mount("memory", "/var/lib", "tmpfs", 0, "") != 0) GTEST_SKIP();
    std::filesystem::create_directories(fShares);
    Publish("a");
    Open();
  }

  // As Samba does it, for a share that is always the same one.
  void Publish(const std::string& folder) const {
    Folder(folder);
    // The stream is a temporary that is closed at the end of this statement, so the draft is
    // complete before the rename. The rename replaces the former share in one step, and a reader
    // finds either the old definition or the new one.
    std::ofstream(fShares / ":draft") << "#VERSION 2\npath=" << Path(folder) << "\n";
    std::filesystem::rename(fShares / ":draft", fShares / "share");
  }
  // The first question has the list opened in the background. Its reading may wait for a timer.
  static bool IsPublished(const TNodePtr& folder) {
    folder->IsPublishedFolder();
    Settle();
    Sync(TGlobalNodes::PublishedFoldersNode());
    Settle();
    // Asks through NodeIs, so that the attribute is tested along with the predicate behind it.
    return folder->NodeIs(kNodeIsPublishedFolder) == kNodeIsPublishedFolder;
  }

  const std::filesystem::path fShares = SambaShares::kSystemFolder;
};

TEST_F(PublishedFoldersAsRoot, FollowAShareToAnotherFolder) {
  EXPECT_TRUE(IsPublished(Node("a")));
  EXPECT_FALSE(IsPublished(FolderNode("b")));

  // There is one share file, so publishing b also ends the publishing of a.
  Publish("b");
  EXPECT_TRUE(IsPublished(Node("b")));
  EXPECT_FALSE(IsPublished(Node("a")));
}

TEST_F(PublishedFoldersAsRoot, AreKnownAfterAQuestionToTheClosedLibrary) {
  const TNodePtr folder = Node("a");
  Close();
  // While the library is closed the predicate does without the container and answers no, although
  // the share exists.
  EXPECT_FALSE(folder->IsPublishedFolder());
  Settle();
  Open();
  EXPECT_TRUE(IsPublished(Node("a")));
}

}  // namespace
