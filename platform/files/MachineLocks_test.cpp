#include "platform/files/MachineLocks.h"

#include <gtest/gtest.h>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;

TEST(MachineLocks, AreForTheAdministratorToChange) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("a");
  EXPECT_EQ(SetMachineLocks(path, {}), kNoError);
  EXPECT_NE(SetMachineLocks(path, {.isImmutable = true}), kNoError);
  EXPECT_EQ(SetMachineLocks(folder.MakeLink("link", path), {.isImmutable = true}), kENOTSUP);
}

TEST(MachineLocksAsRoot, HoldUntilTheyAreLifted) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("a");
  if (SetMachineLocks(path, {.isImmutable = true}) != kNoError)
    GTEST_SKIP() << "this user or volume sets no locks";
  FileStatus status;
  ASSERT_EQ(Status(path, status), kNoError);
  EXPECT_TRUE(status.isImmutable);
  EXPECT_EQ(Remove(path), kEPERM);
  EXPECT_EQ(SetMachineLocks(path, {}), kNoError);
  EXPECT_EQ(Remove(path), kNoError);
}

}  // namespace
