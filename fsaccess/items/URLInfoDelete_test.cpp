/*
 * Checks deletion of single items and whole trees against real files, locks, links, mounts and
 * running programs. Most tests build a tree, delete it through an item's record, and then look at
 * both the status and what is left on disk. Two concerns run through them: nothing outside the
 * tree may be touched, and what cannot be deleted must stay as it was while its neighbours still
 * go. Some tests skip themselves where the system does not allow their setup.
 */
#include <fcntl.h>
#include <sys/mount.h>
#include <sys/resource.h>

#include <atomic>
#include <thread>

#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/ItemTest.h"
#include "platform/files/CopiedItems.h"
#include "platform/files/FileCopy.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"
#include "tests/InterceptedCalls.h"
#include "tests/RunningProgram.h"

namespace {

using URLInfoDeleteTest = ItemTest;

TEST_F(URLInfoDeleteTest, DeletesOneItem) {
  EXPECT_EQ(Unbound()->Delete(false, false), -8058);
  EXPECT_EQ(Item("missing")->Delete(false, false), -43);
  const Ptr file = File("folder/a");
  // Neither flag makes a plain deletion take a folder that still holds a file.
  EXPECT_EQ(Item("folder")->Delete(true, true), -47);
  EXPECT_EQ(file->Delete(false, false), 0);
  EXPECT_EQ(Item("folder")->Delete(false, false), 0);
  EXPECT_FALSE(Has("folder"));
}

TEST_F(URLInfoDeleteTest, AnOpenFileGoesOnlyByForceUnlessItIsAStore) {
  const std::ifstream first(Write("a")), second(Write(".VK_Store"));
  EXPECT_EQ(Item("a")->Delete(false, false), -47);
  // This one is open as well, but goes without force because of its name.
  EXPECT_EQ(Item(".VK_Store")->Delete(false, false), 0);
  EXPECT_EQ(Item("a")->Delete(false, true), 0);
}

TEST_F(URLInfoDeleteTest, LocksCountAsTheyAreNowAndStayOnWhatStays) {
  const Ptr file = File("tree/a");
  Lock("tree/a");
  // The record was made before the lock was set, so the lock must be looked up at deletion. Force
  // helps against open files, not against locks.
  EXPECT_EQ(file->Delete(false, true), -5000);
  Lock("tree");
  EXPECT_EQ(Item("tree")->DeleteDeep(false, true), -8081);
  {
    const std::ifstream open(Path("tree/a"));
    // The locks may be cleared here, but the open file keeps the tree from going. Both locks must
    // therefore be on again afterwards.
    EXPECT_EQ(Item("tree")->DeleteDeep(true, false), -8081);
    EXPECT_TRUE(IsLocked("tree") && IsLocked("tree/a"));
  }
  EXPECT_EQ(Item("tree")->DeleteDeep(true, false), 0);
}

TEST_F(URLInfoDeleteTest, ALockThatTheDiskFailsToReadStillHolds) {
  File("folder/file");
  Lock("folder/file");
  const Ptr folder = Item("folder");
  // With all three calls failing, it makes no difference whether the lock is read by path or by
  // descriptor. An unreadable lock has to count as set, or the file would be deleted.
  if (!InterceptCalls(
          {SYS_getxattr, SYS_lgetxattr, SYS_fgetxattr}, [] { return EIO; },
          [&] {
            EXPECT_NE(folder->DeleteDeep(/*clearLocks=*/false, /*forceUnlink=*/true), kStatusOK);
          }))
    GTEST_SKIP() << "no calls can be intercepted";
  EXPECT_TRUE(IsLocked("folder/file"));
}

TEST_F(URLInfoDeleteTest, AnotherHardLinkKeepsItsLock) {
  // Both names belong to one inode, so locking "kept" locks "deleted" too. The lock that is
  // cleared for the deletion must return for the name that remains.
  std::filesystem::create_hard_link(Write("kept"), Path("deleted"));
  Lock("kept");
  EXPECT_EQ(Item("deleted")->Delete(true, false), 0);
  EXPECT_TRUE(IsLocked("kept"));
}

TEST_F(URLInfoDeleteTest, NothingInAPackageResists) {
  File("tree/a.app/locked");
  Lock("tree/a.app/locked");
  // Inside a package neither the lock nor the open file holds the deletion up, although both flags
  // are false.
  const std::ifstream open(Write("tree/a.app/open"));
  EXPECT_EQ(Item("tree")->DeleteDeep(false, false), 0);
}

TEST_F(URLInfoDeleteTest, ATreeGoesWithEveryKindOfItemAndNothingOutsideIt) {
  File("outside/file", "stays");
  // The byte FF never occurs in valid UTF-8, so this name cannot pass through a text conversion
  // unharmed.
  File("tree/not \xFF UTF-8/file");
  File(FolderOfLength(1100) + "/deep");
  // Moving the topmost folder brings the whole deep chain into the tree, with paths longer than a
  // record may have.
  std::filesystem::rename(Path(std::string(200, 'd')), Path("tree/long"));
  MakeLink("tree/link", Path("outside"));
  std::filesystem::create_hard_link(Path("outside/file"), Path("tree/hard"));
  ASSERT_EQ(Files::MakePipe(Path("tree/pipe"), 0600), kNoError);
  ASSERT_EQ(Files::MakeSocket(Path("tree/socket"), 0600), kNoError);
  // The trailing dot would lead through the link into the folder outside, so the path is refused.
  EXPECT_EQ(Item("tree/link/.")->DeleteDeep(true, true), -50);
  EXPECT_EQ(Item("tree")->DeleteDeep(false, false), 0);
  EXPECT_FALSE(Has("tree"));
  EXPECT_EQ(Read("outside/file"), "stays");
}

TEST_F(URLInfoDeleteTest, GoesOnAfterAFailureAndReportsIt) {
  for (const char* name : {"tree/a", "tree/closed/b", "tree/z"}) File(name);
  // Write and search without read: the folder's contents cannot be listed, so "b" stays.
  SetMode("tree/closed", 0300);
  EXPECT_EQ(Item("tree/closed")->DeleteDeep(true, true), kStatusAccessDenied);
  // The same failure has another status when it happens inside a tree, and the siblings are
  // deleted regardless.
  EXPECT_EQ(Item("tree")->DeleteDeep(true, true), -8081);
  EXPECT_TRUE(Has("tree/closed/b"));
  EXPECT_FALSE(Has("tree/a") || Has("tree/z"));
  SetMode("tree/closed", 0700);
}

TEST_F(URLInfoDeleteTest, AFolderThatHasBecomeALinkIsALink) {
  File("outside/file", "stays");
  const Ptr folder = Folder("folder");
  // The record was made for a folder, but a link now has its name. Only the link may go.
  std::filesystem::remove(Path("folder"));
  MakeLink("folder", "outside");
  EXPECT_EQ(folder->DeleteDeep(true, true), 0);
  EXPECT_EQ(Read("outside/file"), "stays");
}

TEST_F(URLInfoDeleteTest, AFolderThatIsSwappedForALinkMeanwhileLeadsNowhere) {
  File("outside/file", "stays");
  const std::string folder = Path("tree/folder"), link = Path("link");
  for (int round = 0; round < 200; ++round) {
    File("tree/folder/file");
    MakeLink("link", Path("outside"));
    std::atomic<bool> hasBegun = false, isDone = false;
    std::thread other([&] {
      // Each exchange swaps folder and link in one step, so both names exist throughout and the
      // deletion can meet either of them at any moment.
      for (hasBegun = true; !isDone;)
        renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
    });
    while (!hasBegun) std::this_thread::yield();
    // The status depends on timing and is not checked; only the file outside matters.
    Item("tree")->DeleteDeep(true, true);
    isDone = true;
    other.join();
    ASSERT_EQ(Read("outside/file"), "stays");
    // Either name may have ended up as the folder or the link, so both are cleared for the next
    // round.
    std::filesystem::remove_all(Path("tree"));
    std::filesystem::remove_all(link);
  }
}

TEST_F(URLInfoDeleteTest, ARunningApplicationStays) {
  File("tree/other");
  std::optional<RunningProgram> program(MakeFolder("tree/a.app"));
  if (!program->IsRunning()) GTEST_SKIP() << "no program may run from " << Path();
  EXPECT_TRUE(Item("tree/a.app")->IsBusyApplication());
  EXPECT_EQ(Item("tree")->DeleteDeep(true, true), -8081);
  EXPECT_TRUE(Has("tree/a.app/sleep") && !Has("tree/other"));
  // Ends the program, so that the same deletion now succeeds.
  program.reset();
  EXPECT_EQ(Item("tree")->DeleteDeep(true, true), 0);
}

TEST_F(URLInfoDeleteTest, AMoveRemovesOnlyWhatItHasCopied) {
  CopiedItems copied;
  File("tree/same");
  File("tree/changed");
  ASSERT_EQ(Files::CopyTree(Path("tree"), Path("copy"), &copied), kNoError);
  // Written after the copy was recorded, so the copy lacks this content and removing the original
  // would lose it.
  File("tree/changed", "saved meanwhile");
  ItemRemover remover(&copied);
  EXPECT_EQ(remover.RemoveTree(Path("tree"), {}), -8081);
  EXPECT_EQ(remover.FirstError(), kEBUSY);
  // The path starts at the root of the removed tree, not at the root of the disk.
  EXPECT_EQ(remover.FirstItem(), "/changed");
  EXPECT_TRUE(Has("tree/changed") && !Has("tree/same"));
}

TEST_F(URLInfoDeleteTest, ATreeThatIsTooDeepIsNeitherMovedNorDeleted) {
  rlimit files;
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = 2 * TreePath::kDeepestLevel + 100;  // a copy has two folders open on each level
  if (setrlimit(RLIMIT_NOFILE, &files) != 0) GTEST_SKIP() << "too few descriptors";
  // Puts the tree into a new folder that then takes over its name. The paths used here stay short
  // however deep the tree gets.
  const auto addLevel = [&] {
    std::filesystem::rename(Path("tree"), MakeFolder("top") + "/d");
    std::filesystem::rename(Path("top"), Path("tree"));
  };
  Folder("tree");
  // Runs kDeepestLevel + 1 times, which makes the tree one level too deep. Starting from "tree/d"
  // there is one level less, so that deletion succeeds.
  for (size_t level = 0; level <= TreePath::kDeepestLevel; ++level) addLevel();

  EXPECT_EQ(Files::CopyTree(Path("tree"), Path("copy")), kENAMETOOLONG);
  EXPECT_FALSE(Has("copy"));
  EXPECT_EQ(Item("tree")->DeleteDeep(true, true), kStatusNotDeleted);
  EXPECT_EQ(Item("tree/d")->DeleteDeep(true, true), 0);
}

using URLInfoDeleteAsRoot = ItemTest;

TEST_F(URLInfoDeleteAsRoot, WhatIsMountedInsideIsNeverEntered) {
  // A bind mount within one file system shows the same device number as its surroundings, so
  // comparing device numbers would reveal only the tmpfs.
  const std::string volume = MakeFolder("tree/volume"), bound = MakeFolder("tree/bound");
  File("outside/file");
  if (mount("memory", volume.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "may not mount";
  ASSERT_EQ(mount(Path("outside").c_str(), bound.c_str(), nullptr, MS_BIND, nullptr), 0);
  // Made after mounting, so the file lies on the mounted volume and not in the folder beneath it.
  File("tree/volume/file");
  File("tree/other");
  EXPECT_EQ(Item("tree")->DeleteDeep(true, true), -8081);
  EXPECT_EQ(Item("tree/volume")->DeleteDeep(true, true), -8081);
  EXPECT_TRUE(Has("tree/volume/file") && Has("outside/file") && !Has("tree/other"));
  umount2(volume.c_str(), MNT_DETACH);
  umount2(bound.c_str(), MNT_DETACH);
}

}  // namespace
