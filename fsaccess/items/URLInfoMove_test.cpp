/*
 * Moves items within a volume and across volumes, and checks that no taken name is replaced and
 * that the source outlives a failed copy. Within a volume a move is a rename; across volumes it
 * copies, syncs and only then removes the source. Most failures are provoked between those steps,
 * by intercepted sync calls, permissions, or mounted volumes that are too small or behave
 * differently. Tests that need a second volume, a mount or call interception skip themselves where
 * these are not to be had.
 */
#include <sys/mount.h>
#include <unistd.h>

#include <thread>
#include <utility>

#include "fsaccess/items/ItemTest.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

class URLInfoMoveTest : public ItemTest {
 protected:
  // `from` and `folder` may be names in the test's folder or full paths. An empty `folder` is the
  // test's folder itself.
  int32_t Rename(const std::string& from, const TString& to, const std::string& folder = "") {
    return Item(from)->MoveAndRenameTo(Item(folder), &to, fOut);
  }
  // Moves to another volume. `sync` runs whenever the copy is to be written to the disk.
  ErrorNumber MoveAround(const std::string& from, const std::string& to,
                         const std::function<int()>& sync) {
    ErrorNumber error = kNoError;
    // A copied file is flushed with fsync, a copied tree with syncfs, and the folder around either
    // with fsync, so both calls have to be caught.
    InterceptCalls({SYS_syncfs, SYS_fsync}, sync, [&] {
      error = TQkURLInfo::RenameWithoutReplacing(Text(At(from)), Text(At(to)));
    });
    return error;
  }

  // MoveAndRenameTo makes a new object only if this is null. Otherwise it binds the object that is
  // already here to the new path.
  Ptr fOut = Unbound();
};

TEST_F(URLInfoMoveTest, MovesUnderItsOwnNameOrANewOne) {
  // The byte FF occurs in no valid UTF-8, so the name survives only if its bytes are passed on
  // unchanged.
  const std::string name = "not \xFF UTF-8";
  ASSERT_EQ(File(name, "text")->MoveAndRenameTo(Folder("folder"), nullptr, fOut), 0);
  EXPECT_EQ(Read("folder/" + name), "text");
  ASSERT_EQ(Rename(fOut->Path().Str(), "b"), 0);
  EXPECT_EQ(fOut->Path(), Text(Path("b")));
  for (const TString& none : NamesThatAreNone()) EXPECT_EQ(Rename("b", none, "folder"), -8069);
  // A folder path of 1020 bytes, a slash and three bytes of name make 1024, which is too long.
  EXPECT_EQ(Rename("b", "abc", FolderOfLength(1020)), -1410);
  EXPECT_EQ(Read("b"), "text");
}

TEST_F(URLInfoMoveTest, ReplacesNothing) {
  File("a", "a");
  File("file", "file");
  Folder("folder");
  // A check that follows links would find nothing behind this one and take the name for free.
  MakeLink("broken", "nowhere");
  // A plain POSIX rename between two links to one file does nothing and reports success, which
  // would look like a finished move.
  std::filesystem::create_hard_link(Path("a"), Path("same"));
  for (const char* taken : {"file", "folder", "broken", "same"})
    EXPECT_EQ(Rename("a", taken), -48) << taken;
  EXPECT_EQ(Read("a") + Read("file"), "afile");
}

TEST_F(URLInfoMoveTest, ANameThatAppearsMeanwhileIsNotReplaced) {
  for (int round = 0; round < 200; ++round) {
    const TString from = File("a", "moved")->Path();
    const std::string to = Path("b");
    bool isMade = false;
    // symlink fails on a taken name too, so exactly one side can win each round. If both
    // succeeded, the move would have replaced the link.
    std::thread other([&] { isMade = symlink("other", to.c_str()) == 0; });
    const bool isMoved = TQkURLInfo::RenameWithoutReplacing(from, Text(to)) == kNoError;
    other.join();
    ASSERT_NE(isMade, isMoved);
    std::filesystem::remove(to);
  }
}

// -- To another volume

class URLInfoMoveAcrossTest : public URLInfoMoveTest {
 protected:
  void SetUp() override {
    // On a single volume a rename would do, and the copying that these tests are about would not
    // run.
    if (StatusOf(fOther.Path()).mount == StatusOf("").mount) GTEST_SKIP() << "one volume only";
  }
  TemporaryFolder fOther{"/dev/shm"};
};

TEST_F(URLInfoMoveAcrossTest, TheWholeTreeArrivesAndTheSourceGoes) {
  File("tree/folder/\xFE", "text");
  File("tree/locked");
  // The removal of the source is asked to clear locks, so a locked file inside the tree does not
  // hold it up.
  Lock("tree/locked");
  // The link leads out of the tree. It has to be removed as a link, without touching what it
  // points to.
  MakeLink("tree/link", File("outside", "stays")->Path().Str());
  // Opening a pipe for reading waits for a writer, so it has to be made anew at the destination
  // instead of being read.
  ASSERT_EQ(Files::MakePipe(Path("tree/pipe"), 0600), kNoError);
  ASSERT_EQ(Rename("tree", "moved", fOther.Path()), 0);
  EXPECT_EQ(fOther.Read("moved/folder/\xFE"), "text");
  EXPECT_EQ(StatusOf(fOther.Path("moved/pipe")).kind, ItemKind::Pipe);
  EXPECT_FALSE(Has("tree"));
  EXPECT_EQ(Read("outside"), "stays");
}

