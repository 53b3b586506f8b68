#include "fsaccess/walking/CopyChecks.h"

#include <algorithm>

#include "tamsket/Status.h"

namespace {

void KeepFirst(TString& first, const TQkURLInfo& item) {
  if (first.IsEmpty()) first = item.Path();
}

}  // namespace

TCopyChecks::TCopyChecks(const TQkURLInfo::Ptr& source, Options options)
    : fSource(source),
      fOptions(std::move(options)),
      fUser(TQkURLInfo::GetUserID()),
      fGroup(TQkURLInfo::GetgidToUse()),
      fChecksWritable(fOptions.checkSourceWritable && source->IsLocalVolume()),
      fIsMerging(fOptions.merge && source->IsDirectory() && !source->IsPackage()),
      fCanMerge(fIsMerging) {}

void TCopyChecks::Check(TQkURLInfo& item, bool isInPackage, int64_t size,
                        const TQkURLInfo::Ptr& counterpart) {
  if (!fOptions.acceptPlaceholders && !isInPackage && item.IsLockFile())
    fConflicts |= kConflictBeingCopied;
  if (item.IsSymbolicLink()) fConflicts |= kConflictSymlinks;
  if (fOptions.reportDataless && item.IsDataless()) fConflicts |= kConflictDataless;
  CheckRights(item);
  if (fCanMerge) CheckMerge(item, isInPackage, size, counterpart);
}

// Whether a copy by the acting user can be the same in all.
bool TCopyChecks::IsOwnItem(TQkURLInfo& item) const {
  const TRef<QkFileSecurityRef> security = item.CopySecurity();
  return security && security->owner == fUser && security->group == fGroup && item.IsReadable() &&
         (!item.IsDirectory() || item.IsExecutable());
}

void TCopyChecks::CheckRights(TQkURLInfo& item) {
  if (!item.IsReadable() || (item.IsDirectory() && !item.IsExecutable()))
    fConflicts |= kConflictNeedsAuthentication;
  if (!HasAny(fConflicts, kNeedsOwnerRights) && !IsOwnItem(item)) fConflicts |= kNeedsOwnerRights;
  if (fChecksWritable) {
    // Removing a file takes no right on the file, only on its folder.
    bool isWritable = !item.IsDirectory() || item.IsWritable();
    TQkURLInfo::Ptr parent;
    if (&item == fSource.get() && item.GetParent(parent) == kStatusOK && parent)
      isWritable = isWritable && parent->IsWritable();
    if (!isWritable) fConflicts |= kConflictNeedsAuthentication;
  }
  if (fOptions.checkLocks) {
    if (item.IsUserImmutable() || item.IsSystemRestrictionEffective())
      fConflicts |= kConflictLocked;
    if (item.IsSystemImmutable()) fConflicts |= kConflictNeedsAuthentication;
  }
}

// -- Merging

void TCopyChecks::CheckMerge(TQkURLInfo& item, bool isInPackage, int64_t size,
                             const TQkURLInfo::Ptr& counterpart) {
  if (&item == fSource.get() && counterpart) {
    QkAbsoluteTime checkpoint = 0;
    if (counterpart->IsSuspendedCopyOfSource(fSource, checkpoint)) fCheckpoint = checkpoint;
  }
  if (!counterpart) {
    AddUpToLimit(fMerge.physicalDelta, size);
    if (isInPackage || !item.IsVisible()) return;
    ++fMerge.sourceItemsNotInDestinationCount;
    return KeepFirst(fMerge.firstSourceConflictPath, item);
  }
  fCanMerge = item.IsDirectory() == counterpart->IsDirectory() && !counterpart->IsDataless();
  if (!fCanMerge || !item.IsVisible()) return;
  if (item.IsDirectory() && !item.IsPackage()) {
    ++fMerge.matchedFilesCount;
    return;
  }
  int64_t present = 0;
  if (!item.IsRepeatedHardlink()) {  // that frees nothing more
    for (QkStringRef key : {kQkURLFileSizeKey, _kQkURLFileSizeOfResourceForkKey})
      AddUpToLimit(present, std::max<int64_t>(counterpart->GetNumericalProperty(key), 0));
  }
  int order = 0;
  const bool isSame = item.CompareForMerge(counterpart, order, /*flag=*/false, fOptions.exactDates);
  const MergeMatch match = isSame      ? MergeMatch::Same
                           : order > 0 ? MergeMatch::SourceNewer
                           : order < 0 ? MergeMatch::DestinationNewer
                                       : MergeMatch::OtherMetadata;
  const MergeMatch counted = fMerge.AddPair(match, RemnantState(*counterpart), size, present);
  if (counted == MergeMatch::DestinationNewer) {
    KeepFirst(fMerge.firstDestinationConflictPath, *counterpart);
  } else if (counted != MergeMatch::Same) {
    KeepFirst(fMerge.firstSourceConflictPath, item);
  }
}

MergeRemnant TCopyChecks::RemnantState(const TQkURLInfo& counterpart) const {
  if (!fCheckpoint) return MergeRemnant::None;
  bool isWithinInterval = false;
  if (!counterpart.ModifiedAfterCheckPoint(*fCheckpoint, isWithinInterval))
    return MergeRemnant::BeforeCheckpoint;
  return isWithinInterval ? MergeRemnant::JustAfterCheckpoint : MergeRemnant::Later;
}

void TCopyChecks::NoteUnmatched(const TQkURLInfo& first, uint32_t count) {
  fMerge.destinationItemsNotInSourceCount += count;
  KeepFirst(fMerge.firstDestinationConflictPath, first);
}

OperationConflict TCopyChecks::Conflicts() const {
  const int64_t limit =
      fOptions.destination
          ? fOptions.destination->GetNumericalProperty(kQkURLVolumeMaximumFileSizeKey)
          : 0;
  return limit >= 1 && fLargestFile > limit ? fConflicts | kConflictFileTooLarge : fConflicts;
}
