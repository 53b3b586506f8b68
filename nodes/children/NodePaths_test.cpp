/*
 * Checks the paths, URLs and names that nodes give for real files, and how names compare. Tests
 * make their items through the fixture and then ask the nodes. Some change the graph or the disk
 * first: a node cut off from its parents must lose its path, and a path must change with a folder
 * renamed above a mount point.
 */
#include <sys/mount.h>

#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

using NodePathsTest = GraphTest;

TEST_F(NodePathsTest, APathHasTheNamesOnTheDisk) {
  const TNodePtr file = FileNode("a:b/c.txt");
  EXPECT_EQ(file->Path(), Text(At("a:b/c.txt")));
  EXPECT_EQ(TGlobalNodes::BootNode()->Path(), "/");
  EXPECT_TRUE(QkEqual(file->CopyPathURL().get(), URL("a:b/c.txt").get()));
  EXPECT_TRUE(file->GetParent()->CopyPathURL()->hasDirectoryPath());

  const TString old = file->GetOldStylePath().value;
  EXPECT_TRUE(old.BeginsWith(TGlobalNodes::BootNode()->DisplayName() + ":"));
  EXPECT_TRUE(old.EndsWith(":a/b:c.txt"));
  EXPECT_EQ(file->DisplayNameWithoutDirectionalFormatting(), "c.txt");
  EXPECT_EQ(file->GetParent()->DisplayNameWithoutDirectionalFormatting(), "a/b");
}

TEST_F(NodePathsTest, APathIsCopiedOnlyIntoABufferThatHoldsIt) {
  // One byte more than the path, for the terminating null; the first call below is one byte short.
  std::string buffer(At("a").size() + 1, 'x');
  const TNodePtr file = FileNode("a");
  EXPECT_EQ(file->CopyPathToCBuffer(buffer.data(), buffer.size() - 1), kStatusNoPath);
  EXPECT_EQ(file->CopyPathToCBuffer(buffer.data(), buffer.size()), kStatusOK);
  EXPECT_EQ(buffer.c_str(), At("a"));
}

TEST_F(NodePathsTest, NothingThatIsCutOffHasAPath) {
  // Once the folder is cut off, the names left over would spell "/etc/passwd", a real file
  // elsewhere, so an error must come instead.
  const TNodePtr file = FileNode("etc/passwd");
  const TNodePtr folder = file->GetParent();
  ASSERT_TRUE(Node()->RemoveChild(folder));
  for (const TNodePtr& node : {folder, file}) {
    EXPECT_EQ(node->Validate(), kStatusOK);
    EXPECT_EQ(node->GetPath().error, kStatusNoItem);
    EXPECT_EQ(node->Path(), "");
    EXPECT_FALSE(node->CopyPathURL());
  }
}

TEST_F(NodePathsTest, NamesCompareAsTheirFolderFindsThem) {
  const TNodePtr file = FileNode("b");
  EXPECT_EQ(file->Compare("B"), 1);
  EXPECT_TRUE(file->Equal("b"));
  EXPECT_TRUE(file->LessThan("ba"));
  file->RemoveSelf(nullptr);
  // "b" sorts after "a", so -1 comes from the removal and not from the names.
  EXPECT_EQ(file->Compare("a"), -1);

  // A tag ignores case, unlike the file above, where "b" against "B" gives 1.
  EXPECT_TRUE(TNode::CreateNode({}, std::make_shared<TFSInfo>("Work", 0, 0))->Equal("work"));
  const TNodePtr boot = TGlobalNodes::BootNode();
  EXPECT_TRUE(boot->Equal(boot->DisplayName()));
}

TEST_F(NodePathsTest, ANodeIsAChildOfEachAncestor) {
  const TNodePtr file = FileNode("a/b");
  EXPECT_TRUE(file->IsChildOf(Node()));
  EXPECT_FALSE(file->IsChildOf(file));
  EXPECT_FALSE(Node()->IsChildOf(file));
}

using NodePathsAsRoot = GraphTest;

TEST_F(NodePathsAsRoot, APathFollowsAFolderAboveItsMountPoint) {
  Folder("old/volume");
  if (mount("memory", At("old/volume").c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP();
  const TNodePtr file = FileNode("old/volume/a");
  Settle();
  // The mount stays in place while the folder above it gets a new name.
  std::filesystem::rename(At("old"), At("new"));
  EXPECT_EQ(Node("new/volume/a"), file);
  EXPECT_EQ(file->Path(), Text(At("new/volume/a")));
  umount2(At("new/volume").c_str(), MNT_DETACH);
}

}  // namespace
