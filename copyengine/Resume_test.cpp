// Copies that were killed, and go on.
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "copyengine/CopyTest.h"
#include "copyengine/SteppedCopy.h"
#include "fsaccess/items/ResumableCopies.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"

namespace {

// In processes that are killed.
class CopyResumeDeathTest : public CopyTest {
 protected:
  void SetUp() override {
    // These are globals, so TearDown has to reset them or they would reach the tests that follow.
    gIsHelperProgram = gHelperResumesCopies = true;
    File("from/file", "text");
    File("from/.hidden", "text");
    File("from/folder/inner", "text");
    // Large enough to take several write steps, so that some kills fall in the middle of a file.
    File("from/folder/large", std::string(9'000'000, 'x'));
    File("from/Some.app/program", "text");
    File("from/Some.app/.hidden", "text");
    Folder("to");
  }
  void TearDown() override { gIsHelperProgram = gHelperResumesCopies = false; }

  // False when the copy was done before.
  bool IsKilledAfter(int steps, OperationResolution resolution,
                     const std::string& source = "from") {
    const pid_t child = fork();
    if (child == 0) {
      SteppedCopy copy(Item(source), Item("to"), resolution);
      // All reading is done first, so that steps counts writes alone.
      copy.ReadAll();
      for (int i = 0; i < steps; ++i)
        if (!copy.Write()) _exit(0);
      // SIGKILL lets no destructor or handler run, so the copy stays as it was at that step. A
      // copy that ended sooner has left through _exit, and WIFSIGNALED then gives false.
      kill(getpid(), SIGKILL);
    }
    int status = 0;
    EXPECT_EQ(waitpid(child, &status, 0), child);
    return WIFSIGNALED(status);
  }
  int32_t Resume() { return SteppedCopy(Item("from"), Item("to"), kResolutionResume).Finish(); }

  void SetCheckpoint(double secondsAgo) const {
    // Dates the checkpoint back, so that a test need not wait. The copy's folder has to exist,
    // which is why some callers look for it first.
    WriteXattrNumber(At("to/from"), CheckPointXattrName(), QkAbsoluteTimeGetCurrent() - secondsAgo);
  }
  double CheckpointTwoIntervalsAgo() const { return 2 * CheckPointInterval(); }

  void ExpectWhole(const std::string& when) const {
    EXPECT_EQ(Names("to/from"), Names("from")) << when;
    EXPECT_FALSE(Item("to/from")->IsLockFile());
    for (const auto& entry : std::filesystem::recursive_directory_iterator(At("from"))) {
      const std::string name = entry.path().lexically_relative(At("from"));
      const std::string copy = "to/from/" + name;
      // A missing copy has already failed the comparison of names above, and reading it would only
      // add noise.
      if (!Has(copy)) continue;
      EXPECT_TRUE(entry.is_directory() || TextOf(copy) == TextOf("from/" + name)) << when << name;
      EXPECT_EQ(StatusOf(copy).modified, StatusOf("from/" + name).modified) << when << name;
      EXPECT_EQ(ModeOf(copy), ModeOf("from/" + name)) << when << name;
      EXPECT_FALSE(Item(copy)->IsLockFile()) << when << name;
    }
  }
};

TEST_F(CopyResumeDeathTest, ACopyGoesOnWhereverItWasKilled) {
  int steps = 1;
  // Kills after one step, then after two, and so on, until a copy is done before its kill. Each
  // round starts without a copy.
  for (; IsKilledAfter(steps, kResolutionNone); ++steps) {
    if (Has("to/from")) SetCheckpoint(CheckpointTwoIntervalsAgo());
    ASSERT_EQ(Resume(), kStatusOK) << steps;
    ExpectWhole(std::to_string(steps) + " ");
    std::filesystem::remove_all(At("to/from"));
  }
  // Shows that the loop did not end early, and that a kill after 8 steps, as used further down,
  // still hits an unfinished copy.
  EXPECT_GT(steps, 8);
}

TEST_F(CopyResumeDeathTest, ACopyIsWholeAfterASecondKill) {
  for (int steps = 1; IsKilledAfter(steps, kResolutionNone); ++steps) {
    if (Has("to/from")) SetCheckpoint(CheckpointTwoIntervalsAgo());
    // The result is not checked, because the resumed copy may have less left to do and end before
    // the kill.
    IsKilledAfter(steps, kResolutionResume);
    ASSERT_EQ(Resume(), kStatusOK) << steps;
    ExpectWhole(std::to_string(steps) + " ");
    std::filesystem::remove_all(At("to/from"));
  }
}

TEST_F(CopyResumeDeathTest, WhatHasChangedSinceIsCopiedAgain) {
  ASSERT_TRUE(IsKilledAfter(8, kResolutionNone));
  SetCheckpoint(CheckpointTwoIntervalsAgo());
  File("from/file", "other");
  // Shorter than before, 8,500,000 bytes instead of 9,000,000, so a longer piece of the old copy
  // would show at the end.
  File("from/folder/large", std::string(8'500'000, 'z'));
  File("from/Some.app/program", "other");
  File("from/new", "text");
  ASSERT_EQ(Resume(), kStatusOK);
  ExpectWhole("");
}

TEST_F(CopyResumeDeathTest, NoHalfOfALargeFileIsLeftHoweverOftenItsCopyIsKilled) {
  const std::string source = "from/folder/large";
  ASSERT_TRUE(IsKilledAfter(2, kResolutionNone, source));
  ASSERT_TRUE(Item("to/large")->IsLockFile());
  ASSERT_TRUE(IsKilledAfter(2, kResolutionResume, source));
  ASSERT_EQ(SteppedCopy(Item(source), Item("to"), kResolutionResume).Finish(), kStatusOK);
  EXPECT_TRUE(TextOf("to/large") == TextOf(source));
  // Finds any second, partial copy that one of the kills left under another name.
  EXPECT_EQ(Names("to"), "large");
}

// A power cut can leave files without the data that was not on the disk yet.
TEST_F(CopyResumeDeathTest, DataThatAPowerCutTookIsCopiedAgainAfterAnyNumberOfKills) {
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  const FileTime date = StatusOf("from/folder/inner").modified;
  const timespec time = {date.seconds, static_cast<long>(date.nanoseconds)};
  const timespec times[] = {time, time};
  // Four zero bytes are as long as the text they replace, and the date is put back below, so
  // neither size nor date tells that the data is gone.
  File("to/from/folder/inner", std::string(4, '\0'));
  ASSERT_EQ(utimensat(AT_FDCWD, At("to/from/folder/inner").c_str(), times, 0), 0);
  // The copy was finished. This and the checkpoint make it look like one that was interrupted.
  Item("to/from")->WriteCopySourceInfo(Item("from"));
  SetCheckpoint(10);
  // A resume that is killed at once must not make the next one take the damaged file for a good
  // one.
  ASSERT_TRUE(IsKilledAfter(1, kResolutionResume));
  ASSERT_EQ(Resume(), kStatusOK);
  ExpectWhole("");
}

}  // namespace
