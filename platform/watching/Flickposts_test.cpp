/*
 * Checks streams of folder changes against real folders, and in one test against a real mount.
 * Each test observes its folders and then starts two streams on one run loop: the first is under
 * test and collects batches, the second covers the whole disk and shows when a change has come
 * through. Silence of the first therefore means something once the second has spoken.
 */
#include "platform/watching/Flickposts.h"

#include <gmock/gmock.h>

#include "platform/threads/RunLoop.h"
#include "tests/MountedVolume.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// A stream whose latency passes only when the test says so, and one without any, which tells how
// far the service has come.
class FlickpostsTest : public testing::Test {
 protected:
  void TearDown() override {
    // First the streams, so that no callback begins that would write to the fixture while it goes.
    // Observations are counted for the whole process, so each one is given back once.
    for (const TRef<FlickpostStream*>& stream : fStreams) stream->invalidate();
    for (const auto& path : fObserved)
      FlickpostsStopObservingFolder(path.get(), WatchDepth::Folder);
  }

  void Start(const std::string& folder, QkArrayRef excluded = nullptr) {
    const auto path = ZvString::withFileName(folder);
    fStreams = {FlickpostStream::make(path.get(), excluded, 1h, fQueue.get(),
                                      [this](std::span<const FolderEvent> events) {
                                        fBatches.emplace_back(events.begin(), events.end());
                                      }),
                FlickpostStream::make("/"_qk, nullptr, 0s, fQueue.get(),
                                      [this](std::span<const FolderEvent> events) {
                                        fHeard.insert(events.begin(), events.end());
                                      })};
    for (const TRef<FlickpostStream*>& stream : fStreams) ASSERT_TRUE(stream->start());
  }
  void Observe(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) {
      fObserved.push_back(ZvString::withFileName(path));
      FlickpostsObserveFolder(fObserved.back().get(), WatchDepth::Folder);
    }
  }
  bool Hears(const FolderEvent& event) {
    const bool isHeard = fQueue->runUntil([&] { return fHeard.contains(event); });
    // Taken out, or the next wait for an equal event would end at once on this old one.
    fHeard.erase(event);
    return isHeard;
  }
  // Makes one change, and waits until the streams know of it.
  FolderEvent Change(const std::string& folder) {
    fFolder.MakeFolder(folder + "/" + std::to_string(++fChanges));
    const FolderEvent event = {fFolder.Path(folder) + "/"};
    EXPECT_TRUE(Hears(event));
    return event;
  }

  TemporaryFolder fFolder;
  const TRef<RunLoop*> fQueue = RunLoop::make("streams");
  std::vector<TRef<FlickpostStream*>> fStreams;
  std::vector<TRef<ZvString*>> fObserved;
  std::vector<std::vector<FolderEvent>> fBatches;
  std::set<FolderEvent> fHeard;
  int fChanges = 0;
};
using FlickpostsAsRoot = FlickpostsTest;

TEST_F(FlickpostsTest, TheFirstChangeComesAtOnceAndLaterOnesTogether) {
  Observe({fFolder.MakeFolder("a"), fFolder.MakeFolder("b")});
  Start(fFolder.Path());
  const FolderEvent a = Change("a");
  ASSERT_TRUE(fQueue->runUntil([&] { return fBatches.size() == 1; }));
  const FolderEvent b = Change("b");
  Change("a");
  Change("b");
  // The other stream has heard all four changes by now, so the last three are held back, not late.
  EXPECT_EQ(fBatches.size(), 1u);
  AdvanceClock(1h);
  ASSERT_TRUE(fQueue->runUntil([&] { return fBatches.size() == 2; }));
  // `a` comes again because equal events are joined only within a batch; the second `b` fell away
  // there.
  EXPECT_THAT(fBatches, ElementsAre(ElementsAre(a), ElementsAre(b, a)));
}

TEST_F(FlickpostsTest, NothingComesFromOutsideFromExcludedFoldersOrAfterTheEnd) {
  // `inner` begins with the same letters as `in` but does not lie in it.
  Observe({fFolder.MakeFolder("in"), fFolder.MakeFolder("in/busy"), fFolder.MakeFolder("inner")});
  Start(fFolder.Path("in"), ZvArray::with({ZvString::withFileName(fFolder.Path("in/busy"))}).get());
  Change("inner");
  Change("in/busy");
  fStreams[0]->stop();
  Change("in");
  EXPECT_THAT(fBatches, testing::IsEmpty());
  fStreams[0]->invalidate();
  EXPECT_FALSE(fStreams[0]->start());
}

TEST_F(FlickpostsAsRoot, AWatchFollowsTheVolumeAtItsPathAndDoesNotHoldIt) {
  const std::string path = fFolder.MakeFolder("place");
  Observe({path});
  Start(path);
  if (mount("memory", path.c_str(), "tmpfs", 0, nullptr) != 0)
    GTEST_SKIP() << "nothing may be mounted";
  EXPECT_TRUE(Hears({path + "/", kFolderWasMountedOn}));
  EXPECT_TRUE(Hears({path + "/"}));  // it is watched again
  Change("place");
  // Succeeds only if nothing keeps the volume busy, such as a descriptor left open in it.
  ASSERT_EQ(umount(path.c_str()), 0);
  EXPECT_TRUE(Hears({path + "/", kFolderWasUnmounted}));
}

}  // namespace
