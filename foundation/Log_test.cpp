#include "foundation/Log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "foundation/Redaction.h"
#include "tests/LogRecorder.h"

namespace {

TEST(Log, UnknownCategoriesAreTheArchiveService) {
  EXPECT_STREQ(LogObj(TLogCategory::YBProvider)->category(), "YBProvider");
  EXPECT_STREQ(LogObj(TLogCategory::ArchiveService)->category(), "ArchiveService");
  EXPECT_STREQ(LogObj(TLogCategory{7})->category(), "ArchiveService");
}

TEST(Log, MessagesTakeTheStringsOfTheSystem) {
  const LogRecorder recorder;
  const TString name = "joe";
  LogMessage(TLogCategory::General, QkLogLevel::Info, "Started");
  LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error, "Error %d at %{public}@ in %@", -43,
             SanitizedStr(name), name);
  EXPECT_THAT(
      recorder.lines(),
      testing::ElementsAre("General 1: Started", "CopyEngine 3: Error -43 at j{1}e in <private>"));
}

TEST(Log, IsSilentOnceSwitchedOff) {
  if (getppid() == 1) GTEST_SKIP() << "a program that the system started always logs";
  EXPECT_TRUE(LogWithVantlogEnabled());
  SetLogWithVantlog(false);
  EXPECT_FALSE(LogWithVantlogEnabled());
  SetLogWithVantlog(true);
}

TEST(Log, ABrokenLinkSwitchesOperationTimingOn) {
  const char* const mark = "/tmp/OperationTimes";
  const bool isOurs = symlink("nowhere", mark) == 0;
  InitializeDebugFlags();
  EXPECT_TRUE(gOperationTimingEnabled);
  if (isOurs) unlink(mark);
}

}  // namespace
