// What an operation needs at its destination: sizing the records, and comparing with the space that
// is free there.
#include <algorithm>

#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "operations/ConflictRules.h"
#include "operations/FreeSpace.h"
#include "operations/Operation.h"
#include "platform/threads/Dispatch.h"

namespace {

// A move within a volume takes no space, and a copy may be done already.
bool ShouldCheckSize(const TOperationRecord& record) {
  const OperationType type = record.GetRequestedOperation();
  return type == kOperationForcedMove ||
         (type == kOperationCopy && record.CompletedOperation() != kOperationCopy);
}

bool SupportsSymlinks(const TNode& folder) {
  VolumeInfoRecord volume;
  return folder.GetFSInfo()->GetVolumeInfoRecord(volume) != kStatusOK ||
         (volume.flags & VolumeInfoRecord::kSupportsSymbolicLinks);
}

TRef<QkURLRef> FileURL(const TString& path) {
  return path.IsEmpty() ? nullptr : TRef<QkURLRef>(ZvURL::fileURL(path.Held(), false));
}

}  // namespace

void TMergeConflictRecord::Add(const TMergeCounts& found) {
  fCounts.sourceNewerCount += found.sourceNewerConflictsCount;
  fCounts.destinationNewerCount += found.destinationNewerConflictsCount;
  AddUpToLimit(fCounts.destinationNewerBytes, found.destinationNewerConflictsBytes);
  fCounts.onlyInSourceCount += found.sourceItemsNotInDestinationCount;
  fCounts.onlyInDestinationCount += found.destinationItemsNotInSourceCount;
  fCounts.matchedCount += found.matchedFilesCount;
  AddUpToLimit(fCounts.matchedBytes, found.matchedFilesBytes);
  fCounts.otherMetadataCount += found.diffMetaDataFilesCount;
  if (!fFirstSourceConflict) fFirstSourceConflict = FileURL(found.firstSourceConflictPath);
  if (!fFirstDestinationConflict)
    fFirstDestinationConflict = FileURL(found.firstDestinationConflictPath);
}

// -- One record

int32_t TOperation::CheckSize(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  const TNodePtr destination = record.GetResolvedDestination();
  if (!source) return kStatusNoItem;
  if (const int32_t status = OperationSize(source, destination, record)) {
    if (!fErrorNode) fErrorNode = source;
    return status;
  }
  record.SetSizes(fSpaceNeeds.physicalBytesTotal, fSpaceNeeds.logicalBytesTotal,
                  fSpaceNeeds.FSItemsTotal);

  const OperationConflict found = std::exchange(fSpaceNeeds.conflicts, kConflictNone);
  const TMergeCounts merge = std::exchange(fSpaceNeeds.merge, {});
  AddUpToLimit(fMergeNeeds, merge.physicalDelta);
  OperationConflict conflicts = found & (kConflictMergeFull | kConflictDataless |
                                         kConflictFileTooLarge | OperationConflict{0x8000});
  if (HasAny(found, kConflictKindsDiffer)) conflicts |= kConflictNameTaken;
  if (destination) {
    conflicts |= found & (kConflictBeingCopied | kConflictLocked);
    if (HasAny(found, kConflictSymlinks) && !SupportsSymlinks(*destination))
      conflicts |= kConflictSymlinks;
  }
  if (conflicts != kConflictNone) AddConflict(record, conflicts);
  if (HasAny(found, kConflictNameTaken | kConflictRestoredNameTaken) && merge != TMergeCounts())
    NoteMerge(record, destination, merge);
  if (HasAny(found, kConflictNeedsAuthentication)) NoteAuthentication(record, *source);
  return kStatusOK;
}

void TOperation::NoteAuthentication(TOperationRecord& record, const TNode& source) {
  const bool helps = CanAuthenticate(record) && source.IsLocalVolume();
  if (!helps && !HasAny(record.GetConflict(), kConflictNoPermission))
    return AddConflict(record, kConflictNoPermission);
  if (HasAny(record.GetConflict(), kConflictNeedsAuthentication)) return;
  AddConflict(record, kConflictNeedsAuthentication);
  record.SetNeedsAuthentication(true);
}

void TOperation::NoteMerge(const TOperationRecord& record, const TNodePtr& destination,
                           const TMergeCounts& found) {
  // Asks the disk, so not under the lock.
  const bool isRemnant = AllowResumableCopy() && destination && IsRemnantAt(*destination, record);

  const std::lock_guard guard(fLock);
  TMergeConflictRecord& merge = fMerges[record.ClientRecord()];
  merge.Add(found);
  merge.fCounts.canContinue = AllowResumableCopy()
                                  ? isRemnant && merge.fCounts.destinationNewerBytes == 0 &&
                                        merge.fCounts.onlyInDestinationCount == 0
                                  : merge.fCounts.matchedBytes > 0;
}

