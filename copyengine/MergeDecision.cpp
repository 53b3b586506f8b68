#include "copyengine/MergeDecision.h"

MergeDecision DecideOnMerge(const MergeFacts& f) {
  if (!f.exists) return MergeDecision::Copy;
  if (f.isFolder) return f.isOtherFolder ? MergeDecision::Enter : MergeDecision::Replace;
  if (f.isOtherUnfinished) return MergeDecision::Replace;
  if (!f.isVisible && !f.isPackage) return MergeDecision::Skip;
  // What was written after the checkpoint may never have reached the disk.
  if (f.isSame)
    return f.resumes && f.isCopyOfSource && f.changedAfterCheckpoint ? MergeDecision::Replace
                                                                     : MergeDecision::Skip;
  if (!f.resumes || !f.isSourceOlder) return MergeDecision::Replace;

  // The existing item is newer: half-written by the interrupted copy, or changed by the user since.
  const bool mayBeHalfWritten = f.isCopyOfSource && (f.isOtherFile || f.isPackage) &&
                                f.changedAfterCheckpoint && f.changedWithinInterval;
  return mayBeHalfWritten ? MergeDecision::Replace : MergeDecision::Skip;
}
