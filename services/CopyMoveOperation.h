// Copies, moves, renames, deletes and puts back what a client has selected.
//
// What stays on its volume moves in the client's process, together with its node. Everything else
// is the helper program's work: copies, deletions, and moves that the user's rights do not allow.
// The stages of StagedRun.cpp call the hooks, which stand by subject:
//
//   CopyMoveOperation.cpp    what becomes of a record's type, and what is done for it
//   CopyMoveLocks.cpp        checking and locking the destinations and the sources
//   CopyMovePlaceholders.cpp the items that show at the destination what is coming
//   CopyMoveConflicts.cpp    what stands in a record's way
//   CopyMoveAnswers.cpp      what the client's answers to that ask for
//   CopyMoveExecution.cpp    moving an item, and having it copied
#pragma once

#include "copyengine/Overlap.h"
#include "services/HelperOperation.h"

class TTamsketHelperCopyMoveOperation final : public TVKHelperOperation {
 public:
  using TVKHelperOperation::TVKHelperOperation;

  int32_t TransformOperations() override;
  int32_t AcquireDestinationLocks() override;
  int32_t Move(const ItemMove& move, TString& path, bool& translocationChanged) override;
  int32_t ReportErrorForNode(const Record& record, int32_t error, const TNodePtr& node,
                             OperationType type) override;
  TString LogOperationName(const Record& record) const override;

 protected:
  bool NeedsAuthentication(const Record& record) const override;
  bool NeedsSizeCheck() const override;
  bool AllowResumableCopy() const override;
  TString ActualTargetName(const TOperationRecord& record) const override;

  int32_t CheckDestination(const Record& record) override;
  int32_t AcquireSourceLock(const Record& record) override;
  int32_t ResolveConflict(const Record& record) override;
  int32_t TransformDestinationLocks() override;
  int32_t ReportRenameConflict(const Record& record) override;
  int32_t PerformOperation(const Record& record) override;
  void DeleteLockFilesIfNeeded(const Record& record) override;
  int32_t CreateNewLockItem(TOperationRecord& record, const TString& name, const TNodePtr& folder,
                            TNodePtr& child, bool& isFinished) override;
  int32_t DeleteLockItem(TOperationRecord& record, const TNodePtr& folder,
                         const TNodePtr& child) override;
  void Cleanup(const Record& record) override;
  void HandleMsgFromHelper(const VrelMessage& message) override;

 private:
  // -- Types (CopyMoveOperation.cpp)
  int32_t CarryOut(const Record& record);
  int32_t PerformDeletion(const Record& record);

  // -- Locks (CopyMoveLocks.cpp)
  int32_t LockDestination(const Record& record);
  int32_t ReportIgnoredOwners(const Record& record, const TNodePtr& item);
  bool KeepsOwners(const TOperationRecord& record) const {
    return HasAny(record.GetOperationOptions() | Options(), kOperationKeepsOwners);
  }

  // -- Placeholders (CopyMovePlaceholders.cpp)
  int32_t CreateLockItem(TOperationRecord& record);
  // The same under a name that is given. Does not ask whether the folder takes placeholders.
  int32_t CreateLockItem(TOperationRecord& record, const TString& name);
  int32_t AskForPlaceholder(TOperationRecord& record, const TString& name, const TNodePtr& folder,
                            TFSInfo::Ptr& item, bool& isClone);
  int32_t ChildCreateLock(const VrelMessage& request, bool needsAuthentication, TString& path,
                          bool& isClone);

  // -- Conflicts (CopyMoveConflicts.cpp)
  int32_t ResolveDeletion(TOperationRecord& record);
  int32_t ResolveSameFolder(TOperationRecord& record);
  int32_t AskRulesForApplications(TOperationRecord& record);
  void CheckPermissions(TOperationRecord& record);
  int32_t TakePlace(const Record& record);
  int32_t ConflictFrom(TOperationRecord& record, int32_t status);
  int32_t ResolveNameCollision(TOperationRecord& record, int32_t status);
  int32_t ResolveExisting(TOperationRecord& record, const TNodePtr& existing, bool hasExactName);
  bool RightsCanBeHad(const TOperationRecord& record) const;

  // -- Answers (CopyMoveAnswers.cpp)
  int32_t FollowResolution(const Record& record);
  int32_t Replace(const Record& record);
  int32_t HandleOverwrite(const Record& record, const TNodePtr& existing);
  int32_t HandleRenameConflictedItem(TOperationRecord& record);
  int32_t PutUnderFreeName(TOperationRecord& record);
  int32_t RenameAndMove(TOperationRecord& record);
  int32_t PerformRename(TOperationRecord& record);

  // -- Execution (CopyMoveExecution.cpp)
  int32_t PerformMove(const Record& record);
  int32_t PerformCopyOrForceMove(const Record& record);
  int32_t RunCopy(TOperationRecord& record, const TString& source);
  int32_t MoveAsUser(const ItemMove& move, TString& path, bool& translocationChanged) const;
  int32_t MoveThroughHelper(const ItemMove& move, TString& path, bool& translocationChanged);

  OperationType fFirstType = kOperationNone;  // of the first record, once the types are settled
  const TOperationRecord* fInterrupted = nullptr;  // the helper was lost while it copied the item
  TNodePtrs fMovedItems;                           // by this operation, within their volume
};

// That the user may be asked to authenticate for a record.
inline constexpr OperationOptions kOperationMayAuthenticate{0x4};

// Whether an item is no longer where it was, once the work of the type is done.
constexpr bool LeavesItsPlace(OperationType type) {
  return type == kOperationMove || type == kOperationForcedMove || type == kOperationRename ||
         type == kOperationPutBack;
}

// The name among the properties that the client has given for the record's item.
TString NameInProperties(const TOperationRecord& record);

// How a record's item and the place where it is to go are in each other's way, as the disk has it
// now. A volume that is mounted twice hides nothing.
struct PlaceOfRecord {
  Overlap overlap = Overlap::None;
  std::optional<FileStatus> existing;
  bool isInSameFolder = false;
};
int32_t LookAtPlace(const TNodePtr& source, const TNodePtr& folder, const TString& name,
                    PlaceOfRecord& place);

// The child of the folder that has the name, also one that is only a placeholder of the cloud
// drive's.
TNodePtr FindConflictingItem(const TNodePtr& folder, const TNodePtr& source, const TString& name);
