// What the client's answers to the conflicts ask for: another name, or the place of what is there.
#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/UniqueNamer.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "nodes/globals/GlobalNodes.h"
#include "operations/NodeDelete.h"
#include "operations/NodeMove.h"
#include "platform/coordination/FileCoordinator.h"
#include "platform/sources/QuorvaneClient.h"
#include "services/CopyMoveOperation.h"

TString NameInProperties(const TOperationRecord& record) {
  const std::shared_ptr<PropertyMap> properties = record.GetPropertyList();
  const auto name = properties ? properties->find(prName) : PropertyMap::iterator();
  return properties && name != properties->end() ? name->second.As<TString>().value : TString();
}

namespace {

bool IsNameTaken(const TNodePtr& folder, const TString& name) {
  const auto has = [&](const TNodePtr& place) {
    return place && place->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  };
  return (TGlobalNodes::IsApplicationsNode(folder) &&
          has(TGlobalNodes::SystemApplicationsNode())) ||
         has(folder);
}

}  // namespace

int32_t TTamsketHelperCopyMoveOperation::FollowResolution(const Record& record) {
  int32_t status = kStatusOK;
  // Clients may give all records the answer to the conflict of one. For another record there is
  // nothing to replace then but its own placeholder, or an item that nobody was asked about.
  const bool isNameTaken =
      HasAny(record->GetConflict(),
             kConflictNameTaken | kConflictRestoredNameTaken | kConflictProtectedFolder);
  switch (record->GetResolution()) {
    case kResolutionReplace:
    case kResolutionReplaceApplication:
      if (isNameTaken) status = Replace(record);
      break;
    case kResolutionRenameRestored:
      if (isNameTaken) status = HandleRenameConflictedItem(*record);
      break;
    case kResolutionResume:
    case kResolutionMergeFolders:
    case kResolutionMerge:
      if (!isNameTaken) break;
      record->SetNoConflict();
      return kStatusOK;
    default:
      return kStatusOK;
  }
  if (record->GetResolution() != kResolutionSkip) record->SetResolution(kResolutionNone);
  record->SetNoConflict();
  return status;
}

// -- Replacing

int32_t TTamsketHelperCopyMoveOperation::Replace(const Record& record) {
  const TNodePtr folder = record->GetResolvedDestination();
  const TNodePtr existing =
      FindConflictingItem(folder, record->GetSource(), ActualTargetName(*record));
  if (!existing) return kStatusOK;
  TFileCoordinationRecord claim(OperationID());
  if (CancelRequested()) return kStatusCancelled;
  if (const int32_t status =
          claim.CoordinateWriting(existing->QkURL().get(), ZvFileCoordinatorWritingForMerging))
    return status;
  return HandleOverwrite(record, existing);
}

// The record is skipped when the existing item stays, though that is no failure.
int32_t TTamsketHelperCopyMoveOperation::HandleOverwrite(const Record& record,
                                                         const TNodePtr& existing) {
  const TNodePtr source = record->GetSource();
  PlaceOfRecord place;
  int32_t status = LookAtPlace(source, record->GetResolvedDestination(), existing->Name(), place);
  if (status == kStatusOK && place.overlap == Overlap::IsSource) {
    record->SetResolution(kResolutionSkip);
    return kStatusOK;
  }
  // The client has agreed to lose one item, and no other.
  const std::optional<FileStatus>& agreed = record->fInTheWay;
  if (status == kStatusOK && place.existing && agreed && !place.existing->IsSameItem(*agreed))
    status = kStatusExists;
  if (status == kStatusOK && place.overlap == Overlap::HoldsSource) status = kStatusExists;
  // It may be, or hold, the item of another record, which maybe came here a moment ago.
  const auto isThere = [&](const TNodePtr& moved) {
    return moved == existing || moved->IsChildOf(existing);
  };
  if (status == kStatusOK && (existing->IsInUse() || std::ranges::any_of(fMovedItems, isThere)))
    status = kStatusBusy;
  if (status != kStatusOK) return status;

  if (existing->GetFSInfo()->IsBusyApplication()) {
    record->SetResolution(kResolutionSkip);
    return ReportErrorForNode(record, kStatusApplicationRuns, existing,
                              record->GetRequestedOperation()) == kStatusOK
               ? kStatusOK
               : kStatusReported;
  }
  if (record->GetResolution() == kResolutionReplaceApplication) {
    const TString path =
        AppendPath(record->GetResolvedDestination()->Path(), ActualTargetName(*record));
    const TRef<QkErrorRef> refusal = OSQuorvaneClient::willReplaceAppAtURL(
        ZvURL::fileURL(path.Held(), existing->IsContainer()).get(), source->QkURL().get());
    if (refusal) return TranslateQkError(refusal.get());
  }

  status = DeleteItemOfNode(existing, {.operation = this,
                                       .resolution = record->GetResolution(),
                                       .claimsItem = false,
                                       .deletesProtected = true});
  if (status != kStatusOK && status != kStatusNotFound) {
    ReportErrorForNode(record, status, existing, record->GetRequestedOperation());
    return kStatusReported;
  }
  return record->GetRequestedOperation() == kOperationMove || NeedsAuthentication(record)
             ? kStatusOK
             : CreateLockItem(*record);
}

