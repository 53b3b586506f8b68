/*
 * Checks that a file-reference URL stays with its item through renames, moves, hard links, reused
 * inodes and an unmounted volume. The fixture works in a temporary folder and compares places
 * relative to it, with "gone" for an item that has no path any more. Changes made through
 * std::filesystem play the part of other processes, those made through Files the part of this one.
 */
#include "platform/items/FileReferenceURL.h"

#include <thread>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/items/ResourceValues.h"
#include "tests/MountedVolume.h"

namespace fs = std::filesystem;

namespace {

class FileReferenceURLTest : public testing::Test, protected TemporaryFolder {
 protected:
  void SetUp() override {
    // Where the volume gives no references, the maker falls back to a path URL and there is
    // nothing to test. The folder made here is used by the tests below.
    if (!Refer(MakeFolder("folder"))->isFileReferenceURL()) GTEST_SKIP() << "none in " << Path();
  }
  static TRef<ZvURL*> PathURL(const std::string& path) {
    return ZvURL::fileURL(ZvString::withFileName(path).get(), false);
  }
  static TRef<ZvURL*> Refer(const std::string& path) {
    return QkURLCreateFileReferenceURL(PathURL(path).get());
  }
  std::string PlaceOf(const TRef<ZvURL*>& url) const {
    const TRef<ZvString*> path = FileSystemPathOf(url.get());
    // The canonical form is needed because the temporary folder may itself lie behind a symbolic
    // link.
    return path ? fs::path(path->utf8()).lexically_relative(fs::canonical(Path())).string()
                : "gone";
  }
};

TEST_F(FileReferenceURLTest, FollowsWhatAnybodyRenames) {
  const TRef<ZvURL*> file = Refer(Write("folder/a"));
  fs::rename(Path("folder/a"), Path("folder/b"));
  fs::rename(Path("folder"), Path("other"));
  // A new file takes the old name, so a URL that merely remembered "a" would end up at the wrong
  // item.
  Write("other/a", "a stranger");
  EXPECT_EQ(PlaceOf(file), "other/b");
}

TEST_F(FileReferenceURLTest, FollowsOurOwnMovesAndLearnsOfOthers) {
  MakeFolder("from/inner");
  const TRef<ZvURL*> file = Refer(Write("from/inner/a"));
  ASSERT_EQ(Files::RenameWithoutReplacing(Path("from/inner"), Path("folder/moved")), kNoError);
  EXPECT_EQ(PlaceOf(file), "folder/moved/a");
  // This move goes to another folder and bypasses Files, so the URL cannot tell where its item
  // went.
  fs::rename(Path("folder/moved/a"), Path("b"));
  EXPECT_EQ(PlaceOf(file), "gone");
  // Referring to the item at its new path is what teaches the old URL, as both share one
  // reference. Without this step the next line would still see "gone".
  EXPECT_TRUE(QkEqual(Refer(Path("b")).get(), file.get()));
  EXPECT_EQ(PlaceOf(file), "b");
}

TEST_F(FileReferenceURLTest, NeitherAHardLinkNorTheHeirOfAnInodeIsTheSameItem) {
  const TRef<ZvURL*> file = Refer(Write("a"));
  // Both names have the same inode, so the inode alone cannot tell the two items apart.
  fs::create_hard_link(Path("a"), Path("b"));
  const TRef<ZvURL*> link = Refer(Path("b"));
  EXPECT_FALSE(QkEqual(file.get(), link.get()));
  fs::remove(Path("a"));
  EXPECT_EQ(PlaceOf(file), "gone");

  FileStatus old, heir;
  Files::Status(Path("b"), old);
  // A new file may get the inode number just freed, and then only the birth time tells it from the
  // old one. The loop ends at once where the volume gives no birth time.
  do {  // until the clock of the volume has moved on
    fs::remove(Path("b"));
    Files::Status(Write("b"), heir);
  } while (heir.born && heir.born == old.born);
  EXPECT_FALSE(QkEqual(link.get(), Refer(Path("b")).get()));
  EXPECT_EQ(PlaceOf(link), "gone");
  // A folder that is gone has no path to build on, so no child URL can be made.
  EXPECT_FALSE(ZvURL::fileURL(link.get(), "child"_qk, false));
}

TEST_F(FileReferenceURLTest, AnOldURLEqualsANewOneAndKeepsTheNameThatItRead) {
  MakeLink("link", "folder");
  // The first URL is made through the symbolic link and the second by the real path, yet both must
  // be equal and hash alike.
  const TRef<ZvURL*> before = Refer(Write("link/a"));
  TRef<ZvObject*> name;
  // Reading the property makes the URL keep the name "a", which the rename must not change until
  // the cache is cleared.
  QkURLCopyResourcePropertyForKey(before.get(), kQkURLNameKey, name);
  fs::rename(Path("folder/a"), Path("folder/b"));
  const TRef<ZvURL*> after = Refer(Path("folder/b"));
  EXPECT_TRUE(QkEqual(before.get(), after.get()) && before->hash() == after->hash());
  EXPECT_EQ(before->lastPathComponent()->utf8(), "a");
  QkURLClearResourcePropertyCache(before.get());
  EXPECT_EQ(before->lastPathComponent()->utf8(), "b");
  // A path URL and a reference to the same item are different values.
  EXPECT_FALSE(QkEqual(PathURL(Path("folder/b")).get(), after.get()));
  EXPECT_FALSE(Refer(Path("missing")));
}

TEST_F(FileReferenceURLTest, IsMadeFromTheNumbersOfAListing) {
  FileStatus status;
  Files::Status(Write("folder/a"), status);
  // Built by hand from the name, inode and kind, as a listing would give them.
  const FolderEntry entry = {"a", status.inode, ItemKind::File};
  const TRef<ZvURL*> folder = Refer(Path("folder"));
  const TRef<ZvURL*> listed = QkURLCreateFileReferenceURL(folder.get(), entry);
  // Equal before either has looked at the disk through its path.
  EXPECT_TRUE(QkEqual(listed.get(), QkURLCreateFileReferenceURL(folder.get(), entry).get()));
  EXPECT_EQ(PlaceOf(listed), "folder/a");  // the first look, from which on it knows its item
  fs::rename(Path("folder/a"), Path("folder/b"));
  EXPECT_EQ(PlaceOf(listed), "folder/b");
}

TEST_F(FileReferenceURLTest, ServesManyThreadsWhileItsItemMoves) {
  const TRef<ZvURL*> file = Refer(Write("folder/a"));
  std::vector<std::jthread> readers;
  for (int i = 0; i < 3; ++i) {
    readers.emplace_back([&](std::stop_token stop) {
      while (!stop.stop_requested()) QkURLCreateFileReferenceURL(file.get());
    });
  }
  for (int i = 0; i < 200; ++i) {
    // Each round ends with the file back at "folder/a", so the place after the loop is certain
    // whatever the readers did.
    Files::Rename(Path("folder/a"), Path("folder/b"));
    Files::Rename(Path("folder/b"), Path("folder/a"));
  }
  // Destroying a jthread asks it to stop and joins it, so no reader is left when the place is
  // checked.
  readers.clear();
  EXPECT_EQ(PlaceOf(file), "folder/a");
}

using FileReferenceURLAsRoot = FileReferenceURLTest;

TEST_F(FileReferenceURLAsRoot, KeepsNoVolumeFromGoing) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  fs::create_directory(volume.Path("a"));
  const TRef<ZvURL*> root = Refer(volume.Path()), folder = Refer(volume.Path("a"));
  EXPECT_EQ(folder->path()->utf8(), volume.Path("a"));
  // Unmounting fails with EBUSY while a descriptor is open on the volume, so success shows that
  // the references hold none.
  ASSERT_EQ(umount(volume.Path().c_str()), 0);
  EXPECT_EQ(PlaceOf(root) + PlaceOf(folder), "gonegone");
}

}  // namespace
