/*
 * Checks which streams report a change in a busy tree, using a temporary folder as the user's
 * Library. Each measurement makes a new folder in the tree and counts the calls that reach the
 * callback of TBusyFolders, with an extra stream of its own to tell when delivery is over.
 */
#include "events/watching/BusyFolders.h"

#include <gmock/gmock.h>

#include "platform/threads/RunLoop.h"
#include "tests/TemporaryFolder.h"

namespace {

class BusyFoldersTest : public testing::Test, protected TemporaryFolder {
 protected:
  // The folder itself is watched throughout, so the counts depend only on which streams exist.
  BusyFoldersTest() {
    FlickpostsObserveFolder(fBusy.Held(), WatchDepth::Folder);
    fFolders.StartObserving();
  }
  ~BusyFoldersTest() override { FlickpostsStopObservingFolder(fBusy.Held(), WatchDepth::Folder); }

  // By how many streams a change in the busy tree is reported.
  size_t StreamsThatReport() {
    // A stream that starts last is handed each event last.
    bool hasPassed = false;
    // Its callback refers to a local variable, so the stream is invalidated before the function
    // returns.
    const TRef<FlickpostStream*> last =
        FlickpostStream::make(fBusy.Held(), nullptr, {}, fLoop.get(),
                              [&](std::span<const FolderEvent>) { hasPassed = true; });
    last->start();
    fReports = 0;
    // The number gives each call a new name, so there is a real change to report every time.
    MakeFolder("Library/a/" + std::to_string(++fChanges));
    EXPECT_TRUE(fLoop->runUntil([&] { return hasPassed; }));
    last->invalidate();
    return fReports;
  }

  // The order of the members matters: fFolders is built from the loop.
  const TString fBusy = MakeFolder("Library/a");
  const TRef<RunLoop*> fLoop = RunLoop::make("streams");
  TBusyFolders fFolders{Path("Library/"), fLoop.get(),
                        [this](std::span<const FolderEvent>) { ++fReports; }};
  size_t fReports = 0;
  int fChanges = 0;
};

// Two paths, the tree and a folder in it, share one count: it goes 1, 2, 1, 0, and the stream
// lasts until 0.
TEST_F(BusyFoldersTest, ABusyTreeHasAStreamUntilItsLastObserverStops) {
  EXPECT_EQ(StreamsThatReport(), 0u);
  fFolders.StopObservingDirectory(fBusy, /*allowEnclosing=*/false);  // was never begun
  fFolders.StartObservingDirectory(fBusy, /*allowEnclosing=*/false);
  fFolders.StartObservingDirectory(Path("Library"), /*allowEnclosing=*/false);
  fFolders.StopObservingDirectory(fBusy, /*allowEnclosing=*/false);
  EXPECT_EQ(StreamsThatReport(), 1u);
  fFolders.StopObservingDirectory(Path("Library"), /*allowEnclosing=*/false);
  EXPECT_EQ(StreamsThatReport(), 0u);
}

// The folder lies above the tree, not in it, so only the flag lets it match.
TEST_F(BusyFoldersTest, AFolderAboveStartsTheStreamOnlyForItsWholeTree) {
  fFolders.StartObservingDirectory(Path(), /*allowEnclosing=*/false);
  EXPECT_EQ(StreamsThatReport(), 0u);
  fFolders.StartObservingDirectory(Path(), /*allowEnclosing=*/true);
  EXPECT_EQ(StreamsThatReport(), 1u);
}

}  // namespace
