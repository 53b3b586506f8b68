/*
 * Starts a real program in a temporary folder and looks for it by its own path and by its
 * folder's.
 */
#include "platform/files/Processes.h"

#include "tests/RunningProgram.h"
#include "tests/TemporaryFolder.h"

namespace {

TEST(ProcessesTest, KnowsWhichProgramsRun) {
  const TemporaryFolder folder;
  const RunningProgram program(folder.MakeFolder("running"));
  // A volume mounted noexec, for example, starts nothing.
  if (!program.IsRunning()) GTEST_SKIP() << "no program may run from " << folder.Path();
  EXPECT_TRUE(IsApplicationRunning(program.Path()));
  EXPECT_TRUE(IsApplicationRunning(folder.Path("running")));
  // A path that only begins like one.
  EXPECT_FALSE(IsApplicationRunning(folder.MakeFolder("run")));
  // Without a real path the answer is no.
  EXPECT_FALSE(IsApplicationRunning(folder.Path("missing")));
}

}  // namespace
