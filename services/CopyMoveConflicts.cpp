// Finding out what stands in a record's way, before anything is copied. Moves within a volume are
// done here at once, when nothing does.
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/changes/RecordRoute.h"
#include "nodes/globals/GlobalNodes.h"
#include "operations/ConflictRules.h"
#include "platform/items/Placeholder.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/QuorvaneClient.h"
#include "platform/system/Class.h"
#include "services/CopyMoveOperation.h"

namespace {

using Verdict = OSQuorvaneClient::Answer;

// A hidden item that has the name is a conflict like any other.
constexpr OperationOptions kAsksAboutHidden{0x8000};

constexpr uint32_t kCopyInProgress = "bzy "_4cc;
constexpr uint32_t kLowBits = 0x1f;  // of a type's last character, which counts the copies

// What these statuses mean for a record. The client is asked about it, and the status is gone.
constexpr std::pair<int32_t, OperationConflict> kConflictOfStatus[] = {
    {kStatusNameHeldByProvider, kConflictNameTaken},
    {kStatusCloudUnavailable, kConflictNoPermission},
    {kStatusNameTooLong, kConflictNameTooLong},
    {kStatusBadFileName, kConflictBadName},
    {kStatusBadName, kConflictBadName},
    {kStatusDiskFull, kConflictFull},
};

bool IsMoveOrPutBack(OperationType type) {
  return type == kOperationMove || type == kOperationPutBack;
}

bool IsBeingCopied(const TNode& node) {
  const uint32_t type = node.GetFSInfo()->GetType();
  return type == TQkURLInfo::kLockFileType || (type & ~kLowBits) == (kCopyInProgress & ~kLowBits);
}

bool IsDocumentsContainer(QkURLRef url) {
  if (OstrelDriveYBFSEnabled() || !ZvClassFromString("QXContainer")) return false;
  const TRef<ZvDictionary*> containers = QXContainer::allContainersByContainerID();
  return containers && std::ranges::any_of(*containers, [&](const auto& entry) {
           const TRef<ZvURL*> documents =
               static_cast<const QXContainer*>(entry.second.get())->documentsURL();
           return documents && documents->isEqual(url);
         });
}

}  // namespace

// -- Names and places

TString TTamsketHelperCopyMoveOperation::ActualTargetName(const TOperationRecord& record) const {
  TString name = record.TargetName();
  if (const TNodePtr source = record.GetSource(); name.IsEmpty() && source) {
    const TFSInfo::Ptr item = source->GetFSInfo();
    const bool isLibrary =
        OstrelDriveYBFSEnabled() ? item->IsAppLibrary() : IsDocumentsContainer(item->QkURL().get());
    if (isLibrary) name = source->DisplayName();
  }
  return name.IsEmpty() ? TOperation::ActualTargetName(record) : SlashesToColons(name);
}

int32_t LookAtPlace(const TNodePtr& source, const TNodePtr& folder, const TString& name,
                    PlaceOfRecord& place) {
  // Where the disk does not let the user look, the graph has to do.
  place.isInSameFolder = source->GetParent() == folder;
  if (folder == source || folder->IsChildOf(source)) place.overlap = Overlap::LiesInsideSource;

  ReachedItem item;
  TQkURLInfo destination;
  OpenFile held;
  if (const int32_t status = ReachItemOf(*source->GetFSInfo(), item)) return status;
  if (const int32_t status = BindToItemOf(*folder->GetFSInfo(), destination)) return status;
  if (const int32_t status = destination.ReachAsFolder(held)) return status;
  FileStatus from, to;
  if (item.folder && Files::Status(item.folder.descriptor(), from) == kNoError &&
      Files::Status(held.descriptor(), to) == kNoError)
    place.isInSameFolder = from.IsSameItem(to);
  return TranslatePOSIXError(
      FindOverlap(item, held.descriptor(), name.Str(), place.overlap, place.existing),
      destination.PathAsCStr());
}

