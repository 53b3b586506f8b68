#include "fsaccess/walking/MergeCounts.h"

#include <gtest/gtest.h>

namespace {

TEST(MergeCounts, CountEachPairOnce) {
  using enum MergeMatch;
  using enum MergeRemnant;
  const struct {
    MergeMatch match;
    MergeRemnant remnant;
    TMergeCounts counts;
  } kCases[] = {
      {Same, None, {.matchedFilesCount = 1, .physicalDelta = 10}},
      {Same,
       BeforeCheckpoint,
       {.matchedFilesCount = 1, .matchedFilesBytes = 4, .physicalDelta = 10}},
      {Same, JustAfterCheckpoint, {.physicalDelta = 10}},
      {Same, Later, {.physicalDelta = 10}},
      {SourceNewer,
       None,
       {.sourceNewerConflictsCount = 1, .physicalDelta = 6, .firstSourceConflictPath = "s"}},
      {OtherMetadata,
       None,
       {.diffMetaDataFilesCount = 1, .physicalDelta = 6, .firstSourceConflictPath = "s"}},
      {DestinationNewer,
       None,
       {.destinationNewerConflictsCount = 1,
        .physicalDelta = 6,
        .firstDestinationConflictPath = "d"}},
      {DestinationNewer,
       JustAfterCheckpoint,
       {.sourceNewerConflictsCount = 1, .physicalDelta = 6, .firstSourceConflictPath = "s"}},
      {DestinationNewer,
       Later,
       {.destinationNewerConflictsCount = 1,
        .destinationNewerConflictsBytes = 4,
        .physicalDelta = 6,
        .firstDestinationConflictPath = "d"}},
  };
  for (const auto& each : kCases) {
    TMergeCounts counts;
    counts.AddPair(each.match, each.remnant, 10, 4, "s", "d");
    EXPECT_EQ(counts, each.counts) << &each - kCases;
  }
}

}  // namespace
