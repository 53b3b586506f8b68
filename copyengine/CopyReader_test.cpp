/*
 * Runs whole copies and moves and then compares the names, texts and inodes that are left on the
 * disk. Most tests steer the copy through callbacks of the fixture, such as `cancel`, `answer`,
 * `coordinate` and `resolve`: they are set beforehand and called in the midst of the copy, where
 * they change the sources or give the client's decision. Tests about contents that are elsewhere
 * run inside With, against fakes that bring the contents or fail to. Tests that need another
 * volume or subvolumes mount one, and are skipped where that is impossible.
 */
#include "copyengine/CopyReader.h"

#include <chrono>
#include <thread>

#include "copyengine/CopyTest.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/PlaceholderFile.h"

namespace {

using std::chrono::steady_clock;

class CopyReaderTest : public CopyTest {
 protected:
  // What a merge compares besides the sizes.
  void GiveSameDate(const std::string& from, const std::string& to) const {
    std::filesystem::last_write_time(At(to), std::filesystem::last_write_time(At(from)));
  }
  void MakeOld(const std::string& name) const {
    std::filesystem::last_write_time(At(name), std::filesystem::file_time_type());
  }

  // So that a copy that waits for ever fails, and does not hang the tests.
  void CancelWhenStuck() {
    // The deadline is fixed when this is called, not when a copy starts, so all copies after one
    // call share the five seconds.
    cancel = [this, end = steady_clock::now() + std::chrono::seconds(5)] {
      if (steady_clock::now() > end) isStuck = true;
      return isStuck.load();
    };
  }
  std::atomic<bool> isStuck = false;

  // Like WithSources. The new process does not destroy the fixture.
  void With(SourceMode mode, const std::function<void(FakeSources&)>& steps) const {
    // A failed ASSERT in the steps returns only from the steps, so the folder is removed even
    // then.
    WithSources(mode, [&](FakeSources& sources) {
      steps(sources);
      std::filesystem::remove_all(Path());
    });
  }
  // Brings the contents by putting this file or folder there.
  static void Bring(FakeSources& sources, const std::string& item) {
    // The old item steps aside first, since a rename cannot put a folder over a file. For from/b,
    // that goes to new.old and then new becomes from/b. This uses up `item`, so it works for one
    // request only.
    sources.providers->materializer.Set([=](const tamsket::Path& path, bool, const auto& reply) {
      std::filesystem::rename(path, item + ".old");
      std::filesystem::rename(item, path);
      reply(tamsket::Done());
      return nullptr;
    });
  }
};

// -- Merging

TEST_F(CopyReaderTest, AChangedPackageIsMergedWithAllThatIsInIt) {
  // `same` is equal on both sides and only the package's own date differs. A merge that judged the
  // package by what it already holds there would miss `other`.
  for (const char* const name : {"from/a.app/same", "to/from/a.app/same"}) File(name, "same");
  GiveSameDate("from/a.app/same", "to/from/a.app/same");
  File("from/a.app/other", "new");
  MakeOld("to/from/a.app");
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_EQ(Names("to/from"), "a.app a.app/other a.app/same");
}

TEST_F(CopyReaderTest, AMergeDoesNotLookBehindALink) {
  // The file behind the link equals the source. A merge that followed the link would take the file
  // for one that is there already, and leave it out.
  for (const char* const name : {"from/folder/file", "elsewhere/file"}) File(name, "same");
  GiveSameDate("from/folder/file", "elsewhere/file");
  Folder("to/from");
  std::filesystem::create_symlink(At("elsewhere"), At("to/from/folder"));
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_EQ(Names("to/from"), "folder folder/file");
}

// -- Early ends

TEST_F(CopyReaderTest, AFolderThatVanishesReplacesNothing) {
  // The reader runs on this thread and the writer on another, and both may ask `cancel`. The id is
  // compared first, so the writer's calls do not count and `step` means the same moment of the
  // reader in each run.
  const auto reader = std::this_thread::get_id();
  for (const int step : {0, 1, 2}) {
    File("from/file", "new");
    std::filesystem::remove_all(At("to"));
    File("to/from/old");
    int steps = 0;
    cancel = [&] {
      if (std::this_thread::get_id() == reader && steps++ == step)
        std::filesystem::rename(At("from"), At("away"));
      return false;
    };
    const int32_t status = Copy("from", "to", kFSReplace);
    // Either outcome is right, depending on how far the reader was. What must not happen is that
    // the old folder is gone and the new one is incomplete.
    EXPECT_EQ(Names("to"), status == kStatusOK ? "from from/file" : "from from/old") << step;
    std::filesystem::remove_all(At("away"));
  }
}

TEST_F(CopyReaderTest, AVolumeThatCancelsACallEndsTheCopy) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters";
  File("from/file", "text");
  Folder("to");
  answer = [](const std::string&, VKStatus) { return kStatusOK; };
  bool isReached = true;
  // Run n lets n calls pass and cancels the next. With three calls in a whole copy, runs 0 to 2
  // each fail one; run 3 counts calls = 3, which is not above failing = 3, so everything has been
  // tried and the loop ends.
  for (int failing = 0; isReached && !isStuck; ++failing) {
    int calls = 0;
    const auto fail = [&] { return calls++ == failing ? ECANCELED : kLetCallPass; };
    InterceptCalls({SYS_openat}, fail, [&] {
      CancelWhenStuck();
      Copy("from", "to", kFSReplace);
    });
    EXPECT_FALSE(isStuck) << failing;
    isReached = calls > failing;
  }
}

