// Moving an item on its volume, and having the helper program copy it to another.
#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/TrustMark.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "nodes/globals/GlobalNodes.h"
#include "operations/NodeMove.h"
#include "services/CopyMoveOperation.h"

using namespace HelperProtocol;

namespace {

// How the moved item is marked for the system's own protection of applications.
constexpr OperationOptions kMarksAsTrusted{0x10};
constexpr OperationOptions kUnmarksAsTrusted{0x20};

constexpr OperationResolution kResolutionOfOption100 = 14;

int64_t CopyOptionsFor(const TOperationRecord& record, OperationOptions operation, bool isMigration,
                       bool deletesLocked) {
  const OperationOptions options = record.GetOperationOptions();
  const auto either = [&](uint32_t bit) {
    return HasAny(options | operation, OperationOptions{bit});
  };
  const OperationType type = record.GetRequestedOperation();
  const bool isToLocalVolume = record.GetResolvedDestination()->IsLocalVolume();
  const std::pair<bool, MoveCopyOption> table[] = {
      {isToLocalVolume, kCopyToLocalVolume},
      {deletesLocked || HasAny(options, kOperationEmptiesLocked), kCopyDeletesLocked},
      {either(0x40), kCopyKeepsOwners},
      {either(0x200), kCopyWithOption200},
      {record.fIsLast && either(0x800), kCopyWithOption800},
      {record.GetMergeResolution() != kResolutionNone, kCopyMerges},
      {isMigration, kCopyMigrates},
      {isToLocalVolume && (type == kOperationForcedMove || type == kOperationPutBack),
       kCopyKeepsPermissions},
      {record.GetResolution() == kResolutionOfOption100, kCopyWithResolution14},
  };
  int64_t bits = 0;
  for (const auto& [applies, bit] : table)
    if (applies) bits |= bit;
  return bits;
}

// An entry of the favourites that stands for the item stands for its new place.
void AdjustIfInSidebar(const TNodePtr& source, const TNodePtr& moved) {
  const TNodePtr places = source->IsAlias() ? TNodePtr() : TNode::GetPlacesNode();
  TNodePtr entry;
  uint32_t index = 0;
  if (!places || places->FindVirtualProxyIn(source, entry, index) != kStatusOK || !entry) return;
  entry->RemoveVirtualNode();
  places->CreateNewVirtualChildProxy(moved, index, entry, /*properties=*/nullptr);
}

}  // namespace

// -- Moving on the disk

int32_t TTamsketHelperCopyMoveOperation::Move(const ItemMove& move, TString& path,
                                              bool& translocationChanged) {
  translocationChanged = false;
  const TFSInfo::Ptr item = move.node->GetFSInfo();
  if (move.node->IsFolderProtected()) return kStatusSystemRestricted;
  if (move.node->IsBackup() && !move.node->IsBackupRoot()) return kStatusInBackup;
  if (item->IsLocked()) return kStatusItemLocked;
  if (item->IsSystemRestrictionEffective() || item->IsNoUnlinkEffective())
    return kStatusSystemRestricted;
  if (!move.isApplicationWithExtensions) {
    const int32_t status = MoveAsUser(move, path, translocationChanged);
    if (!IsRefusal(status)) return status;
  }
  return MoveThroughHelper(move, path, translocationChanged);
}

int32_t TTamsketHelperCopyMoveOperation::MoveAsUser(const ItemMove& move, TString& path,
                                                    bool& translocationChanged) const {
  const int32_t status =
      move.node->GetFSInfo()->MoveAndRenameTo(*move.folder->GetFSInfo(), move.newName, path);
  if (status == kStatusOK) {
    translocationChanged = ChangeTrustMark(path, HasAny(Options(), kMarksAsTrusted),
                                           HasAny(Options(), kUnmarksAsTrusted));
    return kStatusOK;
  }
  // A part of the volume that cannot rename the item has copied it, and could not remove all of the
  // source. The helper would take the copy for somebody else's item.
  FileStatus copy;
  const bool isHalfDone =
      IsRefusal(status) && !path.IsEmpty() && Files::Status(*path.Held(), copy) == kNoError;
  return isHalfDone ? kStatusNotDeleted : status;
}

int32_t TTamsketHelperCopyMoveOperation::MoveThroughHelper(const ItemMove& move, TString& path,
                                                           bool& translocationChanged) {
  if (const int32_t status = LaunchTamsketHelper(true, true)) return status;
  VrelMessage request = ElevatedRequest(kMoveAndRename)
                            .set(kSourcePath, move.node->Path().Str())
                            .set(kDestinationPath, move.folder->Path().Str())
                            .set(kApplyDoNotTranslocate, HasAny(Options(), kMarksAsTrusted))
                            .set(kRemoveDoNotTranslocate, HasAny(Options(), kUnmarksAsTrusted))
                            .set(kMovingAppWithExtensions, move.isApplicationWithExtensions)
                            .set(kMovingToTrash, move.toTrash);
  if (move.newName) request.set(kNewName, move.newName->Str());
  VrelMessage reply;
  if (const int32_t status = SendMessageWithReplySync(request, &reply, kStatusHelperLost))
    return status;
  translocationChanged = reply.get(kTranslocationChanged);
  return TakeResultPath(reply, path);
}

// -- Moving a record's item

