/*
 * Checks the watcher against real folders, with its queue of walks run by hand. A change on the
 * disk becomes a notice, handling it reports events and plans walks, and the walks add watches and
 * report in turn; the fixture repeats this until nothing is left and then compares the whole set
 * of events. Because walks wait for the test, it can place a rename, a mount or a shortage of
 * descriptors at an exact moment.
 */
#include "platform/watching/FolderWatcher.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <fstream>
#include <set>

#include "platform/files/Files.h"
#include "platform/files/MachineText.h"
#include "platform/threads/RunLoop.h"
#include "platform/watching/KernelQueue.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

class FolderWatcherTest : public testing::Test {
 protected:
  FolderWatcherTest() { Begin(1000); }

  // A block still queued would refer to the watcher that is replaced here, so tests that begin
  // again have emptied the queue by then.
  void Begin(size_t budget) {
    fWatcher.emplace(fWalks.get(), budget, [this](const std::vector<FolderEvent>& events) {
      for (const auto& [path, flags] : events) {
        if (!path.starts_with(fFolder.Path() + "/")) continue;
        // `/a/` without flags stays `/a/`; with kFolderTreeIsWatched, 0x100, it becomes `/a/256`.
        // The set hides repetitions.
        fEvents.insert(path.substr(fFolder.Path().size()) + (flags ? std::to_string(flags) : ""));
        // Called for every report, also repeated ones, so it can count walks. The watcher reports
        // without its lock, so the callback may call it.
        if (fOnReport) fOnReport(path.substr(fFolder.Path().size()));
      }
    });
  }

  void Observe(const std::string& name, WatchDepth depth) {
    fWatcher->observe(fFolder.MakeFolder(name), depth);
    // Drops the news of the beginning, such as that the tree is watched. Tests that want it call
    // the watcher themselves.
    Events();
  }
  void Move(const std::string& from, const std::string& to) {
    std::filesystem::rename(fFolder.Path(from), fFolder.Path(to));
  }
  void SetMode(const std::string& name, mode_t mode) {
    ASSERT_EQ(chmod(fFolder.Path(name).c_str(), mode), 0);
  }

  bool HasNotices() const {
    pollfd notices = {fWatcher->descriptor(), POLLIN, 0};
    return poll(&notices, 1, 0) > 0;
  }
  void HandleNotices() {
    while (HasNotices()) fWatcher->handleNotices();
  }

  // Since the last call: paths in the test's folder, with the flags behind them.
  std::set<std::string> Events() {
    // Notices plan walks, and walks set watches that may bring more notices, so both take turns
    // until the queue has nothing due.
    do {
      HandleNotices();
    } while (fWalks->runDue());
    return std::exchange(fEvents, {});
  }
  std::set<std::string> EventsOfWriting(const std::string& name) {
    Events();
    fFolder.Write(name, "text");
    return Events();
  }

  TemporaryFolder fFolder;
  const TRef<RunLoop*> fWalks = RunLoop::make("walks");
  std::optional<FolderWatcher> fWatcher;
  std::set<std::string> fEvents;
  std::function<void(const std::string& path)> fOnReport;  // runs in the middle of a walk
};

TEST_F(FolderWatcherTest, AFolderIsWatchedUntilItsLastObserverStops) {
  fFolder.MakeFolder("a/b");
  Observe("a", WatchDepth::Folder);
  Observe("a", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
  EXPECT_THAT(EventsOfWriting("a/b/file"), IsEmpty());
  // Each depth has its own count. That of the tree is 0, so the two observers of the folder
  // remain.
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Tree);  // was never begun
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), IsEmpty());
  EXPECT_THAT(EventsOfWriting("file"), IsEmpty());
}

TEST_F(FolderWatcherTest, AnIgnoredFileIsNoNewsUntilItGetsAnotherName) {
  fWatcher->ignoreItemsNamed("draft");
  Observe("a", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/draft"), IsEmpty());
  // Gives two notices: the one with the old name is ignored, the one with the new name is news.
  Move("a/draft", "a/final");
  EXPECT_THAT(Events(), ElementsAre("/a/"));
}

TEST_F(FolderWatcherTest, ATreeTakesInNewFoldersButNotWhatLinksLeadTo) {
  fFolder.MakeFolder("a/b/c");
  fFolder.MakeLink("a/link", fFolder.MakeFolder("outside"));
  Observe("a", WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), ElementsAre("/a/b/c/"));
  EXPECT_THAT(EventsOfWriting("outside/file"), IsEmpty());

  // Only `a` has a watch when `new` appears. Its notice plans a walk, which finds `newer` by
  // listing.
  fFolder.MakeFolder("a/new/newer");
  EXPECT_THAT(Events(), ElementsAre("/a/", "/a/new/", "/a/new/newer/"));
  EXPECT_THAT(EventsOfWriting("a/new/newer/file"), ElementsAre("/a/new/newer/"));
}

