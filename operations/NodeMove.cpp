#include "operations/NodeMove.h"

#include "Storage/PropertyInfo.h"
#include "events/EventBatch.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "nodes/Node.h"
#include "nodes/properties/ProgressMap.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/sync/SyncOptions.h"
#include "operations/NodeDelete.h"
#include "operations/Operation.h"
#include "platform/sources/CloudURLs.h"

namespace {

// The store records of a node that moves. They belong to its own name, never to the one that it
// will get: an item in the new folder may have that name.
class TStoreRecords {
 public:
  explicit TStoreRecords(const TNode& node)
      : fIsOwn(FolderOfRecords(node) == &node),
        fStore(StoreIn(FolderOfRecords(node), /*create=*/true)) {
    if (!fStore) return;
    fStore->CatchUpWithFile();  // with what another process has noted
    fKey = fIsOwn ? TNode::GetParentKeyName() : TRecordsInTransit::KeyOf(node);
    Read();
  }

  // The target is null when the item has no node yet.
  void MoveTo(const TNodePtr& folder, const TString& name, const TNodePtr& target) {
    const TNodePtr keeper = target ? FolderOfRecords(*target) : folder;
    if (!fStore || (fIsOwn && keeper == target)) return;  // its own store has moved along
    // Unless a new item has taken the old name, what stands there was written during the move.
    const bool isNameFree = !fIsOwn && fStore->FolderLacks(fKey);
    if (isNameFree) Read();
    const TNode::Store store = StoreIn(keeper, /*create=*/true);
    if (!store) return;
    if (keeper != target) LeaveOut(store->CopyPropertiesForName(name, /*skipIconPositions=*/true));
    if (target) {
      // A folder that was a burn folder earlier may still have a comment in its own store.
      if (keeper == target && !HasComment()) target->RemoveProperty(prWayfenComment);
      target->CopyProperties(std::move(fRecords), store);
    } else {
      bool hadComment = false;
      TString comment;
      store->CopyProperties(fRecords, name, hadComment, comment);
    }
    if (isNameFree) fStore->RemovePropertiesForName(fKey);
  }

 private:
  void Read() { fRecords = fStore->CopyPropertiesForName(fKey, /*skipIconPositions=*/true); }
  bool HasComment() const {
    return std::ranges::count(fRecords, prWayfenComment, &TPropertyInfo::Code) > 0;
  }
  // What was noted of the item at its new place is newer.
  void LeaveOut(const std::vector<TPropertyInfo>& newer) {
    std::erase_if(fRecords, [&](const TPropertyInfo& record) {
      return std::ranges::count(newer, record.Code(), &TPropertyInfo::Code) > 0;
    });
  }

  const bool fIsOwn;  // they are in the node's own store, and not in that of its folder
  const TNode::Store fStore;
  TString fKey;
  std::vector<TPropertyInfo> fRecords;
};

class TMove {
 public:
  TMove(const TNodePtr& node, const TNodePtr& folder, TOperationRecord& record,
        TOperation& operation, TNodeEventPtrs& events)
      : fNode(node), fFolder(folder), fRecord(record), fOperation(operation), fEvents(events) {}

  int32_t Run();

 private:
  int32_t RunClaimed(QkURLRef source, ZvFileCoordinator& claim);
  int32_t MoveOnDisk(TString& path);
  TFSInfo::Ptr FindMoved(const TString& path) const;
  void Follow(const TFSInfo::Ptr& moved, TStoreRecords& records);
  TString NewName() const { return fRecord.TargetName(); }  // empty when it keeps its name
  TString TargetName() const {                              // as on the disk
    return SlashesToColons(NewName().IsEmpty() ? fNode->GetFSInfo()->LogicalName() : NewName());
  }

  const TNodePtr fNode;
  const TNodePtr fFolder;
  TOperationRecord& fRecord;
  TOperation& fOperation;
  TNodeEventPtrs& fEvents;
};

int32_t TMove::Run() {
  if (fNode->GetParent() == fFolder) return kStatusOK;
  if (!TNode::NodesOnSameVolume(fNode, fFolder)) return kStatusNoOperation;
  const TString folderPath = fFolder->Path();
  const TString sourcePath = fNode->Path();
  if (folderPath.IsEmpty() || sourcePath.IsEmpty()) return kStatusNoPath;
  if (!FitsPathLimit(folderPath + "/"_qk)) return kStatusPathTooLong;

  TRef<ZvURL*> source = ZvURL::fileURL(sourcePath.Held(), fNode->IsContainer());
  const TRef<ZvURL*> target =
      ZvURL::fileURL(AppendPath(folderPath, TargetName()).Held(), fNode->IsContainer());
  const TFileCoordinationRecord record(fOperation.OperationID());
  ZvFileCoordinator& claim = *record.Coordinator();
  if (fOperation.CancelRequested()) return kStatusCancelled;
  if (qx_moveNeedsContents(source.get(), target.get())) {
    const TRef<QkErrorRef> error = claim.coordinateReadingItemAtURL(
        source.get(), ZvFileCoordinatorReadingWithoutChanges | ZvFileCoordinatorReadingDeep,
        [&](QkURLRef item) { source = static_cast<ZvURL*>(const_cast<QkURL*>(item)); });
    if (error) return TranslateQkError(error.get());
    if (!QkURLResourceIsReachable(source.get())) return kStatusDataless;
  }
  const std::shared_ptr<PropertyMap> properties = fRecord.GetPropertyList();
  if (properties && properties->contains(prTrashItemOriginalLocation))
    qx_setPutBackInfoOnItemAtURL(source.get());

  int32_t status = kStatusCancelled;
  const TRef<QkErrorRef> error = claim.coordinateWritingItemAtURL(
      source.get(), ZvFileCoordinatorWritingForMoving, target.get(), 0,
      [&](QkURLRef item, QkURLRef) { status = RunClaimed(item, claim); });
  if (error && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "TNode::Move coordination failed to call block. status = %d, error: %{public}@",
               status, error.get());
  }
  return status;
}

