#include "foundation/Log.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace {

TEST(Log, UnknownCategoriesAreTheArchiveService) {
  EXPECT_STREQ(LogObj(TLogCategory::YBProvider)->category(), "YBProvider");
  EXPECT_STREQ(LogObj(TLogCategory::ArchiveService)->category(), "ArchiveService");
  EXPECT_STREQ(LogObj(TLogCategory{7})->category(), "ArchiveService");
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