TEST_F(FolderWatcherTest, AFolderThatChangesBeforeTheWalkGetsThereIsReported) {
  fFolder.MakeFolder("a/b");
  fWatcher->observe(fFolder.Path("a"), WatchDepth::Tree);
  // `b` has no watch yet, so no notice tells of this. The walk reports it because the folder's
  // date is not earlier than the start of observing. `a` may be reported too, if it was made in
  // the same tick of the clock.
  fFolder.Write("a/b/file");
  EXPECT_THAT(Events(),
              IsSupersetOf({std::string("/a/b/"), "/a/" + std::to_string(kFolderTreeIsWatched)}));
}

TEST_F(FolderWatcherTest, FoldersOfATreeAreReportedWhereTheyAreNow) {
  fFolder.MakeFolder("a/b/c");
  Observe("a", WatchDepth::Tree);
  // A kernel watch stays with the folder, not the path, so the old ones must go or they would
  // report `/a/b/c/`.
  Move("a/b", "a/d");
  EXPECT_THAT(EventsOfWriting("a/d/c/file"), ElementsAre("/a/d/c/"));
  Move("a/d", "outside");
  EXPECT_THAT(EventsOfWriting("outside/c/file"), IsEmpty());
}

TEST_F(FolderWatcherTest, TheEndOfATreeLeavesTheFoldersInItThatOthersObserve) {
  fFolder.MakeFolder("a/b/c");
  Observe("a", WatchDepth::Tree);
  Observe("a/b", WatchDepth::Folder);
  // `a` keeps a watch as the way to `a/b`, and only `c` is wanted by nobody.
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/b/file"), ElementsAre("/a/b/"));
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), IsEmpty());
}

TEST_F(FolderWatcherTest, AFolderThatTakesThePlaceOfAnObservedOneIsWatched) {
  Observe("a/b/c", WatchDepth::Folder);
  // The notice comes from the parent, which is watched as part of the way. The observed path is
  // reported though nothing stands there now.
  Move("a", "old");
  EXPECT_THAT(Events(), ElementsAre("/a/b/c/"));
  EXPECT_THAT(EventsOfWriting("old/b/c/file"), IsEmpty());
  fFolder.MakeFolder("a/b/c");
  EXPECT_THAT(Events(), Contains("/a/b/c/"));
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), ElementsAre("/a/b/c/"));
}

TEST_F(FolderWatcherTest, AFolderIsReportedUnderEachPathThatItIsObservedBy) {
  Observe("a", WatchDepth::Folder);
  fWatcher->observe(fFolder.MakeLink("link", "a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/", "/link/"));
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/link/"));
}

TEST_F(FolderWatcherTest, FoldersOnTheWayAreNotReported) {
  Observe("a/b", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), IsEmpty());
  Observe("a", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));

  // The same folder, on the way to another one.
  fWatcher->observe(fFolder.MakeLink("link", "a") + "/b", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
  // The folder is still on the way through the link, so its watch stays but must stop hearing
  // writes. A planned step does that.
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), IsEmpty());
}

TEST(FolderWatches, WritesAreHeardWhileAnyPathWantsThem) {
  using enum FolderWatches::Writes;
  const TemporaryFolder folder;
  folder.Write("file");
  OpenFile open;
  ASSERT_EQ(Files::OpenFolder(folder.Path(), Files::Links::Follow, open), kNoError);
  FolderWatches watches;
  const auto hearsAfter = [&](const std::string& path, FolderWatches::Writes writes) {
    EXPECT_EQ(watches.add(path, open.descriptor(), writes), kNoError);
    // The file exists already, so this is purely a write. The stream closes at the end of the
    // statement, before the notices are read.
    std::ofstream(folder.Path("file"), std::ios::app) << "more";
    return !watches.read().empty();
  };
  EXPECT_FALSE(hearsAfter("/a/", Ignore));
  EXPECT_TRUE(hearsAfter("/a/", Hear));
  // One folder under two paths: the wish of `/a/` still counts until the next line withdraws it.
  EXPECT_TRUE(hearsAfter("/b/", Ignore));
  EXPECT_FALSE(hearsAfter("/a/", Ignore));
}

