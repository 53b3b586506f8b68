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
  OperationConflict conflicts =
      found & (kConflictMergeFull | kConflictDataless | kConflictFileTooLarge |
               kConflictKindsDiffer | OperationConflict{0x8000});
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
  const bool canContinue = AllowResumableCopy()
                               ? found.destinationNewerConflictsBytes == 0 &&
                                     found.destinationItemsNotInSourceCount == 0 && destination &&
                                     IsRemnantAt(*destination, record)
                               : found.matchedFilesBytes > 0;
  const std::lock_guard guard(fLock);
  fMerges[record.ClientRecord()] = {found, canContinue};
}

bool TOperation::CopyMergeRecord(const OperationRecord* record, NodeMergeRecord& merge) const {
  const uint64_t size = merge.size;
  merge = {};
  merge.size = size;
  const std::lock_guard guard(fLock);
  const auto found = fMerges.find(record);
  if (found == fMerges.end()) return false;
  const auto& [counts, canContinue] = found->second;
  merge.sourceNewerCount = counts.sourceNewerConflictsCount;
  merge.destinationNewerCount = counts.destinationNewerConflictsCount;
  merge.destinationNewerBytes = counts.destinationNewerConflictsBytes;
  merge.onlyInSourceCount = counts.sourceItemsNotInDestinationCount;
  merge.onlyInDestinationCount = counts.destinationItemsNotInSourceCount;
  merge.matchedCount = counts.matchedFilesCount;
  merge.matchedBytes = counts.matchedFilesBytes;
  merge.otherMetadataCount = counts.diffMetaDataFilesCount;
  merge.firstSourceConflict = FileURL(counts.firstSourceConflictPath).detach();
  merge.firstDestinationConflict = FileURL(counts.firstDestinationConflictPath).detach();
  merge.canContinue = canContinue;
  return true;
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
      const auto request = service(demand);
      // It may take as long as the user thinks about it.
      if (!RunCancellably([&] { return request->Run(); }, [request] { request->Cancel(); }))
        return kStatusCancelled;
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
