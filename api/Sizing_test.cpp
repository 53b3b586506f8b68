/*
 * Checks the counts and bytes of a small tree, the skip and cancel callbacks, refused calls, and
 * when a stored package size replaces the walk. The fixture keeps one result struct for all calls
 * of a test. A value left from an earlier step therefore shows that a later failure wrote nothing.
 */
#include "tamsket/Sizing.h"

#include <fcntl.h>

#include <thread>

#include "api/ClientTest.h"
#include "tamsket/Legacy.h"

namespace {

class Sizing : public ClientTest {
 protected:
  static constexpr NodeSizingCallbacks kNone = {};

  VKStatus Size(const std::string& name, NodeSizingCallbacks callbacks = kNone,
                void* info = nullptr) {
    const NodeClientContext context = {info, nullptr, nullptr};
    return _NodeSizingV2(URL(name).get(), /*destination=*/nullptr, &context, &fResults, callbacks);
  }

  NodeSizingResultsV2 fResults = {};
};

TEST_F(Sizing, CountsAnItemWithAllThatItHolds) {
  File("a/one", "1");
  File("a/b/three", "333");
  ASSERT_EQ(Size("a"), kStatusOK);
  // The folders a and a/b and their two files make 4 items, with 1 + 3 = 4 bytes. The physical
  // size may be larger, as volumes allocate whole blocks.
  EXPECT_EQ(fResults.items, 4);
  EXPECT_EQ(fResults.visibleItems, 4);
  EXPECT_EQ(fResults.folders, 2);
  EXPECT_EQ(fResults.logicalBytes, 4);
  EXPECT_EQ(fResults.estimatedBytes, 4);
  EXPECT_GE(fResults.physicalBytes, 4);

  NodeSizingResults older = {};
  EXPECT_EQ(_NodeSizing(URL("a").get(), URL().get(), nullptr, &older, kNone), kStatusOK);
  EXPECT_EQ(older.physicalBytes, fResults.physicalBytes);
  EXPECT_EQ(older.folders, 2);
  EXPECT_EQ(_NodeSizing(URL("a").get(), nullptr, nullptr, nullptr, kNone), kStatusNoValue);
}

TEST_F(Sizing, TheClientLeavesItemsOutAndCancels) {
  File("a/one", "1");
  File("a/b/three", "333");
  NodeSizingCallbacks callbacks = {};
  callbacks.skip = [](QkURLRef item, QkURLRef folder, void* info) {
    // The name to leave out travels through `info`, which shows that the context reaches the
    // callback.
    const bool isWanted = TString(item->lastPathComponent()) == static_cast<const char*>(info);
    EXPECT_TRUE(!isWanted || TString(folder->lastPathComponent()) == "a");
    return isWanted;
  };
  char skipped[] = "b";
  ASSERT_EQ(Size("a", callbacks, skipped), kStatusOK);
  // What remains is a and a/one. The folder b counts as one skipped item, without the file inside
  // it.
  EXPECT_EQ(fResults.items, 2);
  EXPECT_EQ(fResults.skippedItems, 1);

  callbacks.cancel = [](void*) { return true; };
  EXPECT_EQ(Size("a", callbacks, skipped), kStatusCancelled);
  // Still the 2 of the call before, since a cancelled call leaves the results alone.
  EXPECT_EQ(fResults.items, 2);
}

TEST_F(Sizing, WritesNothingThatTheClientCannotRead) {
  fResults.version = 1;
  fResults.items = 7;
  EXPECT_EQ(Size(""), kStatusNoValue);
  EXPECT_EQ(fResults.items, 7);
  fResults.version = 0;
  EXPECT_EQ(Size("missing"), kStatusNotFound);
  EXPECT_EQ(_NodeSizingV2(nullptr, nullptr, nullptr, &fResults, kNone), kStatusNoValue);
  EXPECT_EQ(fResults.items, 7);
}

TEST_F(Sizing, APackageIsCountedAgainOnlyOnceItHasChanged) {
  File("a.app/Contents/file", "12345");
  // A date that the store can only keep rounded.
  const timespec dates[] = {{1'700'000'000, 123'456'789}, {1'700'000'000, 123'456'789}};
  ASSERT_EQ(utimensat(AT_FDCWD, At("a.app").c_str(), dates, 0), 0);
  const TNodePtr package = Node("a.app");
  // Sizes are stored only off the main thread.
  std::thread([&] { package->UpdateSizeInfo(); }).join();
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
  const int64_t stored = package->GetCachedPackageSize().second;
  ASSERT_GT(stored, 0);

  // This changes the date of Contents but not that of a.app, so the package still looks unchanged
  // and its stored size is given although the file is gone.
  std::filesystem::remove(At("a.app/Contents/file"));
  ASSERT_EQ(Size("a.app"), kStatusOK);
  EXPECT_EQ(fResults.items, 1);
  EXPECT_EQ(fResults.folders, 1);
  EXPECT_EQ(fResults.logicalBytes, stored);
  EXPECT_EQ(fResults.estimatedBytes, stored);
  EXPECT_EQ(fResults.physicalBytes, stored);

  // A skip callback forces the walk even if it skips nothing, and the walk finds a.app and
  // Contents.
  NodeSizingCallbacks withSkip = {};
  withSkip.skip = [](QkURLRef, QkURLRef, void*) { return false; };
  EXPECT_EQ(Size("a.app", withSkip), kStatusOK);
  EXPECT_EQ(fResults.items, 2);
  // A new child changes the date of a.app itself, so the stored size no longer applies and the
  // walk counts three items.
  File("a.app/new");
  EXPECT_EQ(Size("a.app"), kStatusOK);
  EXPECT_EQ(fResults.items, 3);
}

}  // namespace
