/*
 * Deletes items through records and checks which of them are still on the disk. Many cases change
 * the disk between reading a record and deleting it, because a record must never cost another item
 * its place. The others cover locks, open files, packages, running applications, mount points and
 * the helper, which a strict mock stands in for. Cases that need a mounted volume or a running
 * program are skipped where there can be none.
 */
#include <fstream>

#include "fsinfo/changes/ChangeTest.h"
#include "tests/FakeHelper.h"
#include "tests/MountedVolume.h"
#include "tests/RunningProgram.h"

namespace {

class DeleteTest : public ChangeTest {
 protected:
  // Asks for neither locked nor open items, so a test that wants those calls the record itself.
  static int32_t Delete(const TFSInfo::Ptr& item) {
    return item->Delete(/*deleteLocked=*/false, /*deleteBusy=*/false);
  }
  static int32_t DeleteDeep(const TFSInfo::Ptr& item) {
    return item->DeleteDeep1(/*deleteLocked=*/false, /*deleteBusy=*/false);
  }
};

TEST_F(DeleteTest, DeletesOneItem) {
  File("folder/a");
  // Only the symlink goes. The folder behind it is still there for the next line, and busy because
  // it holds "a".
  EXPECT_EQ(Delete(LinkRecord("link", "folder")), kStatusOK);
  EXPECT_EQ(Delete(Record("folder")), kStatusBusy);
  EXPECT_EQ(Delete(Listed("folder/a")), kStatusOK);
  EXPECT_EQ(Delete(NeverFetched("folder")), kStatusOK);
  EXPECT_FALSE(Has("folder") || Has("link"));
  EXPECT_EQ(Delete(std::make_shared<TFSInfo>()), kStatusNoItem);
}

TEST_F(DeleteTest, ALockedFileGoesOnlyWhenAskedAndElseStaysLocked) {
  const TFSInfo::Ptr file = FileRecord("folder/a");
  ASSERT_EQ(file->SetIsUserLocked(true), kStatusOK);
  EXPECT_TRUE(file->IsLocked());
  EXPECT_EQ(Delete(file), kStatusAccessDenied);
  // The file can be unlocked but not removed from a folder without write permission, so its lock
  // has to be put back after the attempt.
  SetMode("folder", 0555);
  EXPECT_EQ(file->Delete(/*deleteLocked=*/true, /*deleteBusy=*/false), kStatusAccessDenied);
  EXPECT_TRUE(IsLocked("folder/a"));
  SetMode("folder", 0755);
  EXPECT_EQ(file->Delete(/*deleteLocked=*/true, /*deleteBusy=*/false), kStatusOK);
}

TEST_F(DeleteTest, AnOpenFileGoesOnlyWhenAskedUnlessItIsAStore) {
  // Both streams stay open to the end of the test. "a" is therefore busy, while the store goes
  // without being asked for.
  const std::ifstream open(Write("a")), store(Write(".VK_Store"));
  EXPECT_EQ(Delete(Record("a")), kStatusBusy);
  EXPECT_EQ(Record("a")->Delete(/*deleteLocked=*/false, /*deleteBusy=*/true), kStatusOK);
  EXPECT_EQ(Delete(Record(".VK_Store")), kStatusOK);
}

TEST_F(DeleteTest, SparesAnItemThatHasTakenThePlaceOfTheRecords) {
  File("a");
  // Both records are read before the replacement, one directly and one from a listing.
  const TFSInfo::Ptr records[] = {Record("a"), Listed("a")};
  Replace("a");
  for (const TFSInfo::Ptr& record : records) {
    EXPECT_EQ(Delete(record), kStatusNotFound);
    EXPECT_EQ(DeleteDeep(record), kStatusNotFound);
    EXPECT_EQ(record->SetIsUserLocked(true), kStatusIOError);
  }
  EXPECT_EQ(Read("a"), "new");
  EXPECT_FALSE(IsLocked("a"));

  const TFSInfo::Ptr entry = NeverFetched("a");
  std::filesystem::remove(At("a"));
  // Makes a folder "a" where the file was, so a deep delete by path alone would take its contents
  // along.
  File("a/precious");
  EXPECT_EQ(DeleteDeep(entry), kStatusNotFound);
}

TEST_F(DeleteTest, IsNotLedAstrayByAFolderThatBecameASymlink) {
  const TFSInfo::Ptr tree = FolderRecord("folder/tree");
  File("elsewhere/tree/precious");
  std::filesystem::rename(At("folder"), At("old"));
  // The record's path now leads to elsewhere/tree, while its own item is at old/tree.
  MakeLink("folder", "elsewhere");
  EXPECT_EQ(DeleteDeep(tree), kStatusNotFound);
  EXPECT_TRUE(Has("elsewhere/tree/precious"));
}

TEST_F(DeleteTest, ADeepDeleteFollowsNoSymlinkAndKeepsWhatItMayNotDelete) {
  File("outside/precious");
  File("tree/a/b");
  File("tree/locked");
  MakeLink("tree/link", At("outside"));
  Lock("tree/locked");
  // The locked file stays and the rest goes, including the symlink but not what it leads to.
  EXPECT_EQ(DeleteDeep(Record("tree")), kStatusNotDeleted);
  EXPECT_TRUE(Has("tree/locked") && !Has("tree/a") && !Has("tree/link"));
  EXPECT_EQ(DeleteDeep(LinkRecord("link", "outside")), kStatusOK);
  EXPECT_TRUE(Has("outside/precious"));

  // The locked file is still inside, but under a package's name the tree goes as a whole.
  std::filesystem::rename(At("tree"), At("package.app"));
  EXPECT_EQ(DeleteDeep(Record("package.app")), kStatusOK);
}

TEST_F(DeleteTest, ARunningApplicationStays) {
  // The program runs from inside the folder for as long as this object lives.
  const RunningProgram program(MakeFolder("a.app"));
  if (!program.IsRunning()) GTEST_SKIP() << "no program may run from " << Path();
  EXPECT_EQ(DeleteDeep(Record("a.app")), kStatusApplicationRuns);
  EXPECT_TRUE(Has("a.app/sleep"));
}

// Used as a strict mock, so a call that no test expects is a failure.
class MockHelper : public FakeHelper {
 public:
  MOCK_METHOD(int32_t, Connect, (), (override));
  MOCK_METHOD(int32_t, DeletePath, (const TString&, bool, bool), (override));
};

TEST_F(DeleteTest, TheHelperIsAskedWhenTheItemItselfIsRefused) {
  using testing::Return;
  const TFSInfo::Ptr file = FileRecord("folder/a");
  const auto deleteWith = [](const TFSInfo::Ptr& item, IHelper* helper) {
    return item->Delete(helper, /*deleteLocked=*/false, /*deleteBusy=*/true);
  };
  // Nothing can be removed from the folder now, but the folder itself can still be reached.
  SetMode("folder", 0555);
  testing::StrictMock<MockHelper> helper;
  // Here it is the contents that are refused, so the status is kStatusNotDeleted and the helper
  // must not be called.
  EXPECT_EQ(deleteWith(Record("folder"), &helper), kStatusNotDeleted);
  EXPECT_EQ(deleteWith(file, nullptr), kStatusAccessDenied);

  // One answer for each of the three deletions below: the user cancels, the helper connects, and
  // the file is replaced meanwhile.
  EXPECT_CALL(helper, Connect())
      .WillOnce(Return(kStatusCancelled))
      .WillOnce(Return(kStatusOK))
      .WillOnce([&] {  // while the user types the password
        SetMode("folder", 0755);
        Replace("folder/a");
        return kStatusOK;
      });
  // Expected once, for the second deletion, whose status is passed on. The first ends at Connect,
  // the third at the check after it.
  EXPECT_CALL(helper, DeletePath(file->Path(), false, true)).WillOnce(Return(kStatusIOError));
  EXPECT_EQ(deleteWith(file, &helper), kStatusCancelled);
  EXPECT_EQ(deleteWith(file, &helper), kStatusIOError);
  EXPECT_EQ(deleteWith(file, &helper), kStatusNotFound);
}

using DeleteTestAsRoot = DeleteTest;

TEST_F(DeleteTestAsRoot, ADeepDeleteCrossesNoMountPoint) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing can be mounted";
  File(volume.Path("precious"));
  EXPECT_EQ(DeleteDeep(Record(volume.Path())), kStatusNotDeleted);
  // A mount point has to stop the deletion below the top too, not only where the record is the
  // volume itself.
  EXPECT_EQ(DeleteDeep(Record(std::filesystem::path(volume.Path()).parent_path())),
            kStatusNotDeleted);
  EXPECT_TRUE(std::filesystem::exists(volume.Path("precious")));
}

}  // namespace
