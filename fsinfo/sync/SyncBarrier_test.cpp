/*
 * Follows the marker through a normal scope, a nested one, a replacement by somebody else and a
 * path at the length limit.
 */
#include "fsinfo/sync/SyncBarrier.h"

#include <optional>

#include "fsaccess/items/ItemTest.h"

namespace {

using SyncBarrierTest = ItemTest;

constexpr char kMarker[] = ".VK_BarrierSync";

TEST_F(SyncBarrierTest, TheMarkerStandsWhileTheScopeLasts) {
  // A mask of 077 would turn 0644 into 0600, so it is cleared while the marker is made.
  const mode_t mask = umask(0);
  std::optional<TSyncBarrierLock> barrier(Path().c_str());
  umask(mask);
  EXPECT_EQ(ModeOf(kMarker), 0644u);
  EXPECT_EQ(StatusOf(kMarker).size, 0u);
  { const TSyncBarrierLock second(Path().c_str()); }
  EXPECT_TRUE(Has(kMarker));
  barrier.reset();
  EXPECT_FALSE(Has(kMarker));
}

TEST_F(SyncBarrierTest, WhatSomebodyElsePutThereStays) {
  {
    const TSyncBarrierLock barrier(Path().c_str());
    std::filesystem::remove(Path(kMarker));
    MakeLink(kMarker, "target");
  }
  { const TSyncBarrierLock barrier(Path().c_str()); }
  EXPECT_TRUE(Has(kMarker));
  // Opening through the dangling link would have created its target.
  EXPECT_FALSE(Has("target"));
}

TEST_F(SyncBarrierTest, APathThatIsTooLongGetsNoMarker) {
  for (const size_t length : {1023, 1024}) {
    // The marker's 15 characters and the slash make 16, which equals sizeof with its closing null,
    // so the full path has exactly this length.
    const std::string folder = FolderOfLength(length - sizeof kMarker);
    const TSyncBarrierLock barrier(folder.c_str());
    EXPECT_EQ(std::filesystem::is_empty(folder), length == 1024);
  }
}

}  // namespace