TNodePtr FindConflictingItem(const TNodePtr& folder, const TNodePtr& source, const TString& name) {
  const TNodePtr child = folder->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  if (child || OstrelDriveYBFSEnabled() || !qx_isInSyncedLocation(folder->QkURL().get()))
    return child;
  // The name may be that of an item whose placeholder is there, or the other way round.
  TString other = source->GetFSInfo()->LogicalName();
  if (!_QkURLIsPromiseName(name.Held())) {
    const TRef<ZvURL*> item = ZvURL::fileURL(AppendPath(folder->Path(), name).Held(), false);
    const TRef<ZvURL*> placeholder = _QkURLPromiseCopyPhysicalURL(item.get());
    if (!placeholder) return {};
    other = TString(placeholder->lastPathComponent());
  }
  return folder->FindChild(other, /*resync=*/false, /*doNotProbe=*/false);
}

// -- One record

int32_t TTamsketHelperCopyMoveOperation::ResolveConflict(const Record& record) {
  const OperationType type = record->GetRequestedOperation();
  if (type == kOperationDelete) return ResolveDeletion(*record);
  const TNodePtr source = record->GetSource();
  const TNodePtr folder = record->GetResolvedDestination();
  if (!source || !folder) return kStatusNoValue;
  record->SetTargetNode({});
  CheckPermissions(*record);
  if (source->GetFSInfo()->Has(RecordFlag::kMountTrigger)) return kStatusAccessDenied;
  if (type == kOperationCopy && HasAny(Options(), kOperationKeepsOwners)) {
    if (RightsCanBeHad(*record))
      record->SetNeedsAuthentication(true);
    else
      AddConflict(*record, kConflictNoPermission);
  }
  if (const int32_t status = AskRulesForApplications(*record)) return status;

  if (HasAny(Options(), kOperationNamesByProperty) && record->GetPropertyList())
    record->SetTargetName(NameInProperties(*record));

  PlaceOfRecord place;
  int32_t status = LookAtPlace(source, folder, ActualTargetName(*record), place);
  if (status == kStatusNotFound) {  // the source or the folder is gone, or another has its place
    record->SetResolution(kResolutionSkip);
    return status;
  }
  const bool isInSameFolder =
      place.isInSameFolder ||
      (TGlobalNodes::IsSystemApplicationsNode(record->GetOriginalSourceParent()) &&
       TGlobalNodes::IsApplicationsNode(folder));
  if (isInSameFolder && GetRequestedOperation() != kOperationPutBack &&
      !HasAny(Options(), kOperationNamesByProperty))
    return ResolveSameFolder(*record);

  const bool isInside = place.overlap == Overlap::LiesInsideSource;
  if (IsMoveOrPutBack(type) && IsBeingCopied(*source))
    AddConflict(*record, kConflictItselfBeingCopied);
  status = IsMoveOrPutBack(type) && isInside ? kStatusInsideItself : TakePlace(record);
  if (isInside) AddConflict(*record, kConflictInsideItself);
  // The folder around the item is in use on account of this very record.
  if (status == kStatusBeingOperatedOn && place.overlap == Overlap::HoldsSource)
    status = kStatusExists;
  UpdateStatusCurrentItem(source->Name());
  ReportStatus(/*force=*/false);
  if (status != kStatusOK) status = ConflictFrom(*record, status);
  if (status != kStatusOK) record->SetResolution(kResolutionSkip);
  return status == kStatusOK && CancelRequested() ? kStatusCancelled : status;
}

// The item is there already. Only its name may change.
int32_t TTamsketHelperCopyMoveOperation::ResolveSameFolder(TOperationRecord& record) {
  int32_t status = kStatusOK;
  if (record.GetRequestedOperation() == kOperationRename) {
    status = PerformRename(record);
    record.SetTargetNode(record.GetSource());
    record.SetResolution(kResolutionSkip);  // or it would be done again
  } else {
    AddConflict(record, kConflictSameFolder);
  }
  return status == kStatusOK && CancelRequested() ? kStatusCancelled : status;
}

// Moves the item at once, or reserves its name.
int32_t TTamsketHelperCopyMoveOperation::TakePlace(const Record& record) {
  if (!Files::IsItemName(ActualTargetName(*record).Utf8())) return kStatusBadFileName;
  if (record->GetRequestedOperation() != kOperationMove) return CreateLockItem(*record);
  return record->GetConflict() == kConflictNone ? PerformMove(record) : kStatusOK;
}