// -- Contents that are elsewhere

TEST_F(CopyReaderTest, WhatBringsTheContentsMayReplaceTheItem) {
  // `shell` is the item before its contents come, a folder if it ends with a slash. In the second
  // case a file turns into a folder, so what the walk knew of the item no longer holds. The
  // neighbours a and c show that the walk finds its way on.
  struct Case {
    const char *shell, *brought, *copied;
  };
  constexpr Case kCases[] = {
      {"from/b.app/", "new/file", "a b.app b.app/file c c/file"},
      {"from/b", "new/file", "a b b/file c c/file"},
  };
  for (const auto& [shell, brought, copied] : kCases) {
    With(SourceMode::Providers, [&](FakeSources& sources) {
      File("from/a");
      File("from/c/file");
      const std::string path = shell;
      path.ends_with('/') ? Folder(path) : File(path);
      // The search starts behind "from/". In "from/b.app/" it finds the slash at 10 and cuts it
      // off; "from/b" has none, so the whole path stays.
      MakeDataless(At(path.substr(0, path.find('/', 5))));
      File(brought);
      Bring(sources, At("new"));
      Folder("to");
      EXPECT_EQ(Copy("from", "to"), kStatusOK);
      EXPECT_EQ(Names("to/from"), copied);
    });
  }
}

TEST_F(CopyReaderTest, ThePlaceholderOfAFileBecomesTheFile) {
  With(SourceMode::Legacy, [&](FakeSources& sources) {
    Folder("from");
    Folder("to");
    const std::string placeholder = WritePlaceholder(At("from"), "file");
    // The file is in place before the reply, since the copy may look for it as soon as it hears
    // that the request is done.
    sources.cloudDrive->materializer.Set([&](const auto&, bool, const auto& reply) {
      std::filesystem::remove(placeholder);
      File("from/file", "text");
      reply(tamsket::Done());
      return nullptr;
    });
    EXPECT_EQ(Copy("from", "to"), kStatusOK);
    EXPECT_EQ(Names("to/from"), "file");
  });
}

TEST_F(CopyReaderTest, TheClientDecidesAboutContentsThatDoNotArrive) {
  With(SourceMode::Providers, [&](FakeSources& sources) {
    sources.providers->materializer.Set([](const auto&, bool, const auto& reply) {
      reply(tamsket::Failure{.code = EIO});
      return nullptr;
    });
    File("from/a");
    File("from/b");
    File("from/c");
    MakeDataless(At("from/b"));
    File("given", "given");
    Folder("to");
    CancelWhenStuck();
    // The client's status ends the copy and comes back unchanged. Nothing of the copy stays
    // behind, although a and c could be read.
    for (const VKStatus status : {kStatusCancelled, kStatusNotFound, kStatusIOError}) {
      coordinate = [&](QkURLRef*) { return status; };
      EXPECT_EQ(Copy("from", "to"), status);
      EXPECT_EQ(Names("to"), "");
    }
    // Taken for the end of the walk, this status would make an incomplete copy look like a
    // success.
    coordinate = [](QkURLRef*) { return kStatusEndOfWalk; };  // means nothing here
    EXPECT_EQ(Copy("from", "to"), kStatusNotClaimed);
    EXPECT_FALSE(isStuck);

    // Success without a URL leaves the item out, and the copy goes on. With a URL, as below, the
    // item there is copied in its place but keeps the name b.
    coordinate = [](QkURLRef*) { return kStatusOK; };
    EXPECT_EQ(Copy("from", "to"), kStatusOK);
    EXPECT_EQ(Names("to/from"), "a c");
    coordinate = [&](QkURLRef* url) {
      *url = Item("given")->CreateQkURLRef().detach();
      return kStatusOK;
    };
    // The copy before this one has left to/from, so this one must replace it.
    EXPECT_EQ(Copy("from", "to", kFSReplace), kStatusOK);
    EXPECT_EQ(TextOf("to/from/b"), "given");
  });
}

// -- Between volumes

class CopyReaderTestAsRoot : public CopyReaderTest {
 protected:
  void SetUp() override {
    if (!volume.IsMounted()) GTEST_SKIP() << "no volume can be mounted";
  }
  const MountedVolume volume{"size=16m"};
};

