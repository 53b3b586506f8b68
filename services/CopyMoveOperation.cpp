#include "services/CopyMoveOperation.h"

#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/sync/SyncOptions.h"
#include "operations/NodeDelete.h"
#include "platform/sources/ProviderDomain.h"

using namespace HelperProtocol;

namespace {

// What is to be done with the item, now that it is known where it lies and where it goes. A move
// within a volume is a rename on the disk; to another volume it is a copy, unless it was forced.
OperationType TypeOnItsVolumes(TOperationRecord& record) {
  const OperationType type = record.GetRequestedOperation();
  const bool isForced = type == kOperationForcedMove || type == kOperationPutBack;
  if (type != kOperationMove && !isForced) return type;

  const TNodePtr source = record.GetSource();
  const TNodePtr folder = record.GetResolvedDestination();
  if (source->IsVolume()) return kOperationCopy;
  const bool staysInFolder = folder == record.GetOriginalSourceParent();
  const bool staysOnVolume = TNode::NodesOnSameVolume(source, folder);
  if (!isForced) {
    if (!staysOnVolume) return kOperationCopy;
    if (staysInFolder) return kOperationRename;
    return folder->GetFSInfo()->IsDropBox() ? kOperationCopy : kOperationMove;
  }
  if (staysInFolder && type != kOperationPutBack) return kOperationRename;
  if (source->IsVirtual()) return kOperationMove;
  if (!staysOnVolume && !HasAny(record.GetOperationOptions(), kOperationToTrash)) return type;
  record.SetOperationOption(kOperationMayAuthenticate);
  return kOperationMove;
}

// Whether the volumes fit for taking an item over as it was on another machine.
bool CanMigrate(const TOperationRecord& record) {
  const TNode::Volume from = record.GetSource()->GetVolumeInfo();
  const TNode::Volume to = record.GetResolvedDestination()->GetVolumeInfo();
  return from && to && from->VRefNum() != to->VRefNum() &&
         (from->GetVolumeFormat() == kFormatUnjournaled ||
          from->GetVolumeFormat() == kVolumeFormatNative) &&
         to->GetVolumeFormat() == kVolumeFormatNative &&
         (!from->CaseSensitive() || to->CaseSensitive());
}

// Providers' failures are shown for the node that the client can do something about.
TNodePtr NodeToReport(int32_t error, const TNodePtr& node, const TNodePtr& destination) {
  if (!destination) return node;
  const TRef<YBProviderDomain*> own = node->GetYBProvider();
  const TRef<YBProviderDomain*> other = destination->GetYBProvider();
  switch (error) {
    case kStatusProviderUnreachable:
      if (!own) return other ? destination : node;
      if (own->disconnectionState() != 0) return node;
      return other && other->disconnectionState() != 0 ? destination : node;
    case kStatusProviderFull:
      return destination;
    case kStatusProviderNotAuthenticated:
      if (!own) return other ? destination : node;
      return !own->needsAuthentication() && other && other->needsAuthentication() ? destination
                                                                                  : node;
    case kStatusDataless:
      return !node->GetFSInfo()->IsDataless() && destination->GetFSInfo()->IsDataless()
                 ? destination
                 : node;
    default:
      return node;
  }
}

}  // namespace

TString TTamsketHelperCopyMoveOperation::LogOperationName(const Record& record) const {
  switch (record ? record->GetRequestedOperation() : kOperationNone) {
    case kOperationMove:
      return "MOVE";
    case kOperationCopy:
      return "COPY";
    case kOperationForcedMove:
      return "FORCEMOVE";
    case kOperationRename:
      return "RENAME";
    case kOperationDelete:
      return "DELETE_IMMEDIATELY";
    case kOperationPutBack:
      return "PUTBACK";
    default:
      return "TTamsketHelperCopyMoveOperation";
  }
}

// -- The records' types

int32_t TTamsketHelperCopyMoveOperation::TransformOperations() {
  if (const int32_t status = ValidateOperations()) return status;
  bool hasRecords = false;
  const int32_t status = ForEachRecord([&](const Record& record) {
    record->SetRequestedOperation(TypeOnItsVolumes(*record));
    if (!std::exchange(hasRecords, true)) fFirstType = record->GetRequestedOperation();
    if (record->GetRequestedOperation() == kOperationDelete) return kStatusOK;
    if (!IsMigration(*record) || CanMigrate(*record)) return kStatusOK;
    record->SetRequestedOperation(kOperationNone);
    record->SetResolution(kResolutionSkip);
    return kStatusNotSupported;
  });
  return status == kStatusOK && !hasRecords ? kStatusNoRecords : status;
}