TEST_F(FolderWatcherTest, AFolderIsWatchedOnceItsPermissionsAllowIt) {
  if (geteuid() == 0) GTEST_SKIP() << "root may read everything";
  // Mode 0000 keeps the folder from being opened. With 0444 its names can be listed, but nothing
  // below it can be reached.
  for (const auto& [closed, mode] : {std::pair{"tree/a", 0000},
                                     {"tree/a", 0444},
                                     {"way", 0000},
                                     {"way", 0444},
                                     {"way/a/b", 0000}}) {
    SCOPED_TRACE(std::string(closed) + " " + std::to_string(mode));
    Begin(1000);
    const std::string name = closed[0] == 't' ? "tree/a/b" : "way/a/b";
    fFolder.MakeFolder("tree/a/b");
    const std::string observed = fFolder.MakeFolder("way/a/b");
    SetMode(closed, mode);
    fWatcher->observe(observed, WatchDepth::Folder);
    Observe("tree", WatchDepth::Tree);
    SetMode(closed, 0755);
    EXPECT_THAT(Events(), Contains("/" + name + "/"));
    EXPECT_THAT(EventsOfWriting(name + "/file"), ElementsAre("/" + name + "/"));
  }
}

TEST_F(FolderWatcherTest, WhatWasRefusedWhileAWatchedFolderWasClosedIsTriedAgain) {
  if (geteuid() == 0) GTEST_SKIP() << "root may read everything";
  for (const auto& [observed, depth, written] : {std::tuple{"a", WatchDepth::Folder, "/a/"},
                                                 {"a/b", WatchDepth::Folder, "/a/b/"},
                                                 {"a", WatchDepth::Tree, "/a/b/"}}) {
    for (const mode_t mode : {0000, 0444}) {
      SCOPED_TRACE(std::string(observed) + " " + written + " " + std::to_string(mode));
      Begin(1000);
      fFolder.MakeFolder("a/b");
      const std::string file = fFolder.Write(std::string(written + 1) + "file");
      // Gives `a` a watch as part of a way before it is closed. That watch survives, so only the
      // list of refused folders tells what to try again.
      Observe("a/other", WatchDepth::Folder);
      SetMode("a", mode);
      fWatcher->observe(fFolder.Path(observed), depth);
      Events();
      SetMode("a", 0755);
      Events();
      // Appending makes no entry, so a watch that merely serves the way would stay silent.
      std::ofstream(file, std::ios::app) << "more";
      EXPECT_THAT(Events(), ElementsAre(written));
    }
  }
}

TEST_F(FolderWatcherTest, NewAttributesAreNewsForObservedFoldersBelowButCostNoWalk) {
  fFolder.MakeFolder("way/tree/a/deep");
  Observe("way/tree", WatchDepth::Tree);
  SetMode("way", 0750);
  EXPECT_THAT(Events(), ElementsAre("/way/tree/"));
  SetMode("way/tree/a", 0750);
  // `a` reports itself and is reported by its parent. A walk would have added `/way/tree/a/deep/`.
  EXPECT_THAT(Events(), ElementsAre("/way/tree/", "/way/tree/a/"));
}

TEST_F(FolderWatcherTest, AFolderThatIsObservedWithoutAFreeDescriptorMustBeRescanned) {
  Observe("tree", WatchDepth::Tree);
  fFolder.MakeFolder("tree/new");
  const std::string folder = fFolder.MakeFolder("folder");
  // Plans the walk of `tree/new` without running it, so that it meets the limit below.
  HandleNotices();
  rlimit limit;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
  // No new descriptor may be numbered 1 or higher, while open ones go on working. The hard limit
  // stays, so the soft one can be raised again.
  const rlimit none = {1, limit.rlim_max};
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
  fWatcher->observe(folder, WatchDepth::Folder);
  fWalks->runDue();
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &limit), 0);
  EXPECT_THAT(Events(), IsSupersetOf({"/folder/1", "/tree/new/1"}));
}

TEST_F(FolderWatcherTest, ManyRenamesCostOneWalk) {
  fFolder.MakeFolder("way/tree/a/deep");
  Observe("way/tree", WatchDepth::Tree);
  for (const std::string renamed : {"way/tree/a", "way"}) {
    int walks = 0;
    fOnReport = [&](const std::string& path) { walks += path == "/way/tree/a/deep/"; };
    // All twenty moves are handled before the queue runs, and equal plans become one.
    for (int i = 0; i < 10; ++i) {
      Move(renamed, "away");
      Move("away", renamed);
    }
    Events();
    EXPECT_EQ(walks, 1) << renamed;
  }
}

