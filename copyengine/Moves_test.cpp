// Moves, and items that are in their own way by another path.
#include <sys/mount.h>
#include <unistd.h>

#include "copyengine/CopyTest.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/RunningProgram.h"

namespace {

class MoveTest : public CopyTest {};

TEST_F(MoveTest, ANameThatIsNoneLeadsNowhere) {
  File("from/file", "text");
  Folder("to/folder");
  // This lists the whole test folder, so an item that lands outside "to" shows up as well.
  const std::string before = Names("");
  for (const char* const name : {".", "..", "a/b", "../out", "folder/out", "../from/file"}) {
    for (const auto run : {kFSCopy, kFSMove}) {
      for (const FileOperationMask options : {kFSNoOptions, kFSReplace, kFSMerge}) {
        for (const char* const source : {"from", "from/file"}) {
          EXPECT_NE(Run(run, source, "to", options, name), kStatusOK) << name << run << source;
          // A changed tree would spoil every later round, so the test stops here.
          ASSERT_EQ(Names(""), before) << name << run << source;
        }
      }
    }
  }
}

TEST_F(MoveTest, AFolderThatMayNotBeReadIsReplacedAndStaysUnderAnotherName) {
  // Permission bits do not hold root back, so mode 0 would have no effect.
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  for (const auto run : {kFSCopy, kFSMove}) {
    File("from/new");
    File("to/from/old");
    // Without read permission the old folder cannot be listed, so its contents cannot be deleted.
    // It can still be renamed to make way.
    SetMode("to/from", 0);
    EXPECT_EQ(Run(run, "from", "to", kFSReplace), kStatusNotDeleted);
    // The new item has arrived in spite of the status, which speaks only of the old one.
    EXPECT_TRUE(target);
    EXPECT_EQ(Names("to/from"), "new");
    EXPECT_EQ(Has("from"), run == kFSCopy);
    // The old folder is here under another name. It needs its permissions back before remove_all
    // can empty it.
    for (const auto& entry : std::filesystem::directory_iterator(At("to")))
      std::filesystem::permissions(entry.path(), std::filesystem::perms::owner_all);
    std::filesystem::remove_all(At("to"));
  }
}

TEST_F(MoveTest, ARunningApplicationIsReplacedAndStaysWhole) {
  for (const auto run : {kFSCopy, kFSMove}) {
    File("from/Some.app/new");
    Folder("to/Some.app");
    const RunningProgram program(At("to/Some.app"));
    ASSERT_TRUE(program.IsRunning());
    EXPECT_EQ(Run(run, "from/Some.app", "to", kFSReplace), kStatusNotDeleted);
    EXPECT_EQ(Names("to/Some.app"), "new");
    // The program of the old application must still be there, in a folder with another name.
    EXPECT_THAT(Names("to"), testing::HasSubstr("/sleep"));
    std::filesystem::remove_all(At("to"));
  }
}

TEST_F(MoveTest, ReplacesAFolderWithAnyName) {
  // Linux file systems commonly allow 255 bytes for a name. Four of these are that long, such as 2
  // + 253 bytes, so nothing can be appended to them for a temporary name. One is not valid UTF-8.
  const std::string kNames[] = {std::string(255, 'n'),
                                "x." + std::string(253, 'y'),
                                "." + std::string(254, 'z'),
                                "a.b.c",
                                ".app",
                                "\xff\xfe.txt",
                                "\xc3\xa4" + std::string(253, 'n')};
  for (const std::string& name : kNames) {
    File("from/" + name + "/new");
    File("to/" + name + "/old");
    EXPECT_EQ(Move("from/" + name, "to", kFSReplace), kStatusOK) << name;
    // The exact list also shows that neither the old file nor a temporary name is left.
    EXPECT_EQ(Names("to"), name + " " + name + "/new") << name;
    std::filesystem::remove_all(At("to"));
  }
}

class MoveTestAsRoot : public CopyTest {
 protected:
  // A folder that has a second path.
  class SecondPath {
   public:
    SecondPath(const std::string& folder, std::string path) : fPath(std::move(path)) {
      // A bind mount needs a folder to be mounted on.
      std::filesystem::create_directories(fPath);
      fIsMounted = mount(folder.c_str(), fPath.c_str(), nullptr, MS_BIND, nullptr) == 0;
    }
    ~SecondPath() {
      // MNT_DETACH takes the mount out of the tree at once, even if something in it is still open.
      if (fIsMounted) umount2(fPath.c_str(), MNT_DETACH);
    }
    bool IsMounted() const { return fIsMounted; }