bool TTamsketHelperCopyMoveOperation::NeedsSizeCheck() const {
  return fFirstType != kOperationMove && fFirstType != kOperationRename &&
         fFirstType != kOperationDelete;
}

bool TTamsketHelperCopyMoveOperation::NeedsAuthentication(const Record& record) const {
  return record && record->NeedsAuthentication() && CanAuthenticate(*record);
}

bool TTamsketHelperCopyMoveOperation::AllowResumableCopy() const {
  return TQkURLInfo::EnableResumableCopies() && GetRequestedOperation() != kOperationForcedMove &&
         !HasAny(Options(), kOperationKeepsOwners);
}

// -- Carrying out a record

int32_t TTamsketHelperCopyMoveOperation::PerformOperation(const Record& record) {
  const int32_t status = CarryOut(record);
  if (status != kStatusOK && !fErrorNode) fErrorNode = record->GetSource();
  return status;
}

int32_t TTamsketHelperCopyMoveOperation::CarryOut(const Record& record) {
  const OperationType type = record->GetRequestedOperation();
  if (type == kOperationDelete) return PerformDeletion(record);
  if (!record->GetSource()) return kStatusNoItem;
  if (type == kOperationRename) {
    RemovePlaceholder(record);  // it has the new name
    return PerformRename(*record);
  }
  if (!record->GetResolvedDestination()) return kStatusNoItem;

  const int32_t status = FollowResolution(record);
  if (status != kStatusOK || record->GetResolution() == kResolutionSkip) return status;
  switch (type) {
    case kOperationCopy:
    case kOperationForcedMove:
    case kOperationPutBack:
      return PerformCopyOrForceMove(record);
    case kOperationMove:
      // Only the helper merges.
      return record->GetMergeResolution() == kResolutionNone ? PerformMove(record)
                                                             : PerformCopyOrForceMove(record);
    default:
      return kStatusOK;
  }
}

int32_t TTamsketHelperCopyMoveOperation::PerformDeletion(const Record& record) {
  const TNodePtr source = record->GetSource();
  if (!source) return kStatusNoItem;
  if (source->IsVolume() || !source->GetParent()) return kStatusNoValue;
  TakeResult();
  const int32_t status = DeleteItemOfNode(source, {.operation = this,
                                                   .resolution = record->GetResolution(),
                                                   .removesStoreRecords = false,
                                                   .reportsProgress = true});
  if (status == kStatusNotDeleted) return TakeResult();  // the client was asked about what stays
  if (status == kStatusOK) record->SetTargetNode({});
  return status;
}

int32_t TTamsketHelperCopyMoveOperation::ReportErrorForNode(const Record& record, int32_t error,
                                                            const TNodePtr& node,
                                                            OperationType type) {
  TNodePtr shown = node ? node : fErrorNode;
  if (record && shown) shown = NodeToReport(error, shown, record->GetDestination());
  return TOperation::ReportErrorForNode(record, error, shown,
                                        type == kOperationNone ? GetRequestedOperation() : type);
}

void TTamsketHelperCopyMoveOperation::Cleanup(const Record& record) {
  if (record->GetRequestedOperation() == kOperationDelete) {
    const TNodePtr source = record->GetSource();
    const TNodePtr folder = record->GetOriginalSourceParent();
    if (folder && !(source && source->IsVolume()))
      folder->RecalculateFreeSpaceAndCapacity(/*force=*/true);
  } else if (const TNodePtr target = record->GetTargetNode();
             target && target->Validate() == kStatusOK) {
    target->HandleSync(kSyncByClient);
  }
}

void TTamsketHelperCopyMoveOperation::HandleMsgFromHelper(const VrelMessage& message) {
  const std::string name = message.get(kRequest);
  if (name == kChildCreateLock.reply || name == kRunCopyMove.reply) return ReplyReceived(message);
  TVKHelperOperation::HandleMsgFromHelper(message);
}
