// The steps of an operation's run, in their order.
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/Helper.h"
#include "operations/ConflictRules.h"
#include "operations/Operation.h"

// -- Before the locks

int32_t TOperation::StartSubOperations() {
  // The helper is needed only for authentication. If there is none then, the run ends with
  // kStatusAccessDenied; otherwise the result of connecting decides.
  if (!NeedsAuthentication(nullptr)) return kStatusOK;
  IHelper* const helper = Helper();
  return helper ? helper->Connect() : kStatusAccessDenied;
}

// Goes over the records twice. The first pass finds the sources, which the flush needs to learn
// their volumes; Validate then judges the items after the flush. A record that fails is set to
// skip, so that later steps pass it over.
int32_t TOperation::ValidateOperations() {
  ForEachRecord([this](const Record& record) {
    if (CancelRequested()) return kStatusCancelled;  // following an alias may take its time
    record->SetSourceQXFlagsIfNeeded();              // which tell a shared document
    record->FindSource();
    return kStatusOK;
  });
  FlushVolumes(&TOperationRecord::GetSource, /*force=*/true);  // the items' records go along
  return ForEachRecord([this](const Record& record) {
    const int32_t status = Validate(record);
    if (status != kStatusOK) record->SetResolution(kResolutionSkip);
    return status;
  });
}

int32_t TOperation::Validate(const Record& record) {
  record->SetTargetNameIfNeeded(UniqueName());

  const TNodePtr source = record->GetSource();
  if (!source) return kStatusNoItem;
  // Tags are judged before the general refusal of virtual nodes, so that an operation for tags can
  // have them as sources.
  if (source->VirtualType() == FSInfoVirtualType::Tag)
    return IsForTags(record->GetRequestedOperation()) ? kStatusOK : kStatusNoItem;
  if (source->IsVirtual()) return kStatusNoItem;

  record->SetOriginalSourceParent(source->GetParent());
  return CheckDestination(record);
}

// -- Locks

int32_t TOperation::AcquireSourceLock(const Record& record) {
  return fLocks.AcquireWriteLock(record->GetSource());
}

// A lock that fails for one record need not end the run. The client is asked, and if the answer
// comes back as kStatusOK the record is skipped as busy and the next one is tried. Any other
// answer becomes kStatusReported, which tells the caller that the client has already heard of it.
// Statuses that are already reported or cancelled pass through without a question.
int32_t TOperation::AcquireSourceLocks() {
  return ForEachRequestedRecord([this](const Record& record) {
    if (CancelRequested()) return kStatusCancelled;
    const int32_t status = AcquireSourceLock(record);
    if (status == kStatusOK || status == kStatusReported || status == kStatusCancelled)
      return status;
    const int32_t shown = status == kStatusLockRefused ? kStatusSourceBusy : status;
    const int32_t answer = ReportErrorForNode(record, shown, record->GetSource(), kOperationNone);
    if (answer != kStatusOK) return kStatusReported;
    record->SkipAsBusy();
    return kStatusOK;
  });
}

void TOperation::ForgetBusySources() {
  ForEachRecord([](const Record& record) {
    record->ForgetThatItWasBusy();
    return kStatusOK;
  });
}

// The locks go first, then the lock files of the records that have a target. A throw for one
// record does not stop the loop, but turns the result into kStatusNoOperation.
int32_t TOperation::ReleaseLocks() {
  fLocks.ReleaseLocks();
  int32_t failure = kStatusOK;
  ForEachRequestedRecord([&](const Record& record) {
    try {
      if (record->GetTargetNode()) DeleteLockFilesIfNeeded(record);
    } catch (...) {  // those of the others are to go as well
      failure = kStatusNoOperation;
    }
    return kStatusOK;
  });
  return failure;
}

// -- The run

int32_t TOperation::Perform() {
  // The first step with a status other than zero ends the run, which relies on kStatusOK being 0.
  // Size is checked before ReportConflicts so that a lack of space goes into the same question as
  // the other conflicts. The flush and the last status report follow ProcessSelection even when it
  // has failed.
  if (const int32_t status = ResolveConflicts()) return status;
  if (const int32_t status = TransformDestinationLocks()) return status;
  if (const int32_t status = NeedsSizeCheck() ? CheckSize() : kStatusOK) return status;

  UpdateStatusStage(kStageConflicts);
  if (const int32_t status = ReportConflicts()) return status;
  ReportStatus(/*force=*/true);

  UpdateStatusStage(kStagePerforming);
  if (fTimer) fTimer->LogPreflightEnded();
  const int32_t status = ProcessSelection();
  FlushVolumes(&TOperationRecord::GetDestination, /*force=*/false);
  ReportStatus(/*force=*/true);
  return status;
}

int32_t TOperation::ResolveConflicts() {
  if (!YBResolveConflics()) {
    Cancel();
    return kStatusCancelled;
  }
  return ForEachRequestedRecord([this](const Record& record) {
    if (CancelRequested() || record->GetResolution() == kResolutionCancel) return kStatusCancelled;
    if (record->GetResolution() == kResolutionSkip) return kStatusOK;
    const int32_t status = ResolveConflict(record);
    if (status == kStatusOK) return kStatusOK;
    // The locks are given up before the client is asked. The answer changes nothing: the run ends
    // as cancelled.
    ReleaseLocks();
    ReportErrorForNode(record, status, record->GetSource(), kOperationNone);
    return kStatusCancelled;
  });
}