TEST_F(CopyReaderTestAsRoot, AMoveNeverDeletesWhatStandsForContentsElsewhere) {
  for (const auto options : {kFSNoOptions, kFSCopyDataless, kFSAskAboutDataless}) {
    Folder("from/folder");
    File("from/file");
    MakeDataless(At("from/folder"));
    MakeDataless(At("from/file"));
    // The client goes on after errors, so the move gets to its end, where sources are deleted.
    answer = [](const std::string&, VKStatus) { return kStatusOK; };
    EXPECT_EQ(Move("from", volume.Path(), options), kStatusOK);
    EXPECT_EQ(Names("from"), "file folder");
    std::filesystem::remove_all(volume.Path("from"));
  }
  // Nor for a copy that is just as empty.
  ASSERT_EQ(Copy("from", volume.Path(), kFSCopyDataless), kStatusOK);
  // The status does not matter here. The merge meets counterparts on the volume that have no
  // contents either, and the sources must outlast it.
  Move("from", volume.Path(), kFSMerge | kFSCopyDataless);
  EXPECT_EQ(Names("from"), "file folder");
}

TEST_F(CopyReaderTestAsRoot, AMoveDeletesNothingThatItsMergeReplaces) {
  // `same` is on both sides, so a merge may count it as there and a move may delete its source.
  // But the target's a.app is out of date and its folder becomes a link, so both may be replaced,
  // and `same` would be lost with them.
  for (const std::string& root : {At("from"), volume.Path("from")}) {
    File(root + "/a.app/same", "same");
    File(root + "/folder/same", "same");
  }
  for (const char* const name : {"/a.app/same", "/folder/same"})
    GiveSameDate(std::string("from") + name, volume.Path("from") + name);
  File("from/a.app/other", "new");
  MakeOld(volume.Path("from/a.app"));
  std::filesystem::rename(volume.Path("from/folder"), volume.Path("elsewhere"));
  // The link's target counts from the folder that holds it, so it leads from `from` to `elsewhere`
  // on the same volume.
  std::filesystem::create_symlink("../elsewhere", volume.Path("from/folder"));
  ASSERT_EQ(Move("from", volume.Path(), kFSMerge), kStatusOK);
  EXPECT_EQ(Names(volume.Path("from")), "a.app a.app/other a.app/same folder folder/same");
}

class SubvolumesTestAsRoot : public CopyReaderTest {
 protected:
  void SetUp() override {
    if (!volume.IsMounted()) GTEST_SKIP() << "no btrfs";
  }
  // 256 << 20 bytes are 256 MiB; btrfs cannot be made on a volume as small as the 16 MiB above.
  const MountedVolume volume{"mkfs.btrfs", "noatime", 256 << 20};
};

// Each counts its inodes from the same number.
TEST_F(SubvolumesTestAsRoot, HardLinksOfTwoSubvolumesStayApart) {
  Folder(volume.Path("from"));
  Folder("to");
  for (const std::string name : {"1", "2"}) {
    const std::string path = volume.Path("from/" + name);
    ASSERT_TRUE(MountedVolume::Run("btrfs subvolume create " + path));
    File(path + "/a", name);
    std::filesystem::create_hard_link(path + "/a", path + "/b");
  }
  // Without equal numbers the test would prove nothing. A reader that knew hard links by inode
  // alone would make 2/a a link to the copy of 1/a, with the text "1".
  ASSERT_EQ(StatusOf(volume.Path("from/1/a")).inode, StatusOf(volume.Path("from/2/a")).inode);
  ASSERT_EQ(Copy(volume.Path("from"), "to"), kStatusOK);
  EXPECT_EQ(TextOf("to/from/1/b"), "1");
  EXPECT_EQ(TextOf("to/from/2/b"), "2");
  EXPECT_EQ(StatusOf("to/from/2/a").inode, StatusOf("to/from/2/b").inode);
}

TEST_F(SubvolumesTestAsRoot, AFolderThatTheClientWantsClonedIsCopied) {
  File(volume.Path("from/folder/file"));
  Folder(volume.Path("earlier"));
  Folder(volume.Path("to"));
  // `earlier` is empty, so the file in the result can only come from walking the source folder,
  // not from the folder that the client offers.
  resolve = [&](const std::string& path, QkURLRef* url, QkURLRef*) {
    if (!path.ends_with("/folder")) return kPreProcCopy;
    *url = Item(volume.Path("earlier"))->CreateQkURLRef().detach();
    return kPreProcClone;
  };
  ASSERT_EQ(Copy(volume.Path("from"), volume.Path("to")), kStatusOK);
  EXPECT_EQ(Names(volume.Path("to/from")), "folder folder/file");
}

}  // namespace
