// Checking where the items are to go, and keeping other operations away from them.
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/globals/GlobalNodes.h"
#include "services/CopyMoveOperation.h"

namespace {

// Any of these rights will do for a rename.
constexpr Permissions kRightsToRename = 0x7F9FDFF7;

Permissions RightsNeededAt(OperationType type) {
  switch (type) {
    case kOperationMove:
    case kOperationCopy:
    case kOperationForcedMove:
    case kOperationPutBack:
      return kPermissionAddFilesAndFolders;
    case kOperationRename:
      return kRightsToRename;
    default:
      return 0;
  }
}

}  // namespace

int32_t TTamsketHelperCopyMoveOperation::CheckDestination(const Record& record) {
  const OperationType type = record->GetRequestedOperation();
  if (type == kOperationDelete || type == kOperationNone) return kStatusOK;
  TNodePtr folder = record->GetDestination();
  if (!folder || folder->IsVirtual()) return kStatusNoItem;
  if (folder->IsAlias()) {
    if (const int32_t status =
            folder->FollowAlias(folder, /*request=*/nullptr, kMayInteract | kFollowDeeply))
      return status;
  }
  record->SetResolvedDestination(folder);
  if (folder->IsBackup()) return kStatusInBackup;
  if (!IsMigration(*record)) return kStatusOK;
  const TNode::Volume volume = record->GetSource()->GetVolumeInfo();
  return TFSVolumeInfo::VolumeSuitableAsBackupTarget(folder->QkURL().get(), folder->GetVRefNum(),
                                                     volume && volume->CaseSensitive());
}

// -- Destinations

int32_t TTamsketHelperCopyMoveOperation::AcquireDestinationLocks() {
  TNodePtr last;
  int32_t status = ForEachRequestedRecord([&](const Record& record) {
    if (record->GetRequestedOperation() == kOperationDelete) return kStatusOK;
    last = record->GetResolvedDestination();
    return last ? LockDestination(record) : kStatusNoValue;
  });
  if (const TFSInfo::Ptr folder = last ? last->GetFSInfo() : nullptr) {
    if (folder->IsLocked()) return kStatusFolderLocked;
    if (folder->IsSystemRestrictionEffective()) return kStatusSystemRestricted;
  }
  return status == kStatusLockRefused ? kStatusDestinationBusy : status;
}

int32_t TTamsketHelperCopyMoveOperation::LockDestination(const Record& record) {
  const TNodePtr folder = record->GetResolvedDestination();
  Permissions rights = RightsNeededAt(record->GetRequestedOperation());
  if (const int32_t status = folder->GetPermissions(rights)) return status;
  const bool canAuthenticate = CanAuthenticate(*record);
  if (rights != 0) {
    if (canAuthenticate) record->SetNeedsAuthentication(false);
  } else {
    const TNodePtr given = record->GetDestination();
    if (!canAuthenticate || !given || !given->IsLocalVolume() ||
        given->GetFSInfo()->IsSystemRestrictionEffective())
      return kStatusMayNotAdd;
    record->SetNeedsAuthentication(true);
  }
  if (KeepsOwners(*record)) {
    if (const int32_t status = ReportIgnoredOwners(record, folder)) return status;
  }
  return Locks().AcquireChildWriteLock(folder, /*suspendsParent=*/false);
}

int32_t TTamsketHelperCopyMoveOperation::ReportIgnoredOwners(const Record& record,
                                                             const TNodePtr& item) {
  if (!item || !item->GetFSInfo()->IsIgnoreOwnership()) return kStatusOK;
  ReportErrorForNode(record, kStatusIgnoresOwners, item->GetVolume(/*byNumber=*/false),
                     record->GetRequestedOperation());
  return kStatusIgnoresOwners;
}

// The placeholders stand, so the folders may be listed again.
int32_t TTamsketHelperCopyMoveOperation::TransformDestinationLocks() {
  return ForEachRequestedRecord([this](const Record& record) {
    if (record->GetRequestedOperation() != kOperationDelete)
      Locks().ReleaseLock(record->GetResolvedDestination());
    return kStatusOK;
  });
}

// -- Sources

int32_t TTamsketHelperCopyMoveOperation::AcquireSourceLock(const Record& record) {
  const TNodePtr source = record->GetSource();
  int32_t status = kStatusOK;
  switch (record->GetRequestedOperation()) {
    case kOperationCopy:
      status = Locks().AcquireReadLock(source);
      break;
    case kOperationDelete:
      return TOperation::AcquireSourceLock(record);
    case kOperationMove:
    case kOperationForcedMove:
    case kOperationRename:
    case kOperationPutBack:
      status = Locks().AcquireChildWriteLock(source, /*suspendsParent=*/true);
      if (status == kStatusOK && KeepsOwners(*record))
        return ReportIgnoredOwners(record, record->GetOriginalSourceParent());
      break;
    default:
      break;
  }
  const TNodePtr folder = record->GetResolvedDestination();
  return status == kStatusLockRefused && folder && folder->IsChildOf(source) ? kStatusInsideItself
                                                                             : status;
}