TEST_F(URLInfoMoveAcrossTest, AFileThatMayNotBeReadKeepsTheSourceWhole) {
  File("tree/a", "a");
  File("tree/locked");
  Lock("tree/locked");
  File("tree/secret");
  // The copy fails here, before any removal has begun, and the part already copied is taken away
  // again.
  SetMode("tree/secret", 0);
  EXPECT_EQ(Rename("tree", "moved", fOther.Path()), -5000);
  EXPECT_TRUE(Has("tree/a") && Has("tree/secret"));
  EXPECT_FALSE(fOther.Has("moved"));
}

TEST_F(URLInfoMoveAcrossTest, ASourceThatStaysIsAFailure) {
  File("closed/a", "text");
  // The folder can be read but not changed: the copy succeeds, then the removal fails. Both files
  // stay, so a failed move can leave a complete copy behind.
  SetMode("closed", 0500);
  EXPECT_EQ(Rename("closed/a", "moved", fOther.Path()), -5000);
  EXPECT_EQ(Read("closed/a") + fOther.Read("moved"), "texttext");
  // Without write permission the folder could not be emptied afterwards.
  SetMode("closed", 0700);
}

TEST_F(URLInfoMoveAcrossTest, TheSourceStaysUntilTheCopyIsOnTheDisk) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  const struct {
    const char* name;
    // Counts from 1. The first sync writes the copy itself and the second writes the folder that
    // holds its name, so "entry" fails when the file is already on the disk.
    int failingSync;
  } kCases[] = {{"tree", 1}, {"file", 1}, {"entry", 2}};
  Folder("tree");
  File("file");
  File("entry");
  for (const auto& step : kCases) {
    int count = 0;
    // EIO is not one of the errors for which SyncCopy falls back to syncfs, so it ends the move.
    const auto sync = [&] { return ++count == step.failingSync ? EIO : kLetCallPass; };
    EXPECT_EQ(MoveAround(step.name, fOther.Path(step.name), sync), kEIO) << step.name;
    EXPECT_TRUE(Has(step.name));
  }
}

TEST_F(URLInfoMoveAcrossTest, WhatTheMoveItselfChangesDoesNotStopIt) {
  File("tree/locked/a", "text");
  // Removing one name of a file changes the status time of its other names, and clearing a lock
  // changes it too. The remover must not mistake this for somebody else's change. One name stays
  // outside the tree, so the file itself lives on.
  for (const char* name : {"tree/b", "tree/locked/c", "outside"})
    std::filesystem::create_hard_link(Path("tree/locked/a"), Path(name));
  for (const char* name : {"tree/b", "tree/locked"}) Lock(name);
  ASSERT_EQ(Rename("tree", "moved", fOther.Path()), 0);
  EXPECT_EQ(fOther.Read("moved/b") + fOther.Read("moved/locked/c"), "texttext");
  EXPECT_FALSE(Has("tree"));
}

TEST_F(URLInfoMoveAcrossTest, AnItemThatGetsAnAttributeAfterItWasCopiedStays) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  File("tree/file");
  Folder("tree/folder");
  // Runs at the sync, after the copying and before the removal, so the copy lacks the attribute
  // and removing the source would lose it.
  const auto tag = [&] {
    for (const char* name : {"tree/file", "tree/folder"}) {
      const FileTime before = StatusOf(name).changed;
      // Status times advance in coarse steps, so one write may leave the time as it was. Writing
      // goes on until the change can be seen.
      for (int tick = 0; StatusOf(name).changed == before; ++tick)
        SetAttribute(name, "tag", std::to_string(tick));
    }
    return kLetCallPass;
  };
  EXPECT_EQ(MoveAround("tree", fOther.Path("moved"), tag), kEBUSY);
  EXPECT_TRUE(Has("tree/file") && Has("tree/folder"));
}

using URLInfoMoveAsRoot = URLInfoMoveTest;

TEST_F(URLInfoMoveAsRoot, AFullDiskLosesNothing) {
  const MountedVolume small("size=64k");
  if (!small.IsMounted()) GTEST_SKIP() << "may not mount";
  // At 1 MiB the file is sixteen times as large as the volume, so the copying fails partway and
  // has to clean up after itself.
  File("tree/large", std::string(1 << 20, 'x'));
  EXPECT_EQ(Rename("tree", "moved", small.Path()), -34);
  EXPECT_EQ(StatusOf("tree/large").size, 1u << 20);
  EXPECT_TRUE(std::filesystem::is_empty(small.Path()));
}