   private:
    const std::string fPath;
    bool fIsMounted = false;
  };
};

TEST_F(MoveTestAsRoot, AFolderDoesNotGoIntoItselfByASecondPath) {
  File("a/inner/file", "text");
  const SecondPath path(At("a/inner"), At("second"));
  if (!path.IsMounted()) GTEST_SKIP() << "may not mount";
  int steps = 0;
  // A copy that went round in circles would never end, so it is cancelled after 2000 steps. The
  // count starts anew for each combination.
  cancel = [&] { return ++steps > 2000; };
  for (const auto run : {kFSCopy, kFSMove}) {
    for (const FileOperationMask options : {kFSNoOptions, kFSReplace, kFSMerge}) {
      steps = 0;
      // "second" is "a/inner", but the two paths have nothing in common that would tell.
      EXPECT_EQ(Run(run, "a", "second", options), kStatusInsideItself) << run;
      EXPECT_EQ(Names("a"), "inner inner/file");
    }
  }
}

TEST_F(MoveTestAsRoot, ReplacingAFolderNeverDeletesTheItemByASecondPath) {
  File("to/name/inner/name", "text");
  File("to/name/other", "text");
  const SecondPath path(At("to/name/inner"), At("second"));
  if (!path.IsMounted()) GTEST_SKIP() << "may not mount";
  for (const auto run : {kFSCopy, kFSMove}) {
    // The source is "to/name/inner/name" by its other path, and the item to be replaced is
    // "to/name". Deleting the old folder would delete the source with it.
    EXPECT_EQ(Run(run, "second/name", "to", kFSReplace), kStatusExists);
    EXPECT_EQ(Names("to"), "name name/inner name/inner/name name/other") << run;
  }
}

TEST_F(MoveTestAsRoot, AMergeThatMeetsItsOwnSourceDeletesNothing) {
  const MountedVolume volume("size=16m");
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/inner/file", "text");
  File("from/plain", "text");
  // The destination's "from/inner" is now the source's own folder.
  const SecondPath path(At("from/inner"), volume.Path("from/inner"));
  const int32_t status = Move("from", volume.Path(), kFSMerge);
  EXPECT_EQ(status, kStatusNotDeleted);
  // Both paths lead to one file. It looks as if it were copied already, but removing the source
  // would remove the only one there is.
  EXPECT_EQ(TextOf("from/inner/file") + TextOf(volume.Path("from/inner/file")), "texttext");
}

TEST_F(MoveTestAsRoot, ReplacesBetweenSubvolumes) {
  // Btrfs refuses to rename an item from one subvolume to another, although both are on one
  // volume. A move between them has to copy.
  const MountedVolume volume("mkfs.btrfs", "rw", 256 << 20);
  if (!volume.IsMounted() || !MountedVolume::Run("btrfs subvolume create " + volume.Path("one")) ||
      !MountedVolume::Run("btrfs subvolume create " + volume.Path("two")))
    GTEST_SKIP() << "no btrfs";
  const std::string one = volume.Path("one"), two = volume.Path("two");
  for (const char* const source : {"/file", "/folder"}) {
    for (const char* const old : {"/file", "/folder"}) {
      // Both sources are made again in each round, since a successful move takes one away.
      File(one + "/file", "new");
      File(one + "/folder/inner", "new");
      const std::string name = std::string(source).substr(1);
      // The round before may have left an item of the other kind under this name.
      std::filesystem::remove_all(two + "/" + name);
      if (old == std::string("/file")) File(two + "/" + name, "old");
      if (old == std::string("/folder")) File(two + "/" + name + "/old", "old");
      // Without kFSReplace the move must fail and leave the source for the next call.
      EXPECT_EQ(Move(one + source, two), kStatusExists);
      EXPECT_EQ(Move(one + source, two, kFSReplace), kStatusOK) << source << old;
      EXPECT_FALSE(Has(one + source)) << source << old;
      // The new item has the kind of the source, whichever kind the old one had.
      EXPECT_EQ(StatusOf(two + source).kind == ItemKind::File, source == std::string("/file"));
    }
  }
  // It is one volume for its users.
  File(one + "/stay", "new");
  EXPECT_EQ(Move(one + "/stay", two, kFSStayOnVolume), kStatusOK);
  EXPECT_FALSE(Has(one + "/stay"));
}

TEST_F(MoveTestAsRoot, WhatTheClientLeavesOutStaysBehind) {
  const MountedVolume volume("size=16m");
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/a", "text");
  File("from/folder/b", "text");
  File("from/folder/c", "text");
  File("from/other/d", "text");
  resolve = [](const std::string& path, QkURLRef*, QkURLRef*) {
    return path.ends_with("/b") || path.ends_with("/other") ? kPreProcSkip : kPreProcCopy;
  };
  // What stays was left out at the client's wish, so it does not count as a failure.
  EXPECT_EQ(Move("from", volume.Path()), kStatusOK);
  // "folder" stays because "b" is still in it. "a" and "folder/c" were copied and are gone.
  EXPECT_EQ(Names("from"), "folder folder/b other other/d");
  EXPECT_EQ(Names(volume.Path("from")), "a folder folder/c");
}

TEST_F(MoveTestAsRoot, AMergingMoveTakesWhatIsThereAlready) {
  const MountedVolume volume("mkfs.ext4", "rw", 64 << 20);
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/equal", "text");
  File("from/.hidden", "new");
  File("from/changed", "text");
  ASSERT_EQ(Copy("from", volume.Path()), kStatusOK);
  // The copy above made both sides equal. From here on these two differ, and only "equal" is still
  // the same.
  File("from/changed", "other");
  File("from/.hidden", "new and longer");
  // Hidden files are left alone on both sides, and the client has not asked for that.
  EXPECT_EQ(Move("from", volume.Path(), kFSMerge), kStatusNotDeleted);
  // "equal" is gone too: a source whose copy was there already may be removed like one that has
  // just been copied.
  EXPECT_EQ(Names("from"), ".hidden");
  EXPECT_EQ(TextOf(volume.Path("from/changed")), "other");
  EXPECT_EQ(TextOf(volume.Path("from/equal")), "text");
}

TEST_F(MoveTestAsRoot, AMergingMoveTakesEqualLinksToo) {
  const MountedVolume volume("mkfs.ext4", "rw", 64 << 20);
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/file", "text");
  std::filesystem::create_symlink("file", At("from/link"));
  ASSERT_EQ(Copy("from", volume.Path()), kStatusOK);
  EXPECT_EQ(Move("from", volume.Path(), kFSMerge), kStatusOK);
  // The link needs no new copy, but it must still count as moved, or it would keep the folder
  // here.
  EXPECT_FALSE(Has("from"));
}

TEST_F(MoveTestAsRoot, EveryVolumeThatGotAFileIsOnTheDiskBeforeTheSourcesGo) {
  const MountedVolume volume("size=16m"), inner("size=16m");
  if (!volume.IsMounted() || !CanInterceptCalls()) GTEST_SKIP() << "may not mount";
  File("from/inner/file", "text");
  // The move writes to two volumes: "from/inner" leads to the second one. This is declared after
  // both, so it is unmounted before them.
  const SecondPath path(inner.Path(), volume.Path("from/inner"));
  int syncs = 0;
  int32_t status = 0;
  // The calls are only counted and still take effect.
  const auto count = [&] {
    ++syncs;
    return kLetCallPass;
  };
  InterceptCalls({SYS_syncfs}, count, [&] { status = Move("from", volume.Path(), kFSMerge); });
  EXPECT_EQ(status, kStatusOK);
  EXPECT_EQ(TextOf(inner.Path("file")), "text");
  // One sync is for the destination's volume and one for the volume mounted inside it.
  EXPECT_EQ(syncs, 2);
}

TEST_F(MoveTestAsRoot, AMoveOutOfALockedFolderTellsThatTheSourceStays) {
  const MountedVolume volume("size=16m");
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("locked/file", "text");
  Lock("locked");
  // The copy succeeds, but the locked folder does not let go of its file. The status has to say
  // so, since the file now exists twice.
  EXPECT_EQ(Move("locked/file", volume.Path()), kStatusNotDeleted);
  EXPECT_EQ(TextOf("locked/file") + TextOf(volume.Path("file")), "texttext");
}

TEST_F(MoveTestAsRoot, OptionsOfAMoveToAnotherVolume) {
  const MountedVolume volume("size=16m");
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/a", "text");
  // On a real second volume this option makes the move do nothing, and that counts as success.
  EXPECT_EQ(Move("from", volume.Path(), kFSStayOnVolume), kStatusOK);
  EXPECT_TRUE(Has("from/a") && !Has(volume.Path("from")));
  File(volume.Path("from/a"), "old");
  EXPECT_EQ(Move("from", volume.Path()), kStatusExists);
  // kFSIntoExisting does not permit replacing an existing folder either.
  EXPECT_EQ(Move("from", volume.Path(), kFSIntoExisting), kStatusExists);
  EXPECT_EQ(TextOf(volume.Path("from/a")), "old");
  EXPECT_EQ(Move("from", volume.Path(), kFSReplace), kStatusOK);
  EXPECT_EQ(TextOf(volume.Path("from/a")), "text");
  EXPECT_FALSE(Has("from"));
  // A running application at the destination
  File("Some.app/new");
  Folder(volume.Path("Some.app"));
  const RunningProgram program(volume.Path("Some.app"));
  // The new application is in place, and the status tells that the running one could not be
  // deleted.
  EXPECT_EQ(Move("Some.app", volume.Path(), kFSReplace), kStatusNotDeleted);
  EXPECT_EQ(Names(volume.Path("Some.app")), "new");
}

}  // namespace
