/*
 * Checks that a follower who came while the process had no free descriptor still hears of later
 * mounts, once descriptors are free and the reader has tried again.
 */
#include "platform/volumes/Mounts.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/threads/RunLoop.h"
#include "tests/LogRecorder.h"
#include "tests/MountedVolume.h"
#include "tests/NewProcess.h"

namespace {

TEST(MountsAsRoot, AreFollowedThoughNoDescriptorWasFreeAtFirst) {
  if (kSanitizerNeedsDescriptors) GTEST_SKIP() << "the sanitizer needs free descriptors";
  if (!MountedVolume().IsMounted()) GTEST_SKIP() << "nothing may be mounted";
  InNewProcess([] {
    const LogRecorder log;
    const TRef<RunLoop*> queue = RunLoop::make("follower");
    MountTable::Ptr table;
    {
      // Gives the descriptors back at the end of this block, before the clock moves, so the second
      // try can succeed.
      const UsedUp descriptors(RLIMIT_NOFILE);
      MountTable::follow(queue.get(), [&](const MountTable::Ptr& latest) { table = latest; });
    }
    // The first retry is due after one second.
    AdvanceClock(std::chrono::seconds(1));
    const auto hearsOf = [&](const MountedVolume& volume) {
      return queue->runUntil([&] {
        return table && std::ranges::count(table->mounts(), volume.Path(), &Mount::path);
      });
    };
    // The second try may have found the first volume by itself.
    const MountedVolume first;
    EXPECT_TRUE(hearsOf(first));
    // Mounted only after the first was heard of, so the retry's own reading cannot account for it.
    const MountedVolume second;
    EXPECT_TRUE(hearsOf(second));
  });
}

}  // namespace
