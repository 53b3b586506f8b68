#include "fsaccess/walking/MergeCounts.h"

#include <gtest/gtest.h>

namespace {

TEST(MergeCounts, CountEachPairOnce) {
  using enum MergeMatch;
  using enum MergeRemnant;
  const struct {
    MergeMatch match;
    MergeRemnant remnant;
    MergeMatch counted;
    TMergeCounts counts;
  } kCases[] = {
      {Same, None, Same, {.matchedFilesCount = 1, .physicalDelta = 10}},
      {Same,
       BeforeCheckpoint,
       Same,
       {.matchedFilesCount = 1, .matchedFilesBytes = 4, .physicalDelta = 10}},
      {Same, JustAfterCheckpoint, Same, {.physicalDelta = 10}},
      {Same, Later, Same, {.physicalDelta = 10}},
      {SourceNewer, None, SourceNewer, {.sourceNewerConflictsCount = 1, .physicalDelta = 6}},
      {OtherMetadata, None, OtherMetadata, {.diffMetaDataFilesCount = 1, .physicalDelta = 6}},
      {DestinationNewer,
       None,
       DestinationNewer,
       {.destinationNewerConflictsCount = 1, .physicalDelta = 6}},
      {DestinationNewer,
       JustAfterCheckpoint,
       SourceNewer,
       {.sourceNewerConflictsCount = 1, .physicalDelta = 6}},
      {DestinationNewer,
       Later,
       DestinationNewer,
       {.destinationNewerConflictsCount = 1,
        .destinationNewerConflictsBytes = 4,
        .physicalDelta = 6}},
  };
  for (const auto& each : kCases) {
    TMergeCounts counts;
    EXPECT_EQ(counts.AddPair(each.match, each.remnant, 10, 4), each.counted) << &each - kCases;
    EXPECT_EQ(counts, each.counts) << &each - kCases;
  }
}

}  // namespace
