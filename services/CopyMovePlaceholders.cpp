// Placeholders: the items that reserve a name at the destination, and show what is coming.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "fsinfo/changes/RecordRoute.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/files/FolderReader.h"
#include "services/CopyMoveOperation.h"

using namespace HelperProtocol;

namespace {

// Says to the helper that the source will go.
constexpr OperationOptions kSourceWillMove{0x4000};

// Answers for what is on the disk now: a file holds something from its first byte, a folder from
// its first entry. An item that cannot be reached, opened or read answers false, as an empty one
// does, and the caller then goes on to delete it.
bool HoldsSomething(const TFSInfo& placeholder) {
  ReachedItem item;
  if (ReachItemOf(placeholder, item) != kStatusOK) return false;
  if (item.status.kind != ItemKind::Folder) return item.status.size > 0;
  OpenFile folder;
  std::vector<FolderEntry> entries;
  return Files::OpenFolder(item.place(), Files::Links::RefuseLast, folder) == kNoError &&
         Files::ReadFolder(folder.descriptor(), entries) == kNoError && !entries.empty();
}

}  // namespace

// -- Putting one there

int32_t TTamsketHelperCopyMoveOperation::CreateLockItem(TOperationRecord& record) {
  // A drop box still reports success, but its record gets no target node here.
  if (record.GetResolvedDestination()->GetFSInfo()->IsDropBox()) return kStatusOK;
  return CreateLockItem(record, ActualTargetName(record));
}

int32_t TTamsketHelperCopyMoveOperation::CreateLockItem(TOperationRecord& record,
                                                        const TString& name) {
  TNodePtr placeholder;
  if (const int32_t status = CreateNewChildLockItem(record.GetResolvedDestination(), record, name,
                                                    record.GetSource(), placeholder))
    return status;
  // Set before the lock is asked for, so that a placeholder whose lock fails is still known to the
  // record and can be taken away by DeleteLockFilesIfNeeded.
  record.SetTargetNode(placeholder);
  return Locks().AcquireWriteLock(placeholder);
}

// The name is claimed through file coordination, and the helper creates the item within that
// claim. The child is set only on success; isFinished tells that the helper's item is a clone,
// which needs no copying of contents any more.
int32_t TTamsketHelperCopyMoveOperation::CreateNewLockItem(TOperationRecord& record,
                                                           const TString& name,
                                                           const TNodePtr& folder, TNodePtr& child,
                                                           bool& isFinished) {
  isFinished = false;
  if (folder->IsVirtual()) return kStatusNoItem;
  const TRef<ZvURL*> place =
      ZvURL::fileURL(ChildPath(folder->Path(), name).Held(), /*isDirectory=*/false);
  if (!place) return kStatusBadFileName;

  TFSInfo::Ptr item;
  // Holds if the coordinator returns without an error and without having run the block. The empty
  // item is then never made into a node.
  int32_t status = kStatusCancelled;
  const TFileCoordinationRecord claim(OperationID());
  if (CancelRequested()) return kStatusCancelled;
  const TRef<QkErrorRef> error = claim.Coordinator()->coordinateWritingItemAtURL(
      place.get(), 0,
      [&](QkURLRef) { status = AskForPlaceholder(record, name, folder, item, isFinished); });
  // An error of the coordination itself takes the place of whatever status the block has left.
  if (error) {
    status = TranslateQkError(error.get());
    if (status == kStatusIOError && folder->GetFSInfo()->IsDataless() && folder->GetYBItem())
      status = kStatusDataless;
  }
  if (status != kStatusOK) return status;
  // A clone counts as done up to its root's metadata, so it is not marked incomplete below; any
  // other placeholder is.
  if (isFinished) record.SetCompletedOperation(kOperationSetRootMetadata);
  child = TNode::CreateNode(folder, item);
  if (!isFinished) child->SetIsIncomplete(true);
  return kStatusOK;
}

// Asks with the user's own rights first and a second time with authentication, but only after a
// refusal. Both attempts use the same request, since ChildCreateLock changes a copy of it.
int32_t TTamsketHelperCopyMoveOperation::AskForPlaceholder(TOperationRecord& record,
                                                           const TString& name,
                                                           const TNodePtr& folder,
                                                           TFSInfo::Ptr& item, bool& isClone) {
  // The type of the whole operation decides here, not that of the record. With options 0x1, a move
  // sends 0x4001 and a copy sends 0x1.
  const OperationOptions options =
      LeavesItsPlace(GetRequestedOperation()) ? Options() | kSourceWillMove : Options();
  const VrelMessage request = CreateMessageForHelper(kChildCreateLock.request)
                                  .set(kParentPath, folder->Path().Str())
                                  .set(kSourcePath, record.GetSource()->Path().Str())
                                  .set(kNewName, name.Str())
                                  .set(kProcessOptions, static_cast<uint64_t>(options));
  TString path;
  int32_t status = ChildCreateLock(request, /*needsAuthentication=*/false, path, isClone);
  // Where the system restriction is effective the refusal stands, and nobody is asked to
  // authenticate.
  if (IsRefusal(status) && !folder->GetFSInfo()->IsSystemRestrictionEffective()) {
    status = ChildCreateLock(request, /*needsAuthentication=*/true, path, isClone);
    // Noted for the record even if the second attempt fails too.
    record.SetNeedsAuthentication(true);
  }
  if (status != kStatusOK) return status;
  item = std::make_shared<TFSInfo>();
  // Made from the path in the reply, not from the name that was asked for.
  return item->Initialize(path.Str().c_str());
}

