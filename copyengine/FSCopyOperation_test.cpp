/*
 * Copies and moves small trees through the helpers of CopyTest and compares the names, texts,
 * kinds and inodes on disk with those expected. A test builds its items with File and Folder, runs
 * Copy, Move or Run, and then reads the disk along with what the run left in target, errors and
 * statuses. The hooks answer and cancel are set before the runs they are to affect. Several tests
 * run operations in a row on one tree, so a run there starts from what the one before it left.
 */
#include <unistd.h>

#include "copyengine/CopyTest.h"
#include "fsaccess/items/SpecialDates.h"
#include "platform/files/FolderChanges.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

class FSCopyOperationTest : public CopyTest {
 protected:
  void MakeTree() {
    File("from/empty");
    File("from/file", "text");
    File("from/folder/inner", std::string(200'000, 'x'));
    File("from/.hidden", "h");
    std::filesystem::create_symlink("folder/inner", At("from/link"));
    // Needs from/folder, which exists because inner was written into it above.
    std::filesystem::create_hard_link(At("from/file"), At("from/folder/second"));
    Folder("to");
  }
  // In byte order, as Names gives them: the dot comes before the letters, and a folder before what
  // it holds.
  static constexpr char kAll[] = ".hidden empty file folder folder/inner folder/second link";
};

TEST_F(FSCopyOperationTest, CopiesATree) {
  MakeTree();
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_EQ(Names("to/from"), kAll);
  EXPECT_EQ(TextOf("to/from/folder/inner"), std::string(200'000, 'x'));
  EXPECT_EQ(std::filesystem::read_symlink(At("to/from/link")), "folder/inner");
  // One inode under both names shows that the hard link was made again and the text not copied
  // twice.
  EXPECT_EQ(StatusOf("to/from/file").inode, StatusOf("to/from/folder/second").inode);
  EXPECT_EQ(target->Path(), Text(At("to/from")));
  EXPECT_FALSE(Item("to/from")->IsLockFile());
  EXPECT_FALSE(Item("to/from/file")->IsLockFile());
  EXPECT_THAT(errors, IsEmpty());
  EXPECT_EQ(Names("from"), kAll);
}

TEST_F(FSCopyOperationTest, ProgressNeverFallsAndEndsAtTheTotal) {
  MakeTree();
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // The last preparing status gives the totals; the other statuses are compared each with the one
  // before, the first with zero.
  Status total = {}, last = {};
  for (const Status& status : statuses) {
    if (status.stage == kStagePreparing) {
      total = status;
      continue;
    }
    EXPECT_GE(status.bytes, last.bytes);
    EXPECT_GE(status.items, last.items);
    last = status;
  }
  EXPECT_EQ(last.bytes, total.bytes);
  EXPECT_EQ(last.items, total.items);
}

TEST_F(FSCopyOperationTest, CopiesASingleFileUnderAnotherName) {
  File("file", "text");
  Folder("to");
  ASSERT_EQ(Copy("file", "to", kFSNoOptions, "other"), kStatusOK);
  EXPECT_EQ(TextOf("to/other"), "text");
  EXPECT_EQ(Copy("file", "to", kFSNoOptions, "other"), kStatusExists);
  EXPECT_EQ(ModeOf("to/other"), ModeOf("file"));
}

TEST_F(FSCopyOperationTest, ReplacesWhateverHasTheName) {
  File("from/file", "new");
  Folder("from/folder");
  // Leads to a name that does not exist, so the copy must take the link itself.
  std::filesystem::create_symlink("target", At("from/link"));
  for (const char* const source : {"from/file", "from/folder", "from/link"}) {
    for (const char* const old : {"file", "folder/with/items", "link"}) {
      std::filesystem::remove_all(At("to"));
      Folder("to");
      const std::string name = Item(source)->Name().Str();
      if (old == std::string("file")) File("to/" + name, "old");
      if (old == std::string("folder/with/items")) File("to/" + name + "/with/items");
      if (old == std::string("link")) std::filesystem::create_symlink("old", At("to/" + name));
      // The refused copy comes first, while the old item still has the name; the second then
      // replaces it.
      EXPECT_EQ(Copy(source, "to"), kStatusExists) << source << old;
      EXPECT_EQ(Copy(source, "to", kFSReplace), kStatusOK) << source << old;
      EXPECT_EQ(Names("to"), name) << source << old;
      EXPECT_EQ(StatusOf("to/" + name).kind, StatusOf(source).kind) << source << old;
    }
  }
  EXPECT_EQ(TextOf("from/file"), "new");
}

TEST_F(FSCopyOperationTest, AnItemIsNeverInItsOwnWay) {
  File("a/x/x/file", "text");
  File("a/file", "text");
  constexpr FileOperationMask kAny[] = {kFSNoOptions, kFSReplace, kFSMerge};
  for (const auto run : {kFSCopy, kFSMove}) {
    for (const FileOperationMask options : kAny) {
      EXPECT_EQ(Run(run, "a", "a/x", options), kStatusInsideItself);
      // The target would be a/x, which holds the source, so even replacing must be refused: it
      // would remove what is to be copied.
      EXPECT_EQ(Run(run, "a/x/x", "a", options), kStatusExists);
      EXPECT_EQ(Names("a"), "file x x/x x/x/file");
    }
    // Here source and target are the same item. The names checked below must stay as they were,
    // since the next round starts from this tree.
    EXPECT_EQ(Run(run, "a/file", "a", kFSReplace), run == kFSMove ? kStatusOK : kStatusExists);
    EXPECT_EQ(Run(run, "a/x", "a", kFSReplace), kStatusOK);
    EXPECT_EQ(Names("a"), "file x x/x x/x/file");
  }
}

// The source wins wherever both have a name, even if a folder stands where a link goes or a file
// where a folder goes. Only own, which the source lacks, stays.
TEST_F(FSCopyOperationTest, MergesFolders) {
  MakeTree();
  File("to/from/file", "old");
  File("to/from/own", "mine");
  File("to/from/link/in/the/way");
  File("to/from/folder", "a file in the way");
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_EQ(Names("to/from"), std::string(kAll) + " own");
  EXPECT_EQ(TextOf("to/from/file"), "text");
}

TEST_F(FSCopyOperationTest, ALinkInTheTargetIsReplacedAndNotEntered) {
  File("from/folder/file", "new");
  File("elsewhere/file", "safe");
  Folder("to/from");
  std::filesystem::create_symlink(At("elsewhere"), At("to/from/folder"));
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_EQ(TextOf("elsewhere/file"), "safe");
  EXPECT_EQ(StatusOf("to/from/folder").kind, ItemKind::Folder);
}

TEST_F(FSCopyOperationTest, TheClientMayGoOnWithoutAnItem) {
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  MakeTree();
  // Mode 0 stops the listing of the folder and the opening of the file, even though the file has
  // no bytes to read.
  SetMode("from/folder", 0);
  SetMode("from/empty", 0);
  EXPECT_EQ(Copy("from", "to"), kStatusAccessDenied);
  EXPECT_EQ(Names("to"), "");
  answer = [](const std::string&, VKStatus) { return kStatusOK; };
  EXPECT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_EQ(Names("to/from"), ".hidden file link");
  EXPECT_THAT(errors,
              ElementsAre(Pair("empty", kStatusAccessDenied), Pair("folder", kStatusAccessDenied)));
  // With mode 0 a user other than root could not list the folder, and so could not empty it.
  SetMode("from/folder", 0755);
}

TEST_F(FSCopyOperationTest, ACancelledCopyLeavesNothingAndWhatItWasToReplace) {
  MakeTree();
  File("to/from/old", "old");
  std::atomic<int> steps;
  for (const int limit : {0, 1, 5, 10, 20}) {
    steps = 0;
    // With a limit of 5 the first five questions get false and all later ones true; with 0 the
    // first is already a cancel.
    cancel = [&] { return steps++ >= limit; };
    EXPECT_EQ(Copy("from", "to", kFSReplace), kStatusCancelled) << limit;
    EXPECT_EQ(Names("to"), "from from/old") << limit;
  }
}

TEST_F(FSCopyOperationTest, MovesWithinAVolume) {
  MakeTree();
  ASSERT_EQ(Move("from", "to"), kStatusOK);
  EXPECT_EQ(Names("to/from"), kAll);
  EXPECT_FALSE(Has("from"));
  EXPECT_EQ(target->Path(), Text(At("to/from")));
  File("from/new");
  // The refused move must leave its source, or the next line would have nothing to move.
  EXPECT_EQ(Move("from", "to"), kStatusExists);
  EXPECT_EQ(Move("from", "to", kFSReplace), kStatusOK);
  EXPECT_EQ(Names("to/from"), "new");
}

}  // namespace
