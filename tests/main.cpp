// The entry of every test program.
//
// User 0 takes other branches in many places, so tests run as an ordinary user even when root
// starts them. A test that needs root belongs to a suite whose name ends in "AsRoot": it keeps its
// rights when the filter names that suite, as ctest does, and skips itself otherwise.

#include <fcntl.h>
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
#include <vector>

#include "platform/system/ChildProcess.h"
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

// The library finds its programs beside its own file, which no test has loaded. The ordinary user
// may have no way to them, but an open folder leads there.
void OpenProgramFolder() {
  const int folder = open(TAMSKET_PROGRAMS, O_PATH | O_CLOEXEC);
  if (folder >= 0) SetProgramFolder("/proc/self/fd/" + std::to_string(folder));
}

}  // namespace

int main(int argc, char** argv) {
  umask(022);
  // Death tests start this program again, and its path may be closed to the ordinary user.
  char program[] = "/proc/self/exe";
  std::vector<char*> arguments(argv, argv + argc + 1);
  arguments[0] = program;
  testing::InitGoogleMock(&argc, arguments.data());
  OpenProgramFolder();
  const bool wantsRoot = testing::GTEST_FLAG(filter).find("AsRoot.") != std::string::npos;
  if (wantsRoot) KeepMountsPrivate();
  if (geteuid() == 0 && !wantsRoot && !DropRoot()) {
    std::perror("the tests cannot leave the root user");
    return EXIT_FAILURE;
  }
  return RUN_ALL_TESTS();
}