int32_t TMove::RunClaimed(QkURLRef source, ZvFileCoordinator& claim) {
  const auto fresh = std::make_shared<TFSInfo>();
  if (const int32_t status = fresh->initialize(source, XjProperties::Skip)) return status;
  fNode->ReconcileProperties(fresh, fEvents, /*keepProviderItem=*/true);
  if (!fNode->GetParent()) return kStatusCancelled;

  ForgetFormerRecords(fFolder, TargetName());
  const TRecordsInTransit noCleaning(*fFolder);  // of any store, until the records have arrived
  TStoreRecords records(*fNode);
  // If the volume has to copy the folder, it copies the files of the stores.
  for (const TNodePtr& folder : fNode->RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    if (const TNode::Store store = StoreInUse(folder)) store->FinishFlushing();
  }
  TString path;
  if (const int32_t status = MoveOnDisk(path)) return status;

  if (const TFSInfo::Ptr moved = FindMoved(path)) {
    Follow(moved, records);
    claim.itemAtURLDidMoveToURL(source, moved->QkURL().get());
  } else {  // it has left already, as from a folder whose items another program picks up
    records.MoveTo(fFolder, path.Held()->lastPathComponent(), /*target=*/{});
    if (const TNodePtr parent = fNode->GetParent()) parent->RequestSynchronize(kSyncPopulate);
    fFolder->RequestSynchronize(kSyncPopulate);
  }
  return kStatusOK;
}

TFSInfo::Ptr TMove::FindMoved(const TString& path) const {
  const auto moved = std::make_shared<TFSInfo>();
  if (moved->Initialize(path.Str().c_str()) == kStatusOK) return moved;
  // Another program may have renamed the folder meanwhile.
  if (const TNodePtr above = fFolder->GetParent()) above->HandleSync(kSyncPopulate);
  const TString now = AppendPath(fFolder->Path(), path.Held()->lastPathComponent());
  return moved->Initialize(now.Str().c_str()) == kStatusOK ? moved : nullptr;
}

int32_t TMove::MoveOnDisk(TString& path) {
  const bool toTrash = HasAny(fRecord.GetOperationOptions(), kOperationToTrash);
  const TString name = NewName();
  bool translocationChanged = false;
  const int32_t status = fOperation.Move(
      {.node = fNode,
       .folder = fFolder,
       .newName = name.IsEmpty() ? nullptr : &name,
       .isApplicationWithExtensions = fRecord.GetResolution() == kResolutionChangeApplication,
       .toTrash = toTrash},
      path, translocationChanged);
  if (status == kStatusExists) {
    TNodePtr taken;
    TNode::GetNodeFromPath(path, taken, kNoOptions);
    return taken && taken->BeingOperatedOn(/*includeBelow=*/true) ? kStatusBeingOperatedOn : status;
  }
  if (status != kStatusOK) return status;
  if (toTrash) TProgressMap::CancelProgress(*fNode, /*byUser=*/false);
  if (translocationChanged) fRecord.SetTranslocationChanged();
  return status;
}

void TMove::Follow(const TFSInfo::Ptr& moved, TStoreRecords& records) {
  // A volume that cannot rename the item has copied it, with all that is in it.
  const bool isCopy = moved->GetObjectIdentifier() != fNode->GetFSInfo()->GetObjectIdentifier();
  const TNodePtr target = fNode->MoveToParent(fFolder, moved, fEvents);
  records.MoveTo(fFolder, StoreNameOf(*moved), target);
  if (target) {
    target->CopyProperties(fRecord.GetPropertyList(), /*notify=*/false);
    if (isCopy) SynchronizeTree(*target);
    target->OpenVKStoreIfPossible();
  }
  // LATER(cloud observers): finish the transfer that the node shows, which the move has ended.
  fRecord.SetTargetNode(target);
  fOperation.Locks().ReleaseLock(fNode);
}

}  // namespace

int32_t MoveItemOfNode(const TNodePtr& node, const TNodePtr& folder, TOperationRecord& record,
                       TOperation& operation, TNodeEventPtrs& events) {
  return TMove(node, folder, record, operation, events).Run();
}
