/*
 * Records two listings of one path and compares the dictionaries copied after each, to tell the
 * running count from the figures that are replaced.
 */
#include "fsaccess/volumes/ListingStatistics.h"

#include <gtest/gtest.h>

#include "platform/objects/Values.h"

namespace {

double Figure(const TRef<QkDictionaryRef>& figures, QkStringRef key) {
  return static_cast<QkNumberRef>(figures->objectForKey(key))->doubleValue();
}

TEST(ListingStatistics, CountListingsAndKeepTheFiguresOfTheLast) {
  ListingStatistics::UpdateIterationPerfData("/a", 1.5, false, true, 10);
  const TRef<QkDictionaryRef> first = ListingStatistics::CopyPerfCounterForPath("/a");
  ListingStatistics::UpdateIterationPerfData("/a", 0.25, true, false, 7);
  const TRef<QkDictionaryRef> last = ListingStatistics::CopyPerfCounterForPath("/a");

  // The figures belong to the process and outlive a test, so only the difference is certain, as
  // when the test is repeated.
  EXPECT_EQ(Figure(last, "iterationCount"_qk), Figure(first, "iterationCount"_qk) + 1);
  EXPECT_EQ(Figure(last, "duration"_qk), 0.25);
  EXPECT_EQ(Figure(last, "shouldHaveUsedReaddir"_qk), 1);
  EXPECT_EQ(Figure(last, "didUseReaddir"_qk), 0);
  EXPECT_EQ(Figure(last, "numberOfItems"_qk), 7);
  // Paths are compared as text: the slash makes this one that was never listed.
  EXPECT_FALSE(ListingStatistics::CopyPerfCounterForPath("/a/"));
}

}  // namespace
