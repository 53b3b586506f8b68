// The entry of every test program.
//
// User 0 takes other branches in many places, so tests run as an ordinary user even when root
// starts them. A test that needs root belongs to a suite whose name ends in "AsRoot": it keeps its
// rights when the filter names that suite, as ctest does, and skips itself otherwise.

#include <gmock/gmock.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "tests/MountedVolume.h"

namespace {

constexpr uid_t kOrdinaryUser = 65534;

bool DropRoot() {
  if (setgroups(0, nullptr) != 0 || setresgid(kOrdinaryUser, kOrdinaryUser, kOrdinaryUser) != 0 ||
      setresuid(kOrdinaryUser, kOrdinaryUser, kOrdinaryUser) != 0)
    return false;
  // The leak checker traces its own process, which a change of user forbids.
  return prctl(PR_SET_DUMPABLE, 1) == 0;
}

// What a test mounts is seen by no other test, and goes with the process however that ends.
void KeepMountsPrivate() {
  gMountsArePrivate =
      unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

// A death test starts this program again, from the folder where it began. The ordinary user may
// have no way to either when the checkout is in root's home.
void StartAgainWithoutPaths(char** argv) {
  static char program[] = "/proc/self/exe";
  if (chdir("/tmp") == 0) argv[0] = program;
}

}  // namespace

int main(int argc, char** argv) {
  umask(022);
  if (geteuid() == 0) StartAgainWithoutPaths(argv);
  testing::InitGoogleMock(&argc, argv);
  const bool wantsRoot = testing::GTEST_FLAG(filter).find("AsRoot.") != std::string::npos;
  if (wantsRoot) KeepMountsPrivate();
  if (geteuid() == 0 && !wantsRoot && !DropRoot()) {
    std::perror("the tests cannot leave the root user");
    return EXIT_FAILURE;
  }
  return RUN_ALL_TESTS();
}