// Whether the folder holds what an interrupted copy of the record's source has left.
bool TOperation::IsRemnantAt(const TNode& folder, const TOperationRecord& record) const {
  const TString path = AppendPath(folder.Path(), ActualTargetName(record));
  const TRef<QkURLRef> url = FileURL(path);
  const TString source = url ? TQkURLInfo::SourcePathForResumableCopy(url.get()) : TString();
  const TNodePtr node = record.GetSource();
  return !source.IsEmpty() && node && node->Path() == source;
}

// -- All of them

int32_t TOperation::CheckSize() {
  const Record first = FirstRecord();
  if (!first || !ShouldCheckSize(*first)) return kStatusOK;
  const TNodePtr source = first->GetSource();
  const TString label = source ? source->DisplayName() : TString();
  const TNodePtr destination = first->GetResolvedDestination();
  const TNode::Volume volume = destination ? destination->GetVolumeInfo() : nullptr;

  bool clonesAll = volume && volume->Traits().fSupportsCloning;
  const auto check = [&](const Record& record) {
    if (CancelRequested()) return kStatusCancelled;
    if (record->GetResolution() == kResolutionSkip) return kStatusOK;
    const int32_t status = CheckSize(*record);
    clonesAll = clonesAll && TNode::NodesOnSameVolume(record->GetSource(), destination);
    return status;
  };
  if (const int32_t status = ForEachRequestedRecord(check)) return status;
  if (!volume || clonesAll || volume->Traits().fHasNoVolumeSizes) return kStatusOK;
  return CheckSpace(*volume, label);
}

int32_t TOperation::CheckSpace(TFSVolumeInfo& volume, const TString& label) {
  volume.RecalculateFreeSpaceAndCapacity(/*withReclaimable=*/false);
  const int64_t total = fSpaceNeeds.physicalBytesTotal;
  const int64_t afterReplacing = total - fSpaceNeeds.conflictPhysicalDelta;
  const int64_t needed = HasAny(fOptions, kOperationNamesByProperty)
                             ? afterReplacing
                             : std::max(total, afterReplacing);

  OperationConflict conflicts = kConflictNone;
  if (needed > volume.GetFreeSpace()) {
    const int64_t capacity = volume.GetCapacity();
    const bool mayFit = capacity < 0 || needed <= capacity;
    if (const FreeSpaceRequestMaker service = gFreeSpaceRequestMaker;
        service && mayFit && !volume.IsReadOnly()) {
      const bool mayAskUser = !HasAny(fOptions, kOperationWithoutUser);
      const TFreeSpaceDemand demand{volume.GetMountPoint(), static_cast<uint64_t>(needed),
                                    mayAskUser, label};
      if (!FreeSpace(service(demand))) return kStatusCancelled;
      volume.RecalculateFreeSpaceAndCapacity(/*withReclaimable=*/false);
      if (mayAskUser && needed > volume.GetFreeSpace()) return kStatusCancelled;
    }
    if (afterReplacing > volume.GetFreeSpace()) conflicts |= kConflictFullAfterReplacing;
    if (total > volume.GetFreeSpace()) conflicts |= kConflictFull;
  }
  if (fMergeNeeds > volume.GetFreeSpace()) conflicts |= kConflictMergeFull;
  if (conflicts == kConflictNone) return kStatusOK;
  return ForEachRequestedRecord([&](const Record& record) {
    AddConflict(*record, conflicts);
    return kStatusOK;
  });
}

// Waits until the request has ended, which may take as long as the user thinks about it.
bool TOperation::FreeSpace(const std::shared_ptr<IFreeSpaceRequest>& request) {
  {
    const std::lock_guard guard(fLock);
    fFreeSpaceRequest = request;
  }
  struct Outcome {
    const TRef<DispatchSemaphore*> end = DispatchSemaphore::make(0);
    std::atomic<bool> hasFailed = false;
  };
  const auto outcome = std::make_shared<Outcome>();
  request->Begin([outcome](int status) {
    const bool hasFailed = status == 6 || status == 7;
    const bool hasEnded = status == 1 || status == 4 || status == 5 || status == 8;
    if (hasFailed) outcome->hasFailed = true;
    if (hasEnded || hasFailed) outcome->end->signal();
  });
  if (CancelRequested()) request->Cancel();  // it may have come too early for Cancel to see
  outcome->end->wait();
  const std::lock_guard guard(fLock);
  fFreeSpaceRequest = nullptr;
  return !outcome->hasFailed;
}
