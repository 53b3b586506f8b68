// What the client of a copy hears when something fails or needs a decision.
#include "copyengine/CopyTest.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;

// The tests read what the fixture collects in `statuses` and `errors`, or pass callbacks of their
// own. Those get the first argument of the operation back as `self`, and the tests keep their
// notes there.
class CopyReportsTest : public CopyTest {
 protected:
  void SetUp() override { Folder("to"); }
  // Success as the answer to an error means going on without the item. A callback that returns the
  // error ends the copy with it.
  void GoOnAfterErrors() {
    answer = [](const std::string&, VKStatus) { return kStatusOK; };
  }
  void ExpectProgressToEndAtTheTotal() const {
    // Searches from the back, since the total may grow over several reports of the preparing
    // stage; only the last one has all of it.
    const auto total =
        std::ranges::find(statuses.rbegin(), statuses.rend(), kStagePreparing, &Status::stage);
    ASSERT_NE(total, statuses.rend());
    EXPECT_EQ(statuses.back().bytes, total->bytes);
    EXPECT_EQ(statuses.back().items, total->items);
  }
};
using CopyReportsAsRoot = CopyReportsTest;

TEST_F(CopyReportsTest, ProgressEndsAtTheTotalWhenTheClientGoesOnWithoutItems) {
  File("from/file", "text");
  File("from/folder/inner", "longer text");
  File("from/folder/deep/er", "text");
  File("from/other", "another text");
  // A plain file takes the name of a file, then of a folder. In the second case `inner` and
  // `deep/er` are never copied, 15 of the 31 bytes of text, yet the progress must still reach the
  // total.
  for (const char* const taken : {"to/from/file", "to/from/folder"}) {
    std::filesystem::remove_all(At("to/from"));
    File(taken, "in the way");
    GoOnAfterErrors();
    ASSERT_EQ(Copy("from", "to", kFSIntoExisting), kStatusOK);
    // A folder that cannot be made is one error, not one more for each item in it.
    EXPECT_EQ(errors.size(), 1u);
    ExpectProgressToEndAtTheTotal();
  }
}

// The interval is long, so only the error brings the report.
TEST_F(CopyReportsTest, TheClientHearsHowFarACopyIsBeforeItHearsOfAnError) {
  File("from/file", "text");
  File("to/from/file", "in the way");
  std::string heard;
  _NodeOperationCopyCallbacksV5 callbacks = {};
  // Reports of the preparing stage are left out, as they come before the error in any case and
  // would prove nothing.
  callbacks.status = [](const void* self, QkURLRef, int64_t, int64_t, int64_t, int64_t,
                        OperationStage stage, void*) {
    if (stage == kStagePerforming) *static_cast<std::string*>(const_cast<void*>(self)) += "status ";
  };
  callbacks.error = [](const void* self, QkURLRef, QkURLRef, QkURLRef, QkStringRef, VKStatus error,
                       bool, void*) {
    *static_cast<std::string*>(const_cast<void*>(self)) += "error ";
    return error;
  };
  // The first copy of a process reports at once.
  for (int run = 0; run < 2; ++run) {
    // Only the second run's notes are looked at in the end, since in the first a status would come
    // even without the error.
    heard.clear();
    TFSCopyOperation operation(&heard, kFSCopy, Item("from"), Item("to"), /*name=*/nullptr,
                               kFSIntoExisting, callbacks, /*statusInterval=*/1'000'000,
                               /*context=*/nullptr);
    EXPECT_EQ(operation.Run(), kStatusExists);
  }
  EXPECT_TRUE(heard.starts_with("status error")) << heard;
}

// A client that joined the root's folder and the name would look at another item.
TEST_F(CopyReportsTest, AReadErrorNamesNoFolderThatTheItemDoesNotGoInto) {
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  File("from/folder/file", "text");
  SetMode("from/folder/file", 0);
  std::vector<std::string> heard;
  _NodeOperationCopyCallbacksV5 callbacks = {};
  // The file belongs into to/from/folder, but the root goes into `to`. Given that folder, a client
  // would arrive at to/file, so it must get null.
  callbacks.error = [](const void* self, QkURLRef, QkURLRef destination, QkURLRef, QkStringRef,
                       VKStatus error, bool isReadError, void*) {
    EXPECT_TRUE(isReadError);
    static_cast<std::vector<std::string>*>(const_cast<void*>(self))
        ->emplace_back(destination ? destination->path()->utf8() : "none");
    return error;
  };
  TFSCopyOperation operation(&heard, kFSCopy, Item("from"), Item("to"), /*name=*/nullptr,
                             kFSNoOptions, callbacks, /*statusInterval=*/0, /*context=*/nullptr);
  EXPECT_EQ(operation.Run(), kStatusAccessDenied);
  EXPECT_THAT(heard, ElementsAre("none"));
}

// A merge alone does not allow replacing a single file at the root; kFSIntoExisting does. The
// second copy finds the file that the first has made, and fails without that option.
TEST_F(CopyReportsTest, AMergeReplacesASingleFileThatMayBeUsed) {
  File("file", "new");
  File("to/file", "old");
  EXPECT_EQ(Copy("file", "to", kFSMerge | kFSIntoExisting), kStatusOK);
  EXPECT_EQ(TextOf("to/file"), "new");
  EXPECT_EQ(Copy("file", "to", kFSMerge), kStatusExists);
}

TEST_F(CopyReportsTest, AMigrationFetchesContentsWhateverTheOptionsSay) {
  for (const auto options : {kFSNoOptions, kFSAskAboutDataless, kFSCopyDataless}) {
    File("file", "text");
    // The attribute marks the file as one whose contents are elsewhere, though it has text.
    // Whichever option is set, the migration tries to fetch them, fails, and leaves nothing
    // behind.
    SetAttribute("file", "com.corvell.dataless", "1");
    TFSCopyOperation operation(this, Item("file"), Item("to"), /*name=*/nullptr, options,
                               _NodeKXKMigrateCallbacks{}, /*statusInterval=*/0,
                               /*context=*/nullptr);
    EXPECT_EQ(operation.Run(), kStatusNotClaimed) << "nobody has them";
    EXPECT_EQ(Names("to"), "");
  }
}

TEST_F(CopyReportsAsRoot, TheClientIsAskedOnceAboutAMoveBetweenSubvolumes) {
  const MountedVolume volume("mkfs.btrfs -q", "noatime", 512 * 1024 * 1024);
  if (!volume.IsMounted()) GTEST_SKIP() << "this user may not mount anything";
  // A rename from one btrfs subvolume to another fails even within one volume, so the move has to
  // go on as a copy. Asking before each of the two attempts would make two questions.
  ASSERT_TRUE(MountedVolume::Run("btrfs subvolume create " + volume.Path("inner")));
  File(volume.Path("file"), "text");
  int questions = 0;
  _NodeOperationCopyCallbacksV5 callbacks = {};
  callbacks.preprocess = [](const void* count, QkURLRef, QkURLRef, QkURLRef*, void*) {
    ++*static_cast<int*>(const_cast<void*>(count));
    return false;
  };
  TFSCopyOperation operation(&questions, kFSMove, Item(volume.Path("file")),
                             Item(volume.Path("inner")), /*name=*/nullptr, kFSNoOptions, callbacks,
                             /*statusInterval=*/0, /*context=*/nullptr);
  EXPECT_EQ(operation.Run(), kStatusOK);
  EXPECT_EQ(questions, 1);
}

}  // namespace