TEST_F(FolderWatcherTest, ARenameDuringAWalkMakesItRunOnceMore) {
  Observe("tree", WatchDepth::Tree);
  fFolder.MakeFolder("tree/a/deep");
  int walks = 0;
  fOnReport = [&](const std::string& path) {
    // Only the first walk is disturbed, or each would cause another.
    if (path != "/tree/a/deep/" || ++walks > 1) return;
    Move("tree/a", "away");
    Move("away", "tree/a");
    HandleNotices();
    // The running walk still has its entry in the plans. The news is left there for its next
    // round, and no second block is queued.
    EXPECT_FALSE(fWalks->runDue());
  };
  Events();
  EXPECT_EQ(walks, 2);
  EXPECT_THAT(EventsOfWriting("tree/a/deep/file"), ElementsAre("/tree/a/deep/"));
}

TEST_F(FolderWatcherTest, AWalkThatHangsDoesNotHoldUpTheNextVolumeAtItsPath) {
  Observe("a", WatchDepth::Folder);
  int walks = 0;
  fOnReport = [&](const std::string&) {
    if (++walks > 1) return;
    // Nothing is really mounted. The count of mounts goes from 1 to 2, which makes this a
    // different walk, so it gets its own block and runs while the first still waits in its report.
    fWatcher->handleMount(fFolder.Path("a"));
    fWalks->runDue();
    EXPECT_EQ(walks, 2);
  };
  fWatcher->handleMount(fFolder.Path("a"));
  Events();
}

TEST_F(FolderWatcherTest, ATreeBeyondTheBudgetMustBeRescanned) {
  // The budget does not bind folders on the way to an observed one, nor that one itself. So `a`
  // gets its watch and `b` does not.
  Begin(0);
  fFolder.MakeFolder("a/b");
  fWatcher->observe(fFolder.Path("a"), WatchDepth::Tree);
  EXPECT_THAT(Events(), Contains("/a/1"));
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
}

TEST_F(FolderWatcherTest, AfterLostNoticesEveryObservedFolderMustBeRescanned) {
  const int room = std::stoi(Files::ReadMachineText("/proc/sys/fs/inotify/max_queued_events"));
  if (room > 100'000) GTEST_SKIP() << "this machine keeps too many notices";
  Observe("busy", WatchDepth::Folder);
  Observe("tree", WatchDepth::Tree);
  // In turns: the kernel joins equal notices that follow each other.
  const std::string files[] = {fFolder.Write("busy/0"), fFolder.Write("busy/1")};
  // One notice more than the queue holds, with nobody reading meanwhile.
  for (int i = 0; i <= room; ++i)
    std::filesystem::permissions(files[i % 2], std::filesystem::perms::owner_all);
  fFolder.MakeFolder("tree/unnoticed");
  // 3 is kFolderMustBeRescanned with kFolderEventsWereDropped. The new folder's own notice was
  // lost; the walk found it.
  EXPECT_THAT(Events(), IsSupersetOf({"/busy/3", "/tree/3", "/tree/unnoticed/3"}));
  EXPECT_THAT(EventsOfWriting("tree/unnoticed/file"), ElementsAre("/tree/unnoticed/"));
}

using FolderWatcherAsRoot = FolderWatcherTest;

TEST_F(FolderWatcherAsRoot, ATreeEndsWhereAnotherVolumeBegins) {
  const std::string place = fFolder.MakeFolder("a/place");
  Observe("a", WatchDepth::Tree);
  if (mount("memory", place.c_str(), "tmpfs", 0, nullptr) != 0)
    GTEST_SKIP() << "nothing may be mounted";
  fFolder.MakeFolder("a/place/b");
  // inotify says nothing of a mount, so the watcher has to be told.
  fWatcher->handleMount(place);
  EXPECT_THAT(EventsOfWriting("a/place/b/file"), IsEmpty());
  // As the top of a tree of its own, the mount point is now listed and not just watched.
  Observe("a/place", WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/place/b/file"), ElementsAre("/a/place/b/"));
  EXPECT_EQ(umount(place.c_str()), 0);
}

TEST(KernelQueue, RegistersFoldersThatCanBeOpened) {
  KernelQueue queue;
  EXPECT_EQ(queue.add("/no such folder"), 0);
  const int32_t first = queue.add("/");
  // The same folder may be registered twice, and the later number is higher.
  EXPECT_GT(queue.add("/"), first);
  EXPECT_TRUE(queue.remove(first));
  EXPECT_FALSE(queue.remove(first));
}

}  // namespace
