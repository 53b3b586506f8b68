#include "fsaccess/walking/CopyChecks.h"

#include <fcntl.h>

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/walking/OperationSizer.h"
#include "tamsket/Status.h"

namespace {

class CopyChecksTest : public ItemTest {
 protected:
  TCopyChecks Check(const std::string& name, TCopyChecks::Options options) const {
    const Ptr source = Item(name);
    TCopyChecks checks(source, std::move(options));
    TOperationSizer sizer({.fSource = source, .fBlockSize = 1});
    sizer.SetCopyChecks(&checks);
    EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
    EXPECT_EQ(sizer.Status(), kStatusOK);
    return checks;
  }
  void SetDate(const std::string& name, int seconds) const {
    const timespec times[] = {{seconds, 0}, {seconds, 0}};
    EXPECT_EQ(utimensat(AT_FDCWD, At(name).c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
  }
};

TEST_F(CopyChecksTest, FindWhatStandsInTheWayOfACopy) {
  const auto conflicts = [&](const std::string& name, TCopyChecks::Options options = {}) {
    return Check(name, std::move(options)).Conflicts() & ~TCopyChecks::kNeedsOwnerRights;
  };
  File("plain/a", "1");
  EXPECT_EQ(conflicts("plain"), kConflictNone);
  File("links/a");
  MakeLink("links/b", "a");
  EXPECT_EQ(conflicts("links"), kConflictSymlinks);
  File("locked/a");
  Lock("locked/a");
  EXPECT_EQ(conflicts("locked"), kConflictNone);
  EXPECT_EQ(conflicts("locked", {.checkLocks = true}), kConflictLocked);
  File("closed/a");
  SetMode("closed/a", 0);
  EXPECT_EQ(conflicts("closed"), kConflictNeedsAuthentication);
  Folder("fixed/sub");
  File("fixed/sub/a");
  SetMode("fixed/sub/a", 0400);
  EXPECT_EQ(conflicts("fixed", {.checkSourceWritable = true}), kConflictNone);
  SetMode("fixed/sub", 0500);
  EXPECT_EQ(conflicts("fixed", {.checkSourceWritable = true}), kConflictNeedsAuthentication);
  SetMode("fixed/sub", 0700);
}

TEST_F(CopyChecksTest, CountWhatMergingWouldDo) {
  File("a/same", "1234");
  File("a/newer", "12");
  File("a/older", "12");
  File("a/only here", "123");
  Folder("a/both");
  File("to/a/same", "1234");
  File("to/a/newer", "1");
  File("to/a/older", "1");
  File("to/a/only there", "1");
  Folder("to/a/both");
  for (const char* name : {"a/same", "to/a/same", "to/a/newer", "a/older"}) SetDate(name, 1000);
  for (const char* name : {"a/newer", "to/a/older"}) SetDate(name, 2000);

  const TMergeCounts merge = Check("a", {.destination = Item("to"), .merge = true}).Merge();
  EXPECT_EQ(merge,
            (TMergeCounts{.sourceNewerConflictsCount = 1,
                          .sourceItemsNotInDestinationCount = 1,
                          .destinationNewerConflictsCount = 1,
                          .destinationItemsNotInSourceCount = 1,
                          .matchedFilesCount = 3,  // with both folders
                          .physicalDelta = 4 + 1 + 1 + 3,
                          .firstSourceConflictPath = merge.firstSourceConflictPath,
                          .firstDestinationConflictPath = merge.firstDestinationConflictPath}));
  EXPECT_FALSE(merge.firstSourceConflictPath.IsEmpty());
  EXPECT_FALSE(merge.firstDestinationConflictPath.IsEmpty());
}

TEST_F(CopyChecksTest, EveryItemThatIsOnlyAtTheDestinationCounts) {
  File("a/sub/one");
  for (const char* name : {"to/a/sub/one", "to/a/sub/x", "to/a/sub/y", "to/a/x"}) File(name);
  EXPECT_EQ(Check("a", {.destination = Item("to"), .merge = true})
                .Merge()
                .destinationItemsNotInSourceCount,
            3u);
}

TEST_F(CopyChecksTest, LinksToOneFileTakeNoSpaceThatIsThereAlready) {
  for (const std::string folder : {"a", "to/a"}) {
    File(folder + "/one", "12345");
    std::filesystem::create_hard_link(At(folder + "/one"), At(folder + "/two"));
    SetDate(folder + "/one", folder == "a" ? 2000 : 1000);
  }
  File("a/new", "123");
  const Ptr source = Item("a");
  TCopyChecks checks(source, {.destination = Item("to"), .merge = true});
  TOperationSizer sizer({.fSource = source, .fBlockSize = 1, .fRecordHardLinks = true});
  sizer.SetCopyChecks(&checks);
  sizer.ComputeSizeWithTimeout(0);
  EXPECT_EQ(checks.Merge().physicalDelta, 3);
  std::filesystem::remove(At("to/a/one"));
  std::filesystem::remove(At("to/a/two"));
  TCopyChecks others(source, {.destination = Item("to"), .merge = true});
  TOperationSizer again({.fSource = source, .fBlockSize = 1, .fRecordHardLinks = true});
  again.SetCopyChecks(&others);
  again.ComputeSizeWithTimeout(0);
  EXPECT_EQ(others.Merge().physicalDelta, 3 + 5);
}

TEST_F(CopyChecksTest, AFileInTheWayOfAFolderEndsTheMerge) {
  File("a/sub/one", "1");
  File("to/a/sub", "1");
  EXPECT_EQ(Check("a", {.destination = Item("to"), .merge = true}).Merge().matchedFilesCount, 1u);
}

}  // namespace
