#include "fsaccess/walking/MergeCounts.h"

MergeMatch TMergeCounts::AddPair(MergeMatch match, MergeRemnant remnant, int64_t sourceSize,
                                 int64_t destinationSize) {
  using enum MergeRemnant;
  // What the copy itself has written last is not newer than its source.
  if (match == MergeMatch::DestinationNewer && remnant == JustAfterCheckpoint)
    match = MergeMatch::SourceNewer;

  AddUpToLimit(physicalDelta,
               match == MergeMatch::Same ? sourceSize : sourceSize - destinationSize);
  switch (match) {
    case MergeMatch::Same:
      if (remnant == JustAfterCheckpoint || remnant == Later) break;
      ++matchedFilesCount;
      if (remnant == BeforeCheckpoint) AddUpToLimit(matchedFilesBytes, destinationSize);
      break;
    case MergeMatch::SourceNewer:
      ++sourceNewerConflictsCount;
      break;
    case MergeMatch::OtherMetadata:
      ++diffMetaDataFilesCount;
      break;
    case MergeMatch::DestinationNewer:
      ++destinationNewerConflictsCount;
      if (remnant != None) AddUpToLimit(destinationNewerConflictsBytes, destinationSize);
      break;
  }
  return match;
}
