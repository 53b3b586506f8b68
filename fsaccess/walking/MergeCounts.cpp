#include "fsaccess/walking/MergeCounts.h"

namespace {

void KeepFirst(TString& first, const TString& path) {
  if (first.IsEmpty()) first = path;
}

}  // namespace

void TMergeCounts::AddPair(MergeMatch match, MergeRemnant remnant, int64_t sourceSize,
                           int64_t destinationSize, const TString& source,
                           const TString& destination) {
  using enum MergeRemnant;
  // What the copy itself has written last is not newer than its source.
  if (match == MergeMatch::DestinationNewer && remnant == JustAfterCheckpoint)
    match = MergeMatch::SourceNewer;

  AddUpToLimit(physicalDelta,
               match == MergeMatch::Same ? sourceSize : sourceSize - destinationSize);
  switch (match) {
    case MergeMatch::Same:
      if (remnant == JustAfterCheckpoint || remnant == Later) return;
      ++matchedFilesCount;
      if (remnant == BeforeCheckpoint) matchedFilesBytes += destinationSize;
      return;
    case MergeMatch::SourceNewer:
      ++sourceNewerConflictsCount;
      return KeepFirst(firstSourceConflictPath, source);
    case MergeMatch::OtherMetadata:
      ++diffMetaDataFilesCount;
      return KeepFirst(firstSourceConflictPath, source);
    case MergeMatch::DestinationNewer:
      ++destinationNewerConflictsCount;
      if (remnant != None) destinationNewerConflictsBytes += destinationSize;
      return KeepFirst(firstDestinationConflictPath, destination);
  }
}