TEST_F(URLInfoMoveAsRoot, AnAttributeThatDoesNotFitKeepsTheSource) {
  const MountedVolume memory, disk("mkfs.ext4", "rw", 8'000'000);
  if (!memory.IsMounted() || !disk.IsMounted()) GTEST_SKIP() << "may not mount";
  File(memory.Path("a"));
  // tmpfs can hold 6000 bytes, but ext4 normally has only the inode and one block of at most 4096
  // bytes for a file's attributes. The file itself would fit, so a move that ignored the attribute
  // would lose it.
  if (Files::WriteAttribute(memory.Path("a"), "large", std::vector<uint8_t>(6000)) == kENOTSUP)
    GTEST_SKIP() << "tmpfs has no extended attributes here";
  EXPECT_EQ(Rename(memory.Path("a"), "a", disk.Path()), kStatusDiskFull);
  EXPECT_EQ(Attribute(memory.Path("a"), "large").size(), 6000u);
  EXPECT_FALSE(std::filesystem::exists(disk.Path("a")));
}

TEST_F(URLInfoMoveAsRoot, AVolumeMayNumberItsItemsAnewDuringAMove) {
  const MountedVolume lower, upper;
  if (!lower.IsMounted() || !CanInterceptCalls()) GTEST_SKIP() << "may not mount or intercept";
  File(lower.Path("tree/folder/a"), "text");
  for (const char* name : {"files", "work"}) Folder(upper.Path(name));
  const std::string overlay = MakeFolder("overlay");
  // With its layers on two volumes and xino=off, the overlay has no lasting inode numbers for its
  // folders.
  const std::string layers = "xino=off,lowerdir=" + lower.Path() +
                             ",upperdir=" + upper.Path("files") + ",workdir=" + upper.Path("work");
  if (mount("overlay", overlay.c_str(), "overlay", 0, layers.c_str()) != 0)
    GTEST_SKIP() << "no overlays here";
  // A remount drops the volume's unused inodes.
  const auto forget = [&] {
    // This happens between copying and removal, so the remover may meet the same items under other
    // numbers than the copy recorded.
    EXPECT_EQ(mount(nullptr, overlay.c_str(), nullptr, MS_REMOUNT, nullptr), 0);
    return kLetCallPass;
  };
  EXPECT_EQ(MoveAround("overlay/tree", "moved", forget), kNoError);
  EXPECT_EQ(Read("moved/folder/a"), "text");
  EXPECT_FALSE(Has("overlay/tree"));
  // A lazy unmount succeeds even if something below is still in use.
  umount2(overlay.c_str(), MNT_DETACH);
}

TEST_F(URLInfoMoveAsRoot, TheSourceStaysUntilAFuseServerHasSyncedEveryItem) {
  const std::string served = MakeFolder("served");
  if (!gMountsArePrivate || !CanInterceptCalls() ||
      !MountedVolume::Run("bindfs " + MakeFolder("behind") + " " + served))
    GTEST_SKIP() << "no bindfs here, or may not mount or intercept";
  File("tree/folder/file", "text");
  // The file, its two folders, and the folder that they are moved to.
  for (int failing = 1; failing <= 4; ++failing) {
    int count = 0;
    // Each round moves to a name of its own, because a copy whose last sync failed is left in
    // place and would hold the name.
    InterceptCalls(
        {SYS_fsync}, [&] { return ++count == failing ? EIO : kLetCallPass; },
        [&] { EXPECT_NE(Rename("tree", Text(std::to_string(failing)), "served"), 0); });
    EXPECT_EQ(Read("tree/folder/file"), "text") << failing;
  }
  EXPECT_EQ(Rename("tree", "moved", "served"), 0);
  // Read behind the server's back, which shows that the data has really passed through it.
  EXPECT_EQ(Read("behind/moved/folder/file"), "text");
  umount2(served.c_str(), MNT_DETACH);
}

TEST_F(URLInfoMoveAsRoot, AFolderWithAVolumeInsideStays) {
  const MountedVolume other;
  const std::string inside = MakeFolder("tree/inside");
  if (mount("memory", inside.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "may not mount";
  File("tree/a", "a");
  File("tree/inside/b", "b");
  EXPECT_NE(Rename("tree", "moved", other.Path()), 0);
  // The destination lies inside the source here, so a copy would have to contain itself.
  EXPECT_NE(Rename("tree", "moved", inside), 0);
  // Here the source is itself a mount point, which is refused before anything is copied.
  EXPECT_NE(Rename("tree/inside", "moved", other.Path()), 0);
  EXPECT_EQ(Read("tree/a") + Read("tree/inside/b"), "ab");
  EXPECT_TRUE(std::filesystem::is_empty(other.Path()));
  EXPECT_FALSE(Has("tree/inside/moved"));
  umount2(inside.c_str(), MNT_DETACH);
}

}  // namespace
