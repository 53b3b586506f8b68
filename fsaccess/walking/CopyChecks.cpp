#include "fsaccess/walking/CopyChecks.h"

#include <algorithm>

#include "tamsket/Status.h"

namespace {

// Whether a copy by the acting user can be the same in all.
bool IsOwnItem(TQkURLInfo& item) {
  return item.UserIsOwner() && item.IsReadable() && (!item.IsDirectory() || item.IsExecutable()) &&
         item.GetUserGroups() == TQkURLInfo::GetgidToUse();
}

}  // namespace

TCopyChecks::TCopyChecks(const TQkURLInfo::Ptr& source, Options options)
    : fSource(source),
      fOptions(std::move(options)),
      fIsMerging(fOptions.merge && source->IsDirectory() && !source->IsPackage()),
      fCanMerge(fIsMerging) {}

void TCopyChecks::Check(TQkURLInfo& item, Place place, int64_t size,
                        const TQkURLInfo::Ptr& counterpart) {
  if (!fOptions.acceptPlaceholders && !place.isInPackage && item.IsLockFile())
    fConflicts |= kConflictBeingCopied;
  if (item.IsSymbolicLink()) fConflicts |= kConflictSymlinks;
  if (fOptions.reportDataless && item.IsDataless()) fConflicts |= kConflictDataless;
  CheckRights(item, place.isSource);
  if (fCanMerge) CheckMerge(item, place, size, counterpart);
}

void TCopyChecks::CheckRights(TQkURLInfo& item, bool isSource) {
  if (!item.IsReadable() || (item.IsDirectory() && !item.IsExecutable()))
    fConflicts |= kConflictNeedsAuthentication;
  if (!IsOwnItem(item)) fConflicts |= kNeedsOwnerRights;
  if (fOptions.checkSourceWritable && fSource->IsLocalVolume()) {
    // Removing a file takes no right on the file, only on its folder.
    bool isWritable = !item.IsDirectory() || item.IsWritable();
    TQkURLInfo::Ptr parent;
    if (isSource && item.GetParent(parent) == kStatusOK && parent)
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

void TCopyChecks::CheckMerge(TQkURLInfo& item, Place place, int64_t size,
                             const TQkURLInfo::Ptr& counterpart) {
  if (place.isSource && counterpart) {
    QkAbsoluteTime checkpoint = 0;
    if (counterpart->IsSuspendedCopyOfSource(fSource, checkpoint)) fCheckpoint = checkpoint;
  }
  if (!counterpart) {
    AddUpToLimit(fMerge.physicalDelta, size);
    if (place.isInPackage || !item.IsVisible()) return;
    ++fMerge.sourceItemsNotInDestinationCount;
    if (fMerge.firstSourceConflictPath.IsEmpty()) fMerge.firstSourceConflictPath = item.Path();
    return;
  }
  fCanMerge = item.IsDirectory() == counterpart->IsDirectory() && !counterpart->IsDataless();
  if (!fCanMerge || !item.IsVisible()) return;
  if (item.IsDirectory() && !item.IsPackage()) {
    ++fMerge.matchedFilesCount;
    return;
  }
  const int64_t present =
      std::max<int64_t>(counterpart->GetNumericalProperty(kQkURLFileSizeKey), 0) +
      std::max<int64_t>(counterpart->GetNumericalProperty(_kQkURLFileSizeOfResourceForkKey), 0);
  int order = 0;
  const bool isSame = item.CompareForMerge(counterpart, order, /*flag=*/false, fOptions.exactDates);
  const MergeMatch match = isSame      ? MergeMatch::Same
                           : order > 0 ? MergeMatch::SourceNewer
                           : order < 0 ? MergeMatch::DestinationNewer
                                       : MergeMatch::OtherMetadata;
  fMerge.AddPair(match, RemnantState(*counterpart), size, present, item.Path(),
                 counterpart->Path());
}

MergeRemnant TCopyChecks::RemnantState(const TQkURLInfo& counterpart) const {
  if (!fCheckpoint) return MergeRemnant::None;
  bool isWithinInterval = false;
  if (!counterpart.ModifiedAfterCheckPoint(*fCheckpoint, isWithinInterval))
    return MergeRemnant::BeforeCheckpoint;
  return isWithinInterval ? MergeRemnant::JustAfterCheckpoint : MergeRemnant::Later;
}

void TCopyChecks::NoteUnmatched(const TQkURLInfo& destinationItem) {
  ++fMerge.destinationItemsNotInSourceCount;
  if (fMerge.firstDestinationConflictPath.IsEmpty())
    fMerge.firstDestinationConflictPath = destinationItem.Path();
}

void TCopyChecks::Finish() {
  if (!fOptions.destination) return;
  const int64_t limit = fOptions.destination->GetNumericalProperty(kQkURLVolumeMaximumFileSizeKey);
  if (limit >= 1 && fLargestFile > limit) fConflicts |= kConflictFileTooLarge;
}