int32_t TTamsketHelperCopyMoveOperation::ChildCreateLock(const VrelMessage& request,
                                                         bool needsAuthentication, TString& path,
                                                         bool& isClone) {
  if (const int32_t status = LaunchTamsketHelper(false, AllowResumableCopy())) return status;
  VrelMessage asked = request;
  SetNeedsAuthentication(asked, needsAuthentication);
  VrelMessage reply;
  // On failure neither the path nor isClone is touched.
  if (const int32_t status = SendMessageAndWait(asked, &reply)) return status;
  isClone = reply.get(kResultIsClone);
  return TakeResultPath(reply, path);
}

// -- Taking it away again

int32_t TTamsketHelperCopyMoveOperation::DeleteLockItem(TOperationRecord& record,
                                                        const TNodePtr& folder,
                                                        const TNodePtr& child) {
  if (folder->IsVirtual()) return kStatusNoItem;
  // The test that follows needs the present state: an item that is no placeholder any more must
  // not be deleted.
  child->HandleSync(kRefreshRecord);
  if (!child->LowLevelIsLockFile()) return kStatusNoItem;
  const TFSInfo::Ptr item = child->GetFSInfo();
  // What a resumable copy has brought so far is kept for its continuation. Only the incomplete
  // state is reset, and kStatusNoItem tells the caller that nothing was removed.
  if (AllowResumableCopy() && item->IsContainer() && item->Has(RecordFlag::kResumableCopyTarget)) {
    item->ResetContainerIncompleteState();
    return kStatusNoItem;
  }
  // Users see it, and may have saved something there. The helper looks too, but one that was
  // started after another's loss does not know what that has made.
  if (fInterrupted != &record && HoldsSomething(*item)) return kStatusBusy;
  if (IsConnected()) return DeletePath(child->Path(), /*deleteLocked=*/true, /*deleteBusy=*/true);
  // Only the helper that has made it, and is gone, knew what in a folder is the user's.
  return item->Delete(/*deleteLocked=*/true, /*deleteBusy=*/true);
}

void TTamsketHelperCopyMoveOperation::DeleteLockFilesIfNeeded(const Record& record) {
  const TNodePtr target = record->GetTargetNode();
  const TNodePtr source = record->GetSource();
  const TNodePtr folder = record->GetResolvedDestination();
  // A target that is the source itself is no placeholder, and after a completed forced move it is
  // the item that has arrived.
  if (!target || target == source || !folder ||
      record->CompletedOperation() == kOperationForcedMove)
    return;
  if (target->Validate() != kStatusOK) return record->SetTargetNode({});  // the copy was cancelled
  const OperationType type = record->GetRequestedOperation();
  // Of a folder that holds something already, the part that was copied stays.
  bool isWithoutContents = false;
  if (source && source->Validate() == kStatusOK) {
    const bool isPackage = TNode::IsDeferredForSymlink(source.get(), &TFSInfo::IsPackage);
    // A count of zero may only mean that the children were not read yet, so they are read before
    // the count is relied on.
    if (type == kOperationCopy && source->IsContainer() && target->LowLevelIsLockFile() &&
        target->GetChildrenCount() == 0)
      target->HandleSync(kSyncPopulate);
    // A package counts as without contents however much of it was copied: with three children
    // copied, a plain folder gives false and a package true. If the source is gone the flag stays
    // false.
    isWithoutContents = isPackage || (source->IsContainer() && target->GetChildrenCount() == 0);
  }
  const bool alsoBusyFolders =
      LeavesItsPlace(type) || (type == kOperationCopy && isWithoutContents);
  if (DeleteChildLockItem(folder, *record, target, alsoBusyFolders) == kStatusOK) {
    // The record must not go on naming an item that no longer exists.
    record->SetTargetNode({});
    return;
  }
  // It shows another icon now.
  if (target->GetFSInfo()->Has(RecordFlag::kResumableCopyTarget))
    target->SendNotification(kEventPropertyChanged, target, prIsResumableCopyTarget);
  else
    target->SendNotification(kEventPropertyChanged, target, prIconRef);
}