int32_t TTamsketHelperCopyMoveOperation::ResolveDeletion(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  if (source && source->IsAppWithKEXTS()) {
    const Verdict verdict = OSQuorvaneClient::shouldDeleteAppAtURL(source->QkURL().get());
    if (verdict == Verdict::Refused) return kStatusSystemRestricted;
    if (verdict == Verdict::AskTheUser) AddConflict(record, kConflictChangesApplication);
  }
  record.SetNeedsAuthentication(false);
  return kStatusOK;
}

int32_t TTamsketHelperCopyMoveOperation::AskRulesForApplications(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  const OperationType type = record.GetRequestedOperation();
  if (!source->IsAppWithKEXTS()) return kStatusOK;
  const TRef<QkURLRef> application = source->QkURL();
  Verdict verdict = Verdict::Allowed;
  if (HasAny(record.GetOperationOptions(), kOperationToTrash)) {
    verdict = OSQuorvaneClient::shouldDeleteAppAtURL(application.get());
  } else if (type == kOperationMove || type == kOperationForcedMove) {
    const TString path = AppendPath(record.GetResolvedDestination()->Path(), source->Name());
    verdict = OSQuorvaneClient::shouldMoveAppAtURL(
        application.get(), ZvURL::fileURL(path.Held(), source->IsContainer()).get());
  }
  if (verdict == Verdict::AskTheUser) AddConflict(record, kConflictChangesApplication);
  return verdict == Verdict::Refused ? kStatusSystemRestricted : kStatusOK;
}

// -- Rights

// Whether the user can get what he lacks, by authenticating.
bool TTamsketHelperCopyMoveOperation::RightsCanBeHad(const TOperationRecord& record) const {
  return HasAny(record.GetOperationOptions(), kOperationMayAuthenticate) &&
         CanAuthenticate(record) && record.GetSource()->IsLocalVolume();
}

void TTamsketHelperCopyMoveOperation::CheckPermissions(TOperationRecord& record) {
  const TNodePtr source = record.GetSource();
  const OperationType type = record.GetRequestedOperation();
  const bool leaves = LeavesItsPlace(type);
  const bool isFolderReadOnly = record.GetResolvedDestination()->VolumeIsReadOnly();
  if (leaves && source->VolumeIsReadOnly()) return AddConflict(record, kConflictSourceReadOnly);
  if (isFolderReadOnly && (leaves || type == kOperationCopy))
    return AddConflict(record, kConflictLocked);

  Permissions rights = 0;
  if (leaves) rights = kPermissionMove;
  if (type == kOperationCopy) rights = kPermissionRead;
  if (rights == 0) return AddConflict(record, kConflictNoPermission);
  if (source->GetPermissions(rights) != kStatusOK || rights != 0) return;
  const bool canAuthenticate = HasAny(record.GetOperationOptions(), kOperationMayAuthenticate) ||
                               (CanAuthenticate(record) && source->IsLocalVolume());
  if (!canAuthenticate) return AddConflict(record, kConflictNoPermission);
  record.SetNeedsAuthentication(true);
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Default,
               "Permissions on source item require authentication %{public}@",
               SanitizedPath(source->Path()));
  }
}

// -- From a status to a conflict

int32_t TTamsketHelperCopyMoveOperation::ConflictFrom(TOperationRecord& record, int32_t status) {
  if (status == kStatusNameHeldByPlaceholder || status == kStatusExists)
    return ResolveNameCollision(record, status);
  if (IsRefusal(status)) {
    if (RightsCanBeHad(record))
      record.SetNeedsAuthentication(true);
    else
      AddConflict(record, kConflictNoPermission);
    return kStatusOK;
  }
  if (status == kStatusItemLocked) {
    Permissions rights = kPermissionChangeLock;
    if (record.GetSource()->GetPermissions(rights) != kStatusOK || rights == 0) return status;
    AddConflict(record, kConflictSourceLocked);
    record.SetResolution(kResolutionNone);
    return kStatusOK;
  }
  for (const auto& [known, conflict] : kConflictOfStatus) {
    if (status != known) continue;
    AddConflict(record, conflict);
    return kStatusOK;
  }
  return status;
}

