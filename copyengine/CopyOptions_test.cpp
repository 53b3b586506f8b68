// The options of a copy, one by one.
#include <unistd.h>

#include "copyengine/CopyTest.h"
#include "platform/threads/Clock.h"

namespace {

// Each test starts with the files a, folder/b and folder/c in from, all holding the same text, and
// with an empty folder to.
class CopyOptionsTest : public CopyTest {
 protected:
  void SetUp() override {
    File("from/a", "text");
    File("from/folder/b", "text");
    File("from/folder/c", "text");
    Folder("to");
  }
  size_t CountOf(OperationStage stage) const {
    return static_cast<size_t>(std::ranges::count(statuses, stage, &Status::stage));
  }
};

TEST_F(CopyOptionsTest, PartialResultsAreWholeOrMarked) {
  std::atomic<int> steps = 0;  // both halves of a copy ask
  // Cancels the copy at ever later points. With limit 0 the first question is answered with yes,
  // with limit 3 the fourth.
  for (int limit = 0; limit < 40; limit += 3) {
    steps = 0;
    cancel = [&] { return steps++ >= limit; };
    const int32_t status = Copy("from", "to", kFSKeepPartialResults);
    // A target is known to the client exactly when the folder was made. Without one there is
    // nothing to check or to clean up.
    EXPECT_EQ(bool(target), Has("to/from")) << limit;
    if (!target) continue;  // it had not begun
    // The cancel may have come after the last item.
    const bool isMarked = Item("to/from")->IsLockFile();
    EXPECT_TRUE(isMarked || Names("to/from") == Names("from")) << limit;
    // A result that is still marked as unfinished must not be reported as a success.
    EXPECT_FALSE(isMarked && status == kStatusOK) << limit;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(At("to/from"))) {
      // A file without the mark must have all of its text, even when the folder around it is
      // unfinished.
      const bool isWhole = entry.is_regular_file() && !Item(entry.path())->IsLockFile();
      EXPECT_TRUE(!isWhole || TextOf(entry.path()) == "text") << entry.path();
    }
    // Each round needs a free name, or it would meet what the last one left.
    std::filesystem::remove_all(At("to/from"));
  }
  cancel = nullptr;
  EXPECT_EQ(Copy("from", "to", kFSKeepPartialResults), kStatusOK);
}

TEST_F(CopyOptionsTest, AnExistingFolderIsUsedAndNothingInItReplaced) {
  File("to/from/a", "old");
  EXPECT_EQ(Copy("from", "to", kFSIntoExisting), kStatusExists);
  EXPECT_EQ(TextOf("to/from/a"), "old");
  // Answering kStatusOK means going on without the item, so the copy succeeds while the old file
  // stays.
  answer = [](const std::string&, VKStatus) { return kStatusOK; };
  EXPECT_EQ(Copy("from", "to", kFSIntoExisting), kStatusOK);
  EXPECT_EQ(TextOf("to/from/a"), "old");
  EXPECT_EQ(Copy("from/a", "to/from", kFSIntoExisting), kStatusOK);
  EXPECT_EQ(TextOf("to/from/a"), "old");
}

TEST_F(CopyOptionsTest, UnreadableFilesAreSkippedWithoutAsking) {
  // A mode of 0 does not stop root from reading, so nothing would be skipped.
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  SetMode("from/a", 0);
  EXPECT_EQ(Copy("from", "to", kFSSkipUnreadable), kStatusOK);
  EXPECT_EQ(Names("to/from"), "folder folder/b folder/c");
  // The file is left out without a word to the client, which distinguishes this from an error that
  // was answered with OK.
  EXPECT_THAT(errors, testing::IsEmpty());
}

TEST_F(CopyOptionsTest, WithoutSizingTheClientHearsNoTotals) {
  EXPECT_EQ(Copy("from", "to", kFSSkipSizing), kStatusOK);
  // Reports of the preparing stage may still come, but they must not count any items.
  for (const Status& status : statuses)
    EXPECT_TRUE(status.stage != kStagePreparing || status.items == 0);
}

TEST_F(CopyOptionsTest, TheFirstCallbackCanRefuseTheWholeCopyWhateverOthersThereAre) {
  _NodeOperationCopyCallbacksV5 callbacks = {};
  // Returning true refuses the item. The resolve callback below would allow it, but must not get
  // the better of this one.
  callbacks.preprocess = [](const void*, QkURLRef, QkURLRef, QkURLRef*, void*) { return true; };
  callbacks.resolve = [](const void*, QkURLRef, QkURLRef, QkURLRef*, void*) {
    return kPreProcCopy;
  };
  for (const auto run : {kFSCopy, kFSMove}) {
    TFSCopyOperation operation(this, run, Item("from"), Item("to"), /*name=*/nullptr, kFSNoOptions,
                               callbacks, /*statusInterval=*/0, /*context=*/nullptr);
    EXPECT_EQ(operation.Run(), kStatusOK);
    EXPECT_EQ(Names("to"), "");
  }
}

// Its ticks have then passed half of their range.
TEST_F(CopyOptionsTest, ProgressIsReportedOnAMachineThatHasRunForAYearAndMore) {
  // No report has been made yet or the last is long ago, so the tick difference can be more than
  // half of 32 bits. Taken as a signed number it would be negative, and no report would ever be
  // due.
  AdvanceClock(std::chrono::hours(24 * 450));
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_GT(CountOf(kStagePreparing), 4u);
  EXPECT_GT(CountOf(kStagePerforming), 1u);
}

}  // namespace
