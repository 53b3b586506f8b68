/*
 * Copies and moves the records of old/a, a comment and an icon position, and checks them in the
 * folders' store files and in the node graph. The comment must travel and the position must not. A
 * move has three steps in a fixed order: get the records, rename the item, then give the records
 * to the new name.
 */
#include "copyengine/CopyStores.h"

#include "nodes/properties/PropertyTest.h"
#include "platform/metadata/MetadataItem.h"

namespace {

using CopyStores::SourceProperties;
using CopyStores::WriteTarget;

class CopyStoresTest : public PropertyTest {
 protected:
  void SetUp() override {
    PropertyTest::SetUp();
    Folder("new");
    const TNodePtr node = FileNode("old/a");
    Comment(node, "text");
    Put(node, prIconSpatialLocation, Point{1, 2});
    EXPECT_EQ(Saved("old"), "a:Iloc a:cmmt");
  }

  void Copy(const std::string& from, const std::string& to) const {
    // Makes the target first, since only the records are copied here and not the item.
    CopyStores::CopyExtendedProperties(Item(from), File(to));
  }
  void FinishMove(const SourceProperties& source, const std::string& to) const {
    CopyStores::MoveProperties(source, Item(to), WriteTarget::Now);
  }
  void Move(const std::string& from, const std::string& to) const {
    // Has to come before the rename, while the item is still at its old path.
    const SourceProperties source = CopyStores::GetSourceProperties(Item(from));
    RenameOnDisk(from, to);
    FinishMove(source, to);
  }
};

TEST_F(CopyStoresTest, ACopyHasTheCommentAtOnceAndNoPosition) {
  Copy("old/a", "new/b");
  EXPECT_EQ(InFile("new"), "b:cmmt");
  EXPECT_EQ(CommentOf(Node("new/b")), "text");
  const TRef<ZvObject*> inMetadata =
      PwItemCopyAttribute(PwItemCreateWithURL(URL("new/b").get()).get(), kPwItemWayfenComment);
  EXPECT_TRUE(QkEqual(inMetadata.get(), "text"_qk));
  EXPECT_EQ(Saved("old"), "a:Iloc a:cmmt");
}

TEST_F(CopyStoresTest, WhatHasNoRecordsLeavesNoStore) {
  File("plain/c");
  Copy("plain/c", "new/c");
  Move("plain/c", "new/d");
  // Writes what is pending, so that a store made by mistake would show up as a file.
  Saved();
  EXPECT_FALSE(Has("new/.VK_Store"));
  EXPECT_FALSE(Has("plain/.VK_Store"));
}

TEST_F(CopyStoresTest, AMoveTakesTheRecordsOutOfTheOldFolder) {
  Move("old/a", "new/b");
  EXPECT_EQ(InFile("new"), "b:cmmt");
  EXPECT_EQ(CommentOf(Node("new/b")), "text");
  EXPECT_EQ(Saved("old"), "");
}

TEST_F(CopyStoresTest, AListingAmidTheMoveLosesNothing) {
  // The graph must know the folder's items, or the sync below would not notice that one is gone.
  Children(Node("old"));
  const SourceProperties source = CopyStores::GetSourceProperties(Item("old/a"));
  RenameOnDisk("old/a", "new/a");
  Node("old")->HandleSync(kSyncPopulate | kSyncScavenge);
  // The sync has dropped the old records, so the comment can now come only from the copy in
  // `source`.
  EXPECT_EQ(Saved("old"), "");
  FinishMove(source, "new/a");
  EXPECT_EQ(InFile("new"), "a:cmmt");
}

TEST_F(CopyStoresTest, RecordsStayWhereTheyAreUntilTheyHaveANewPlace) {
  const SourceProperties source = CopyStores::GetSourceProperties(Item("old/a"));
  // The same folder and name, the root of a volume and an unbound item all offer no new place.
  // MoveProperties returns before it removes anything.
  FinishMove(source, "old/a");
  CopyStores::MoveProperties(source, Item("/"), WriteTarget::Now);
  CopyStores::MoveProperties(source, Unbound(), WriteTarget::Now);
  EXPECT_EQ(Saved("old"), "a:Iloc a:cmmt");
}

TEST_F(CopyStoresTest, WhatAnotherProcessHasNotedComesAlong) {
  {
    // A separate store on the same file, like that of another process. It is gone at the end of
    // the block, so the move must read the file again to find "theirs" instead of "text".
    const auto others = TBrindaPlusPropertyStore::CreatePropertyStore(
        Item("old"), /*persistent=*/true, /*local=*/true);
    TString text = "theirs";
    others->SetProperty("a", prWayfenComment, &text, /*dontMarkDirty=*/false);
  }
  Move("old/a", "new/a");
  EXPECT_EQ(CommentOf(Node("new/a")), "theirs");
}

TEST_F(CopyStoresTest, WorksWhileTheLibraryIsClosed) {
  Close();
  Copy("old/a", "new/b");
  Move("old/a", "new/c");
  EXPECT_EQ(Saved("new"), "b:cmmt c:cmmt");
  EXPECT_EQ(InFile("old"), "");
}

TEST_F(CopyStoresTest, TheRelativePathIsThatOfTheRealFolder) {
  std::filesystem::create_symlink(At("old"), At("link"));
  const std::string path = CopyStores::CopyRelativePath(*Item("old")).Str();
  // The path lacks the root of the volume, which depends on where the tests run, so only the end
  // is compared.
  EXPECT_TRUE(At("old/").ends_with(path)) << path;
  EXPECT_EQ(CopyStores::CopyRelativePath(*Item("link")).Str(), path);
  EXPECT_EQ(CopyStores::CopyRelativePath(*Item("none")), "");
}

}  // namespace