// -- Other names

int32_t TTamsketHelperCopyMoveOperation::ReportRenameConflict(const Record& record) {
  int32_t status = kStatusOK;
  switch (record->GetRequestedOperation()) {
    case kOperationCopy:
    case kOperationForcedMove:
    case kOperationPutBack:
      RemovePlaceholder(record);  // when there was no conflict, it has the old name
      status = PutUnderFreeName(*record);
      break;
    case kOperationMove:
      status = RenameAndMove(*record);
      break;
    default:
      return kStatusOK;
  }
  if (status == kStatusOK) return kStatusOK;
  record->SetResolution(kResolutionSkip);
  RemovePlaceholder(record);
  return status;
}

int32_t TTamsketHelperCopyMoveOperation::PutUnderFreeName(TOperationRecord& record) {
  const TNodePtr folder = record.GetResolvedDestination();
  TUniqueNamer namer(UniqueName());
  namer.SetSeed(record.GetSource()->DisplayNameWithoutDirectionalFormatting(),
                ActualTargetName(record));
  int32_t status = kStatusExists;
  while (status == kStatusExists || status == kStatusNameHeldByPlaceholder) {
    if (CancelRequested()) return kStatusCancelled;
    TString name;
    if (const int32_t failure = namer.NextUniqueName(name)) return failure;
    if (IsNameTaken(folder, name)) continue;
    status = CreateLockItem(record, name);
    if (status == kStatusOK) record.SetTargetName(name);
  }
  return status;
}

int32_t TTamsketHelperCopyMoveOperation::RenameAndMove(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  const TString given = NameInProperties(record);
  TUniqueNamer namer(UniqueName());
  namer.SetSeed(
      given.IsEmpty() ? SlashesToColons(source->DisplayNameWithoutDirectionalFormatting()) : given,
      ActualTargetName(record));
  record.SetResolution(kResolutionKeepBoth);
  int32_t status = kStatusExists;
  TNodeEventPtrs events;
  while (status == kStatusExists) {
    TString name;
    if (status = namer.NextUniqueName(name); status != kStatusOK) break;
    record.SetTargetName(name);
    status = MoveItemOfNode(source, record.GetResolvedDestination(), record, *this, events);
  }
  events.SendNotifications();
  return status;
}

// An item that was restored from a backup gets another name than the one that is there.
int32_t TTamsketHelperCopyMoveOperation::HandleRenameConflictedItem(TOperationRecord& record) {
  const TNodePtr folder = record.GetResolvedDestination();
  if (!FindConflictingItem(folder, record.GetSource(), ActualTargetName(record))) return kStatusOK;
  const int32_t status = PutUnderFreeName(record);
  const TNodePtr placeholder = record.GetTargetNode();
  if (status != kStatusOK || record.GetRequestedOperation() != kOperationMove || !placeholder)
    return status;
  // The item itself takes the name that was found.
  const int32_t removed =
      DeleteChildLockItem(folder, record, placeholder, /*alsoBusyFolders=*/true);
  if (removed == kStatusOK) record.SetTargetNode({});
  return removed;
}

int32_t TTamsketHelperCopyMoveOperation::PerformRename(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  if (source->IsVirtual()) return kStatusOK;
  source->CopyProperties(record.GetPropertyList(), /*notify=*/true);
  const TString name = NameInProperties(record);
  int32_t status = kStatusOK;
  if (!name.IsEmpty() && SlashesToColons(name) != source->Name()) {
    status = source->SetNameAndExtension(name, /*setExtensionHidden=*/false,
                                         /*extensionHidden=*/false, /*operation=*/nullptr);
  }
  if (status == kStatusOK) record.SetCompletedOperation(kOperationRename);
  return status;
}
