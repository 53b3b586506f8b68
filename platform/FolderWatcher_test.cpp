/*
 * Drives a FolderWatcher against real folders and the kernel's notices, all on one thread. The
 * walks go to a RunLoop that is run only inside Events, so a test decides what happens between a
 * call of observe and the walk that it queued. Reports gather in fEvents, as paths below the
 * temporary folder, until Events hands them over. The last test checks the numbers that
 * KernelQueue gives out.
 */
#include "platform/FolderWatcher.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/mount.h>

#include <set>

#include "platform/KernelQueue.h"
#include "platform/MachineText.h"
#include "platform/RunLoop.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

class FolderWatcherTest : public testing::Test {
 protected:
  FolderWatcherTest() { Begin(1000); }

  // Replaces the watcher, so it must come before anything is observed.
  void Begin(size_t budget) {
    fWatcher.emplace(fWalks.get(), budget, [this](const std::vector<FolderEvent>& events) {
      for (const auto& [path, flags] : events) {
        if (!path.starts_with(fFolder.Path() + "/")) continue;
        // In a test folder /t, the path /t/a/ is kept as "/a/3" with flags 3, and as "/a/" without
        // flags.
        fEvents.insert(path.substr(fFolder.Path().size()) + (flags ? std::to_string(flags) : ""));
      }
    });
  }

  void Observe(const std::string& name, WatchDepth depth) {
    fWatcher->observe(fFolder.MakeFolder(name), depth);
    Events();
  }
  void Move(const std::string& from, const std::string& to) {
    std::filesystem::rename(fFolder.Path(from), fFolder.Path(to));
  }

  // Since the last call: paths in the test's folder, with the flags behind them.
  std::set<std::string> Events() {
    pollfd notices = {fWatcher->descriptor(), POLLIN, 0};
    // Handling notices queues walks, and walks set watches that may bring new notices, so both are
    // repeated until no walk is left.
    do {
      while (poll(&notices, 1, 0) > 0) fWatcher->handleNotices();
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
};

// Two observers, so the first stop takes the count from 2 to 1 and the watch stays. The stop for a
// tree finds 0 and changes nothing.
TEST_F(FolderWatcherTest, AFolderIsWatchedUntilItsLastObserverStops) {
  fFolder.MakeFolder("a/b");
  Observe("a", WatchDepth::Folder);
  Observe("a", WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
  EXPECT_THAT(EventsOfWriting("a/b/file"), IsEmpty());
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Tree);  // was never begun
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/"));
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), IsEmpty());
  EXPECT_THAT(EventsOfWriting("file"), IsEmpty());
}

TEST_F(FolderWatcherTest, ATreeTakesInNewFoldersButNotWhatLinksLeadTo) {
  fFolder.MakeFolder("a/b/c");
  fFolder.MakeLink("a/link", fFolder.MakeFolder("outside"));
  Observe("a", WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), ElementsAre("/a/b/c/"));
  EXPECT_THAT(EventsOfWriting("outside/file"), IsEmpty());

  fFolder.MakeFolder("a/new/newer");
  // newer was made before new had a watch, so no notice tells of it: the walk finds it by listing
  // new.
  EXPECT_THAT(Events(), ElementsAre("/a/", "/a/new/", "/a/new/newer/"));
  EXPECT_THAT(EventsOfWriting("a/new/newer/file"), ElementsAre("/a/new/newer/"));
}

TEST_F(FolderWatcherTest, AFolderThatChangesBeforeTheWalkGetsThereIsReported) {
  fFolder.MakeFolder("a/b");
  // The walk waits in the queue while the file is written. It reports b because that folder
  // changed no earlier than observe was called.
  fWatcher->observe(fFolder.Path("a"), WatchDepth::Tree);
  fFolder.Write("a/b/file");
  EXPECT_THAT(Events(), Contains("/a/b/"));
}

TEST_F(FolderWatcherTest, FoldersOfATreeAreReportedWhereTheyAreNow) {
  fFolder.MakeFolder("a/b/c");
  Observe("a", WatchDepth::Tree);
  Move("a/b", "a/d");
  EXPECT_THAT(EventsOfWriting("a/d/c/file"), ElementsAre("/a/d/c/"));
  Move("a/d", "outside");
  EXPECT_THAT(EventsOfWriting("outside/c/file"), IsEmpty());
}

TEST_F(FolderWatcherTest, TheEndOfATreeLeavesTheFoldersInItThatOthersObserve) {
  fFolder.MakeFolder("a/b/c");
  Observe("a", WatchDepth::Tree);
  Observe("a/b", WatchDepth::Folder);
  // a keeps its watch as a step on the way to a/b, while c loses its own because nobody else wants
  // it.
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/b/file"), ElementsAre("/a/b/"));
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), IsEmpty());
}

TEST_F(FolderWatcherTest, AFolderThatTakesThePlaceOfAnObservedOneIsWatched) {
  Observe("a/b/c", WatchDepth::Folder);
  Move("a", "old");
  EXPECT_THAT(Events(), Contains("/"));
  EXPECT_THAT(EventsOfWriting("old/b/c/file"), IsEmpty());
  fFolder.MakeFolder("a/b/c");
  EXPECT_THAT(Events(), Contains("/a/b/c/"));
  EXPECT_THAT(EventsOfWriting("a/b/c/file"), ElementsAre("/a/b/c/"));
}

TEST_F(FolderWatcherTest, AFolderIsReportedUnderEachPathThatItIsObservedBy) {
  Observe("a", WatchDepth::Folder);
  // Both paths lead to one folder and share one kernel watch, which must outlast the end of
  // either.
  fWatcher->observe(fFolder.MakeLink("link", "a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/a/", "/link/"));
  fWatcher->stopObserving(fFolder.Path("a"), WatchDepth::Folder);
  EXPECT_THAT(EventsOfWriting("a/file"), ElementsAre("/link/"));
}

TEST_F(FolderWatcherTest, ATreeBeyondTheBudgetMustBeRescanned) {
  Begin(0);
  fFolder.MakeFolder("a/b");
  // Steps on the way to an observed folder are not held to the budget, so a itself is watched. b
  // exceeds it, which flags the top of the tree with 1.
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
  // One change more than the queue holds, so the folder made next goes unnoticed and only a new
  // walk finds it. The 3 expected below joins the flag for a rescan with the one for dropped
  // events.
  for (int i = 0; i <= room; ++i)
    std::filesystem::permissions(files[i % 2], std::filesystem::perms::owner_all);
  fFolder.MakeFolder("tree/unnoticed");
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
  fWatcher->handleMount(place);
  // The tree of a ends at place, whose own folders are not listed. Once place is the top of an
  // observed tree itself, b is watched.
  EXPECT_THAT(EventsOfWriting("a/place/b/file"), IsEmpty());
  Observe("a/place", WatchDepth::Tree);
  EXPECT_THAT(EventsOfWriting("a/place/b/file"), ElementsAre("/a/place/b/"));
  EXPECT_EQ(umount(place.c_str()), 0);
}

// A folder that cannot be opened gets 0. Adding one folder twice gives two numbers, the later one
// greater.
TEST(KernelQueue, RegistersFoldersThatCanBeOpened) {
  KernelQueue queue;
  EXPECT_EQ(queue.add("/no such folder"), 0);
  const int32_t first = queue.add("/");
  EXPECT_GT(queue.add("/"), first);
  EXPECT_TRUE(queue.remove(first));
  EXPECT_FALSE(queue.remove(first));
}

}  // namespace
