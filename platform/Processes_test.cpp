/*
 * Asks IsApplicationRunning about the test's own program, which surely runs, by its path and by
 * its folder.
 */
#include "platform/Processes.h"

#include "tests/TemporaryFolder.h"

namespace {

TEST(ProcessesTest, KnowsWhichProgramsRun) {
  const std::string program = Files::TargetOf("/proc/self/exe");
  const std::string folder = program.substr(0, program.rfind('/'));
  EXPECT_TRUE(IsApplicationRunning(program));
  EXPECT_TRUE(IsApplicationRunning(folder));
  // A path that only begins like one.
  EXPECT_FALSE(IsApplicationRunning(program.substr(0, program.size() - 1)));

  // Nothing was started from a folder made just now.
  const TemporaryFolder other;
  EXPECT_FALSE(IsApplicationRunning(other.Path()));
}

}  // namespace