int32_t TTamsketHelperCopyMoveOperation::ResolveNameCollision(TOperationRecord& record,
                                                              int32_t status) {
  const TNodePtr source = record.GetSource();
  const TNodePtr folder = record.GetResolvedDestination();
  const TString name = ActualTargetName(record);
  const TNodePtr existing = folder->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  const bool isHeldByPlaceholder = status == kStatusNameHeldByPlaceholder;
  if (!existing) {
    if (!isHeldByPlaceholder) return status;
    AddConflict(record, kConflictNameTaken);
    return kStatusOK;
  }
  if (!existing->IsVisible() && !source->IsBackup() && !HasAny(Options(), kAsksAboutHidden))
    return kStatusNameHeldByHidden;

  const bool hasExactName = isHeldByPlaceholder || existing->Name() == name;
  const TNode::Volume from = source->GetVolumeInfo();
  const TNode::Volume to = folder->GetVolumeInfo();
  if (!hasExactName && from && from->CaseSensitive() && to && !to->CaseSensitive()) {
    AddConflict(record, kConflictNameCase);
    return kStatusOK;
  }
  return ResolveExisting(record, existing, hasExactName);
}

int32_t TTamsketHelperCopyMoveOperation::ResolveExisting(TOperationRecord& record,
                                                         const TNodePtr& existing,
                                                         bool hasExactName) {
  const TNodePtr source = record.GetSource();
  const bool isSameKind =
      source->IsContainer() == existing->IsContainer() && source->IsAlias() == existing->IsAlias();
  if (existing->IsContainer() &&
      (existing->IsFolderProtected() || existing->GetFSInfo()->IsSystemRestrictionEffective())) {
    if (!source->IsBackup() || !record.GetResolvedDestination()->IsInHome())
      return kStatusSystemRestricted;
    AddConflict(record, kConflictProtectedFolder);
  }
  PlaceOfRecord place;
  LookAtPlace(source, record.GetResolvedDestination(), existing->Name(), place);
  record.fInTheWay = place.existing;
  if (place.overlap == Overlap::HoldsSource) {
    AddConflict(record, kConflictHoldsSource);
    return kStatusOK;
  }

  const auto sourceItem = std::make_shared<TQkURLInfo>();
  const auto existingItem = std::make_shared<TQkURLInfo>();
  if (const int32_t status = BindToItemOf(*source->GetFSInfo(), *sourceItem)) return status;
  if (const int32_t status = BindToItemOf(*existing->GetFSInfo(), *existingItem)) return status;
  QkAbsoluteTime checkpoint = 0;
  const bool moves = record.GetRequestedOperation() == kOperationMove ||
                     record.GetRequestedOperation() == kOperationForcedMove;
  // The item may be what an interrupted copy of the other has left. The other way round, the copy
  // can go on, which is what merging does.
  const bool isRemnantOfExisting =
      isSameKind && existing->IsContainer() && hasExactName &&
      (moves || !existingItem->IsSuspendedCopyOfSource(sourceItem, checkpoint)) &&
      sourceItem->IsSuspendedCopyOfSource(existingItem, checkpoint);
  const bool isPlaceholder = existingItem->IsLockFile();
  if (existing->IsInUse() && (isRemnantOfExisting || isPlaceholder)) {
    AddConflict(record, isPlaceholder ? kConflictNameTakenByCopy : kConflictSameFolder);
    return kStatusOK;
  }
  if (isRemnantOfExisting) {
    AddConflict(record, kConflictSameFolder);
    return kStatusOK;
  }

  if (source->IsBackup()) {
    if (!HasAny(record.GetConflict(), kConflictProtectedFolder))
      AddConflict(record, kConflictRestoredNameTaken);
    return kStatusOK;
  }
  AddConflict(record, isSameKind ? kConflictNameTaken : kConflictKindsDiffer);
  if (existing->IsAppWithKEXTS()) {
    const Verdict verdict =
        OSQuorvaneClient::shouldReplaceAppAtURL(existing->QkURL().get(), source->QkURL().get());
    if (verdict == Verdict::Refused) return kStatusSystemRestricted;
    if (verdict == Verdict::AskTheUser) AddConflict(record, kConflictChangesApplication);
  }
  if (existing->GetFSInfo()->IsLocked()) AddConflict(record, kConflictLocked);
  return kStatusOK;
}
