/*
 * Checks the totals, end status and callbacks of TOperationSizer against small trees that each
 * test builds on disk. Tests that need only totals go through SizeOf; those that need a callback,
 * a filter, an error status or slices build their own sizer. ComputeSizeWithTimeout starts a
 * sizing, ResumeSizing carries it on for as long as the answer is true, and the totals are
 * compared once the answer is false.
 */
#include "fsaccess/walking/OperationSizer.h"

#include <fcntl.h>
#include <sys/mount.h>

#include <set>

#include "fsaccess/items/ItemTest.h"
#include "tamsket/Status.h"
#include "tests/NewProcess.h"

namespace {

class OperationSizerTest : public ItemTest {
 protected:
  // With a timeout of 0 the whole sizing runs in one call, so the false that is expected here
  // means that nothing is left to resume.
  TOperationSizer::Totals SizeOf(const std::string& name, bool recordHardLinks = false) const {
    TOperationSizer sizer(
        {.fSource = Item(name), .fBlockSize = kBlock, .fRecordHardLinks = recordHardLinks});
    EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
    EXPECT_EQ(sizer.Status(), kStatusOK);
    return sizer.RunningTotals();
  }

  static constexpr int64_t kBlock = 1 << 20;
};

TEST_F(OperationSizerTest, BytesAndItemsAreAddedUpWithoutFollowingLinks) {
  File("a/one", "1");
  File("a/sub/two", "22");
  File("a/.hidden/three", "333");
  File("a/empty");
  MakeLink("a/link", "sub");
  const TOperationSizer::Totals totals = SizeOf("a");
  // The last 3 is the link itself, the length of its target "sub". Following it would add the 2
  // bytes of a/sub/two once more.
  EXPECT_EQ(totals.fLogicalBytes, 1 + 2 + 3 + 3);
  // The files of 1, 2 and 3 bytes are rounded up to one block each, and a/empty adds none.
  EXPECT_EQ(totals.fPhysicalBytes, 3 * kBlock);  // a short link takes no block
  // The root counts too: a, one, sub, two, .hidden, three, empty and link.
  EXPECT_EQ(totals.fFSItems, 8);
  // Not only .hidden is missing from the visible ones but also three, which lies inside it: 8 - 2
  // = 6.
  EXPECT_EQ(totals.fUserVisibleItems, 6);
  EXPECT_EQ(SizeOf("a/sub/two").fLogicalBytes, 2);
}

TEST_F(OperationSizerTest, TheBytesOfAHardLinkedFileCountOnceWhenAsked) {
  File("a/one", "12345");
  std::filesystem::create_hard_link(At("a/one"), At("a/two"));
  EXPECT_EQ(SizeOf("a").fLogicalBytes, 10);
  // Only the bytes are counted once. Both names stay items, which with the folder makes the 3
  // below.
  EXPECT_EQ(SizeOf("a", /*recordHardLinks=*/true).fLogicalBytes, 5);
  EXPECT_EQ(SizeOf("a", /*recordHardLinks=*/true).fFSItems, 3);
}

TEST_F(OperationSizerTest, AFolderThatCannotBeReadIsPassedOver) {
  File("a/closed/secret", "12345");
  File("a/open", "1");
  SetMode("a/closed", 0);
  EXPECT_EQ(SizeOf("a").fLogicalBytes, 1);
  // An ordinary user cannot empty a folder of mode 0, so the tree could not be removed without
  // this.
  SetMode("a/closed", 0700);
}

TEST_F(OperationSizerTest, AnErrorEndsTheWalkOfWhoMustHaveAll) {
  File("a/closed/secret", "12345");
  SetMode("a/closed", 0);
  // By default an unreadable folder leaves the status at kStatusOK, as SizeOf expects in the test
  // above. Here the same folder has to end the walk with its own status.
  TOperationSizer sizer({.fSource = Item("a"), .fContinueOnErrors = false});
  EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
  EXPECT_EQ(sizer.Status(), kStatusAccessDenied);
  SetMode("a/closed", 0700);
}

TEST_F(OperationSizerTest, AFolderDoesNotSeemEmptyForWantOfDescriptors) {
  if (kSanitizerNeedsDescriptors) GTEST_SKIP() << "the sanitizer needs free descriptors";
  File("a/one", "12345");
  // The item is bound before the descriptors run out, so that the shortage meets the walk and not
  // the setup.
  TOperationSizer sizer({.fSource = Item("a")});
  const UsedUp descriptors(RLIMIT_NOFILE);
  EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
  descriptors.End();
  // An OK status with 0 bytes could not be told from the result for an empty folder.
  EXPECT_EQ(sizer.Status(), kStatusTooManyOpenFiles);
}

TEST_F(OperationSizerTest, ProgressNamesWhatTheUserSees) {
  File("a/one", "1");
  File("a/.hidden", "22");
  File("a/b.app/Contents/in", "333");
  // A set, because the test asks which names are reported and not how often. The handler writes to
  // these locals by reference, so they are declared before the sizer and outlive it.
  std::set<std::string> names;
  int64_t bytes = 0;
  int finalReports = 0;
  TOperationSizer sizer(
      {.fSource = Item("a"),
       .fProgressHandler = [&](const TQkURLInfo& item, const TOperationSizer::Totals& totals,
                               bool isFinal) {
         names.insert(item.Name().Str());
         bytes = totals.fLogicalBytes;
         finalReports += isFinal;
       }});
  EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
  // Neither .hidden nor what lies inside the package b.app is named, yet their 2 + 3 bytes are in
  // the total of 6.
  EXPECT_EQ(names, (std::set<std::string>{"a", "one", "b.app"}));
  EXPECT_EQ(bytes, 6);
  EXPECT_EQ(finalReports, 1);
}

TEST_F(OperationSizerTest, AFolderThatVanishesMeanwhileIsNoError) {
  File("a/temporary/one", "1");
  // The cancel handler serves as a hook into the running walk: it removes the folder and lets the
  // walk go on by returning false. Further calls do no harm, as remove_all accepts a path that is
  // gone.
  TOperationSizer sizer({.fSource = Item("a"), .fContinueOnErrors = false, .fCancelHandler = [&] {
                           std::filesystem::remove_all(At("a/temporary"));
                           return false;
                         }});
  EXPECT_FALSE(sizer.ComputeSizeWithTimeout(0));
  EXPECT_EQ(sizer.Status(), kStatusOK);
  // The root and a/temporary, which was met before it vanished; the file inside is not counted.
  EXPECT_EQ(sizer.RunningTotals().fFSItems, 2);
}

TEST_F(OperationSizerTest, AFilterLeavesOutTrashesToo) {
  File("a/.Trash/one", "1");
  File("a/sub/two", "22");
  File("a/three", "333");
  const auto sizeWith = [&](const TOperationSizer::SkipFilter& skip) {
    TOperationSizer sizer({.fSource = Item("a"), .fSkipFilter = skip});
    sizer.ComputeSizeWithTimeout(0);
    return sizer.RunningTotals();
  };
  EXPECT_EQ(sizeWith(nullptr).fLogicalBytes, 6);
  EXPECT_EQ(sizeWith(nullptr).fFolders, 2);
  const TOperationSizer::Totals filtered = sizeWith([](QkURLRef item, QkURLRef folder) {
    return TString(item->lastPathComponent()) == "sub" &&
           TString(folder->lastPathComponent()) == "a";
  });
  EXPECT_EQ(filtered.fLogicalBytes, 3);
  // The filter names only sub. The other skipped item is .Trash, which was counted without a
  // filter: 6 - 1 - 2 leaves 3 bytes.
  EXPECT_EQ(filtered.fSkippedItems, 2);
  EXPECT_EQ(filtered.fFolders, 1);
}

TEST_F(OperationSizerTest, AHardLinkThatIsLeftOutCostsTheOthersNothing) {
  File("a/one", "12345");
  std::filesystem::create_hard_link(At("a/one"), At("a/two"));
  // The order of a listing is not fixed, so each name is left out in turn. If a skipped link were
  // recorded as counted, the remaining one would add 0 instead of 5 whenever the skipped one came
  // first.
  for (const char* leftOut : {"one", "two"}) {
    TOperationSizer sizer({.fSource = Item("a"),
                           .fRecordHardLinks = true,
                           .fSkipFilter = [&](QkURLRef item, QkURLRef) {
                             return TString(item->lastPathComponent()) == leftOut;
                           }});
    sizer.ComputeSizeWithTimeout(0);
    EXPECT_EQ(sizer.RunningTotals().fLogicalBytes, 5);
  }
}

TEST_F(OperationSizerTest, SlicesAddUpToTheWholeAndCanBeCancelled) {
  for (int i = 0; i < 200; ++i) File("a/" + std::to_string(i % 7) + "/" + std::to_string(i), "1");
  TOperationSizer sliced({.fSource = Item("a")});
  // The test means something only if the first slice leaves work over, hence the assertion and the
  // 200 files in 7 folders.
  ASSERT_TRUE(sliced.ComputeSizeWithTimeout(1));
  while (sliced.ResumeSizing(1)) {
  }
  EXPECT_EQ(sliced.RunningTotals().fLogicalBytes, 200);

  TOperationSizer cancelled({.fSource = Item("a"), .fCancelHandler = [] { return true; }});
  EXPECT_FALSE(cancelled.ComputeSizeWithTimeout(0));
  EXPECT_EQ(cancelled.Status(), kStatusCancelled);
}

using OperationSizerAsRoot = OperationSizerTest;

TEST_F(OperationSizerAsRoot, AnItemThatNobodyCanReadHidesNoOther) {
  for (int i = 0; i < 20; ++i) File("a/" + std::to_string(i), "1");
  Folder("a/dead");
  // A file system whose server is gone.
  const int server = open("/dev/fuse", O_RDWR | O_CLOEXEC);
  // The kernel takes the descriptor by its number, so it must still be open during the mount.
  const std::string options =
      "fd=" + std::to_string(server) + ",rootmode=40000,user_id=0,group_id=0";
  const bool isMounted = mount("dead", At("a/dead").c_str(), "fuse", 0, options.c_str()) == 0;
  // Closing the only descriptor of the connection leaves a mounted folder on which calls fail. It
  // comes before the skip, so that the descriptor is not leaked there.
  close(server);
  if (!isMounted) GTEST_SKIP() << "may not mount";
  // One byte from each of the 20 files, wherever the dead folder stands in the listing.
  EXPECT_EQ(SizeOf("a").fLogicalBytes, 20);
  // Lazy unmounting takes the folder out of the tree without needing an answer from the server.
  umount2(At("a/dead").c_str(), MNT_DETACH);
}

}  // namespace
