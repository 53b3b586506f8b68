/*
 * Runs TrustedPath over a temporary tree of folders and symlinks and compares the paths it finds,
 * with the tree's own path cut off. The symlinks belong to the user who runs the tests, so the
 * next user number serves as a stranger.
 */
#include "platform/files/TrustedPath.h"

#include <unistd.h>

#include "platform/files/RealPath.h"
#include "tests/TemporaryFolder.h"

namespace {

using Files::LastLink;

class TrustedPathTest : public testing::Test {
 protected:
  // The temporary folder may itself lie behind a symlink, which TrustedPath resolves, so the
  // prefix that Find cuts off has to be resolved as well.
  TrustedPathTest() { Files::RealPath(fFolder.Path(), fBase); }

  // Below the test's folder, or the error's number.
  std::string Find(const std::string& path, LastLink last = LastLink::Keep,
                   uid_t user = geteuid()) const {
    std::string found;
    if (const ErrorNumber error = Files::TrustedPath(fFolder.Path(path), user, last, found))
      return std::to_string(error);
    EXPECT_TRUE(found.starts_with(fBase));
    return found.substr(fBase.size());
  }

  TemporaryFolder fFolder;
  std::string fBase;
};

TEST_F(TrustedPathTest, FollowsTheSymlinksOfTheUser) {
  fFolder.MakeFolder("a/b/c");
  fFolder.MakeLink("relative", "a/./b");
  // From "a" this goes up, through "relative" to a/b, into c and back, so it ends at a/b.
  fFolder.MakeLink("a/up", "../relative//c/..");
  fFolder.MakeLink("absolute", fFolder.Path("a/up"));
  fFolder.MakeLink("loop", "loop");
  EXPECT_EQ(Find("relative/c"), "/a/b/c");
  EXPECT_EQ(Find("absolute/missing"), "/a/b/missing");
  EXPECT_EQ(Find("relative"), "/relative");
  EXPECT_EQ(Find("relative", LastLink::Follow), "/a/b");
  EXPECT_EQ(Find("missing/item"), std::to_string(kENOENT));
  EXPECT_EQ(Find("loop/item"), std::to_string(kELOOP));
}

TEST_F(TrustedPathTest, RefusesTheSymlinksOfStrangers) {
  if (geteuid() == 0) GTEST_SKIP() << "everybody trusts the symlinks of root";
  fFolder.MakeFolder("a");
  fFolder.MakeLink("link", "a");
  EXPECT_EQ(Find("link/item", LastLink::Keep, geteuid() + 1), std::to_string(kEACCES));
  // No symlink is on this way, so nobody asks who owns the folders.
  EXPECT_EQ(Find("a/item", LastLink::Keep, geteuid() + 1), "/a/item");
}

}  // namespace