// Clients are shown differing kinds as a taken name. For example, kConflictKindsDiffer |
// kConflictFull is recorded as kConflictNameTaken | kConflictFull.
void TOperation::AddConflict(TOperationRecord& record, OperationConflict bits) {
  if (HasAny(bits, kConflictKindsDiffer))
    bits = (bits & ~kConflictKindsDiffer) | kConflictNameTaken;
  record.SetConflict(bits);
  fHasConflicts = true;
}

// What the client's answer asks for at once. The rest is up to PerformOperation.
int32_t TOperation::FollowAnswer(const Record& record) {
  switch (record->GetResolution()) {
    case kResolutionSkip:
      RemovePlaceholder(record);
      return kStatusOK;
    case kResolutionKeepBoth:
      // Only the rename can return a failure here. An answer that does not fit the conflict is let
      // through, as ProcessSelection tests it again and ends the run.
      return IsAnswerTo(record->GetConflict(), kResolutionKeepBoth, fOptions)
                 ? ReportRenameConflict(record)
                 : kStatusOK;
    case kResolutionDeleteLocked:
      // Holds for the whole operation from here on, not just for this record.
      fDeletesLocked = true;
      return kStatusOK;
    default:
      // The destination's volume has no symlinks.
      if (const TNodePtr source = record->GetSource();
          source && source->IsSymlink() && HasAny(record->GetConflict(), kConflictSymlinks)) {
        record->SetResolution(kResolutionSkip);
        RemovePlaceholder(record);
      }
      return kStatusOK;
  }
}

// The record lets go of its target only if the deletion succeeded. Otherwise the target stays set,
// and ReleaseLocks still sees it.
void TOperation::RemovePlaceholder(const Record& record) {
  const TNodePtr placeholder = record->GetTargetNode();
  const TNodePtr folder = record->GetResolvedDestination();
  if (placeholder && folder &&
      DeleteChildLockItem(folder, *record, placeholder, /*alsoBusyFolders=*/true) == kStatusOK)
    record->SetTargetNode({});
}

// Reads one record ahead to know which is the last. With the types copy, copy, none, copy, the
// second record gets fIsLast because the next has no type, and the fourth is not reached. A
// skipped record lets the loop go on; an answer that does not fit ends it with kStatusNoValue.
int32_t TOperation::ProcessSelection() {
  UpdateStatusItemsCompleted(0, 0, /*add=*/false);
  Record next = FirstRecord();
  int32_t status = kStatusOK;
  while (next && next->GetRequestedOperation() != kOperationNone && status == kStatusOK) {
    const StAutoreleaseScope scope;
    const Record record = SetCurrentRecord(std::exchange(next, NextRecord()));
    if (CancelRequested() || record->GetResolution() == kResolutionCancel) {
      status = kStatusCancelled;
    } else if (!IsAnswerTo(record->GetConflict(), record->GetResolution(), fOptions)) {
      record->SetResolution(kResolutionSkip);
      status = kStatusNoValue;
    } else if (record->GetResolution() != kResolutionSkip) {
      record->fIsLast = !next || next->GetRequestedOperation() == kOperationNone;
      status = PerformOperation(record);
    }
  }
  SetCurrentRecord(nullptr);
  // A cancel during the last record is caught by no further pass of the loop, so it is looked for
  // here. An earlier failure takes precedence.
  return status == kStatusOK && CancelRequested() ? kStatusCancelled : status;
}

// Returns the argument and not the member, which may be read only under the lock. A null record
// means that none is being worked on.
TOperation::Record TOperation::SetCurrentRecord(Record record) {
  const std::lock_guard guard(fLock);
  fCurrentRecord = record;
  return record;
}

// Each volume once: a flush looks at every store of its volume.
void TOperation::FlushVolumes(TNodePtr (TOperationRecord::*nodeOf)() const, bool force) {
  // Records without a node, or with a virtual one, are passed over. Three records on volumes A, A
  // and B make two flushes, since the second insert of A reports nothing new.
  std::unordered_set<TNode::Volume> flushed;
  ForEachRecord([&](const Record& record) {
    const TNodePtr node = (*record.*nodeOf)();
    const TNode::Volume volume = node && !node->IsVirtual() ? node->GetVolumeInfo() : nullptr;
    if (volume && flushed.insert(volume).second) volume->Flush(force);
    return kStatusOK;
  });
}

void TOperation::CleanupAll() {
  ForEachRecord([this](const Record& record) {
    if (record->GetResolution() == kResolutionSkip) return kStatusOK;
    SetCurrentRecord(record);
    try {
      Cleanup(record);
    } catch (...) {  // the others are to be cleaned up as well
    }
    return kStatusOK;
  });
  SetCurrentRecord(nullptr);
}
