// What merging a folder into one that is there already would do.
#pragma once

#include <cstdint>
#include <limits>

#include "foundation/String.h"

// Sparse files can claim more bytes than a total has room for; it then stays at its limit.
inline void AddUpToLimit(int64_t& total, int64_t more) {
  if (__builtin_add_overflow(total, more, &total)) {
    total = more > 0 ? std::numeric_limits<int64_t>::max() : std::numeric_limits<int64_t>::min();
  }
}

// How an item compares with the destination's item of the same name.
enum class MergeMatch { Same, SourceNewer, OtherMetadata, DestinationNewer };

// When the destination's item was modified, if it is the remnant of an interrupted copy.
enum class MergeRemnant { None, BeforeCheckpoint, JustAfterCheckpoint, Later };

struct TMergeCounts {
  uint32_t sourceNewerConflictsCount = 0;
  uint32_t sourceItemsNotInDestinationCount = 0;
  uint32_t destinationNewerConflictsCount = 0;
  int64_t destinationNewerConflictsBytes = 0;
  uint32_t destinationItemsNotInSourceCount = 0;
  uint32_t matchedFilesCount = 0;
  int64_t matchedFilesBytes = 0;
  uint32_t diffMetaDataFilesCount = 0;
  int64_t physicalDelta = 0;  // the space that the merge takes
  TString firstSourceConflictPath{};
  TString firstDestinationConflictPath{};

  bool operator==(const TMergeCounts&) const = default;

  // Counts two files; the sizes are what each takes. Gives what the pair was counted as.
  MergeMatch AddPair(MergeMatch match, MergeRemnant remnant, int64_t sourceSize,
                     int64_t destinationSize);
};