int32_t TTamsketHelperCopyMoveOperation::PerformMove(const Record& record) {
  const TNodePtr source = record->GetSource();
  if (!source || source->IsVirtual()) return kStatusNoItem;
  TNodeEventPtrs events;
  int32_t status = kStatusOK;
  if (!source->IsRemoved()) {
    const bool wasLocked = record->GetResolution() == kResolutionUnlock;
    if (wasLocked) {
      source->GetFSInfo()->SetIsUserLocked(false);
      record->SetResolution(kResolutionNone);
      record->SetNoConflict();
    }
    const TNodePtr folder = record->GetResolvedDestination();
    const TString name = record->TargetName();
    // What is put back may be in its folder already, under another name.
    const bool onlyChangesName = record->GetOriginalSourceParent() == folder && !name.IsEmpty() &&
                                 SlashesToColons(name) != source->Name();
    status = onlyChangesName
                 ? source->SetNameAndExtension(name, /*setExtensionHidden=*/false,
                                               /*extensionHidden=*/false, /*operation=*/nullptr)
                 : MoveItemOfNode(source, folder, *record, *this, events);
    events.SendNotifications();
    if (status == kStatusCancelled) Cancel();
    const bool isNameTaken = status == kStatusExists || status == kStatusNameHeldByPlaceholder;
    if (wasLocked && status != kStatusItemLocked && status != kStatusCancelled && !isNameTaken)
      source->GetFSInfo()->SetIsUserLocked(true);
    if (isNameTaken && HasAny(record->GetOperationOptions(), kOperationToTrash))
      status = RenameAndMove(*record);
  }
  if (status == kStatusOK) {
    if (!source->IsAlias() && TNode::IsDeferredForSymlink(source.get(), &TFSInfo::IsApplication))
      source->GetFSInfo()->XjRegister();
    UpdateStatusItemsCompletedIncrementally(1, 1);
    fMovedItems.push_back(source);
    record->SetCompletedOperation(kOperationMove);
    record->SetResolution(kResolutionSkip);  // or it would be moved again
    ReportStatus(/*force=*/false);
  }
  return CancelRequested() ? kStatusCancelled : status;
}

// -- Copying it, and maybe deleting the source

int32_t TTamsketHelperCopyMoveOperation::PerformCopyOrForceMove(const Record& record) {
  const OperationType completed = record->CompletedOperation();
  if (completed != kOperationNone && completed != kOperationSetRootMetadata) return kStatusOK;
  const TNodePtr source = record->GetSource();
  const auto [path, failure] = source->GetPath();
  if (failure) return failure;

  // Nobody brings the helper the contents that a provider still has. Of any other item nothing is
  // read here.
  const TFileCoordinationRecord claim(OperationID());
  if (CancelRequested()) return kStatusCancelled;
  int32_t status = kStatusCancelled;
  const TRef<ZvURL*> url = ZvURL::fileURL(path.Held(), source->IsContainer());
  const TRef<QkErrorRef> error = claim.Coordinator()->coordinateReadingItemAtURL(
      url.get(), ZvFileCoordinatorReadingWithoutChanges | ZvFileCoordinatorReadingDeep,
      [&](QkURLRef item) { status = RunCopy(*record, TString(item->path())); });
  return error ? TranslateQkError(error.get()) : status;
}

int32_t TTamsketHelperCopyMoveOperation::RunCopy(TOperationRecord& record, const TString& source) {
  const TNodePtr folder = record.GetResolvedDestination();
  const auto [path, failure] = folder->GetPath();
  if (failure) return failure;
  if (const int32_t status = LaunchTamsketHelper(false, true)) return status;
  // A move that merges is one that deletes what it has copied.
  const bool merges = record.GetMergeResolution() != kResolutionNone;
  const bool isPlaced = record.CompletedOperation() == kOperationSetRootMetadata;
  const OperationType type = merges && record.GetRequestedOperation() == kOperationMove
                                 ? kOperationForcedMove
                                 : record.GetRequestedOperation();
  const TString name = ActualTargetName(record);
  VrelMessage request =
      CreateMessageForHelper(isPlaced ? kSetRootMetadata.request : kRunCopyMove.request)
          .set(kSourcePath, source.Str())
          .set(kDestinationPath, path.Str())
          .set(kTargetName, name.Str())
          .set(kRequestedOperation, isPlaced ? kOperationSetRootMetadata : type);
  SetNeedsAuthentication(request, record.NeedsAuthentication() && CanAuthenticate(record));
  if (!isPlaced) {
    request
        .set(kMoveCopyOptions,
             CopyOptionsFor(record, Options(), IsMigration(record), fDeletesLocked))
        .set(kMaxFileSize, fSpaceNeeds.maxFileSize)
        .set(kStatusInterval, StatusInterval())
        .set(kMergeResolution, record.GetMergeResolution())
        .set(kProcessOptions, static_cast<uint64_t>(Options()))
        .set(kApplyDoNotTranslocate, HasAny(Options(), kMarksAsTrusted))
        .set(kLastRoot, record.fIsLast);
  }
  TakeResult();
  VrelMessage reply;
  const int32_t status = SendMessageAndWait(request, &reply);
  if (status == kStatusHelperLost) fInterrupted = &record;

  // Whatever else has gone wrong, what is whole is never removed: its source may be gone.
  const auto completed = static_cast<OperationType>(reply.get(kCompletedOperation));
  if (completed != kOperationNone) {
    record.SetCompletedOperation(completed);
    if (const TNodePtr target = record.GetTargetNode()) KeepPlaceholder(target);
  }
  if (status != kStatusOK) return status;
  if (const int32_t answered = TakeResult()) return answered;
  if (completed == kOperationForcedMove || completed == kOperationPutBack) {
    if (const TNodePtr moved = folder->FindChild(name, /*resync=*/false, /*doNotProbe=*/false))
      AdjustIfInSidebar(record.GetSource(), moved);
    TNodeEventPtrs events;
    record.GetSource()->Remove(/*removeStoreProperties=*/true, &events);
    events.SendNotifications();
  }
  return kStatusOK;
}
