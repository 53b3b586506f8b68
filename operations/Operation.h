// TOperation, the base of every file operation.
//
// A task (OperationTask.h) runs an operation on a queue of its own, in stages: it validates the
// records, takes locks, finds the conflicts and has the client answer them, and then performs one
// record after the other. The concrete operations fill the hooks.
//
// Functions that return int32_t return a status, 0 for success. The client's threads may cancel,
// pause and ask for the status; everything else belongs to the task.
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/ClientBlock.h"
#include "foundation/OperationTimer.h"
#include "foundation/RefCount.h"
#include "nodes/children/ChildCreator.h"
#include "operations/ErrorRecord.h"
#include "operations/LockManager.h"
#include "operations/OperationRecord.h"
#include "operations/OperationStatus.h"
#include "operations/SpaceNeeds.h"

class TSuboperationRequest;
class YBActionOperation;

// These work on the list of tags, not on items.
inline bool IsForTags(OperationType type) {
  return type == kOperationRenameTag || type == kOperationDeleteTag ||
         type == kOperationSetTagColor;
}

// Neither is ever shown to the client.
inline constexpr int32_t kStatusReported = kStatusIgnoresOwners;  // the client knows already
inline constexpr int32_t kStatusDestinationBusy = -8077;          // the task tries again

class TOperation : public TOperationStatus, public ICreatingOperation, public TCounted<TOperation> {
 public:
  using Record = TOperationRecord::Ptr;

  // Copies the client's handlers. Comes before the operation starts.
  void SetHandlers(const VKOperationHandlers& handlers);

  OperationType GetRequestedOperation() const { return fRequestedOperation; }  // the first record's
  OperationOptions Options() const { return fOptions; }
  int32_t OperationID() const { return fOperationID; }  // for claims and providers' actions

  // -- For the client's threads

  virtual void Cancel();
  virtual void Pause() {}
  virtual void Resume() {}
  bool CancelRequested() const;
  // What merging would do, once the record was sized. False when there is nothing to tell.
  bool CopyMergeRecord(const OperationRecord* record, NodeMergeRecord& merge) const;

  // -- Records

  // Each walk asks the client's iterator. It ends at `visit`'s first failure, and gives that.
  int32_t ForEachRecord(const std::function<int32_t(const Record&)>& visit);
  // The same, but it ends at a record of the type kOperationNone too.
  int32_t ForEachRequestedRecord(const std::function<int32_t(const Record&)>& visit);
  Record FirstRecord();  // null without one; as the next, which goes on with the same walk
  Record NextRecord();

  // -- Reports (Reports.cpp). A handler gets them, or else the event queue.

  void UpdateStatusStage(OperationStage stage);  // reports a new one at once
  void ReportStatus(bool force);
  // Says that the operation has ended. From then on nothing is read from the client's memory.
  void Completed();
  void WaitForHandlers();  // until the last that was called has returned

  // These wait for the client's answer. The second and the third give 0 when it is to skip, and
  // else kStatusCancelled.
  void ReportErrorToUser(TOperationErrorRecord& question);
  int32_t ReportError(TOperationErrorRecord& question);
  virtual int32_t ReportErrorForNode(const Record& record, int32_t error, const TNodePtr& node,
                                     OperationType type);

  // -- Locks

  TLockManager& Locks() { return fLocks; }

  // -- Placeholders at the destination (LockItems.cpp)

  int32_t CreateNewChildLockItem(const TNodePtr& folder, TOperationRecord& record,
                                 const TString& name, const TNodePtr& source, TNodePtr& child);
  // A busy folder may hold what was copied so far, and then goes with it.
  int32_t DeleteChildLockItem(const TNodePtr& folder, TOperationRecord& record,
                              const TNodePtr& child, bool alsoBusyFolders);

  // -- Work on the disk, which copying and moving operations can do

  struct ItemMove {
    TNodePtr node;
    TNodePtr folder;
    const TString* newName;  // null when it keeps its name
    bool isApplicationWithExtensions;
    bool toTrash;
  };
  // `path` is where the item is now, or where another has its name.
  virtual int32_t Move(const ItemMove& /*move*/, TString& /*path*/,
                       bool& /*translocationChanged*/) {
    return kStatusNoOperation;
  }
  virtual int32_t Deleting(const TFSInfo& /*item*/, OperationResolution /*resolution*/,
                           bool /*deleteBusy*/, bool /*reportProgress*/) {
    return kStatusNoOperation;
  }

  // -- The steps that the task runs, in this order (StagedRun.cpp)

  virtual int32_t StartSubOperations();
  virtual int32_t TransformOperations() { return ValidateOperations(); }
  virtual int32_t AcquireDestinationLocks() { return kStatusOK; }
  virtual int32_t AcquireSourceLocks();
  virtual int32_t Perform();
  int32_t ReleaseLocks();  // and deletes what placeholders are left
  // Whatever reports from another thread has to end before this returns: the completion comes next.
  virtual void Finalize() {}
  void CleanupAll();
  void ForgetBusySources();  // before the same records are performed again

  virtual void SetRequest(const std::shared_ptr<TSuboperationRequest>&) {}
  virtual NodeSuboperation GetSuboperation() const { return 0; }
  virtual void KillHelper() {}
  virtual TString LogOperationName(const Record&) const { return " "; }
  void SetTimer(std::unique_ptr<TOperationTimer> timer) { fTimer = std::move(timer); }

  // -- Providers (ProviderPreflight.cpp)

  // Has the provider check an action, and the client answer its warnings. False when one of them
  // refuses.
  bool PreflightYBOperationBulk(YBActionOperation& action, OperationType type);
  bool MayCreateFolder(const TNodePtr& parent, const TString& name) override;
  IHelper* Helper() override { return nullptr; }

 protected:
  friend TCounted;
  template <class Block>
  using Handler = std::optional<TClientBlock<Block>>;

  TOperation(const OperationSelector& selector, OperationOptions options);
  virtual ~TOperation();

  // -- Hooks of the concrete operations

  // Adds what the record needs to fSpaceNeeds.
  virtual int32_t OperationSize(const TNodePtr& source, const TNodePtr& destination,
                                TOperationRecord& record) = 0;
  virtual bool NeedsAuthentication(const Record&) const { return false; }
  virtual bool NeedsSizeCheck() const { return false; }
  virtual bool AllowResumableCopy() const { return false; }
  virtual TString ActualTargetName(const TOperationRecord& record) const;

  virtual int32_t CheckDestination(const Record&) { return kStatusOK; }
  virtual int32_t AcquireSourceLock(const Record& record);
  virtual int32_t ResolveConflicts();
  virtual int32_t ResolveConflict(const Record&) { return kStatusOK; }
  virtual int32_t TransformDestinationLocks() { return kStatusOK; }
  virtual int32_t ReportRenameConflict(const Record&) { return kStatusOK; }
  virtual int32_t PerformOperation(const Record&) { return kStatusOK; }
  virtual void DeleteLockFilesIfNeeded(const Record&) {}
  // A placeholder that needs no contents is finished at once.
  virtual int32_t CreateNewLockItem(TOperationRecord& /*record*/, const TString& /*name*/,
                                    const TNodePtr& /*folder*/, TNodePtr& /*child*/,
                                    bool& /*isFinished*/) {
    return kStatusNoOperation;
  }
  virtual int32_t DeleteLockItem(TOperationRecord& /*record*/, const TNodePtr& /*folder*/,
                                 const TNodePtr& /*child*/) {
    return kStatusNoOperation;
  }
  virtual void Cleanup(const Record&) {}

  int32_t ValidateOperations();
  int32_t ProcessSelection();
  Record CurrentRecord() const;               // that is performed; null in between
  uint32_t StatusInterval() const;            // in sixtieths of a second
  NodeUniqueNameCallback UniqueName() const;  // the client's, may be null
  void AddConflict(TOperationRecord& record, OperationConflict bits);
  void RemovePlaceholder(const Record& record);
  // It has become the item itself, and is never removed.
  void KeepPlaceholder(const TNodePtr& child) { fPlaceholders.erase(child); }

  // Whether the item is to be as it was on another machine, with its owners.
  bool IsMigration(const TOperationRecord& record) const;
  // Whether the rights of an administrator could help.
  bool CanAuthenticate(const TOperationRecord& record) const;

  // Writes the changed stores of the records' volumes. Each node may be null.
  void FlushVolumes(TNodePtr (TOperationRecord::*nodeOf)() const, bool force);

  // Tell the client about the work on one of its requests: the first before it, the second after
  // it, with the item that was changed or made, if any (Reports.cpp).
  void ReportStepBegan();
  void ReportStepEnded(const TNodePtr& node);

  // Whether the item's provider agrees. It may ask the user (ProviderPreflight.cpp).
  bool MayRename(const TNodePtr& node, const TString& name);

  DestinationSpaceNeeds fSpaceNeeds;
  bool fDeletesLocked = false;  // the client has answered kResolutionDeleteLocked
  TNodePtr fErrorNode;          // the first that could not be sized

 private:
  struct TMerge {
    TMergeCounts counts;
    bool canContinue;
  };

  Record ViewOf(OperationRecord* record);
  OperationOptionsBlock* ClientOptions() const;  // null once the operation has completed
  void Ask(NodeEventKind kind, TOperationErrorRecord& question,
           const Handler<OperationQuestionBlock>& handler);
  void ReportStep(NodeEventKind kind, const Handler<OperationStepBlock>& handler,
                  const TNodePtr& node);

  int32_t ReportConflicts();
  int32_t FollowAnswer(const Record& record);
  Record SetCurrentRecord(Record record);
  // Runs what may take long. `cancel` ends it, and is called when the operation is cancelled.
  bool RunCancellably(const std::function<bool()>& run, const std::function<void()>& cancel);
  int32_t Validate(const Record& record);

  // SizeCheck.cpp
  int32_t CheckSize();
  int32_t CheckSize(TOperationRecord& record);
  int32_t CheckSpace(TFSVolumeInfo& volume, const TString& label);
  void NoteMerge(const TOperationRecord& record, const TNodePtr& destination,
                 const TMergeCounts& found);
  void NoteAuthentication(TOperationRecord& record, const TNode& source);
  bool IsRemnantAt(const TNode& folder, const TOperationRecord& record) const;

  bool YBResolveConflics();  // ProviderPreflight.cpp

  OperationIterator* const fIterator;
  const OperationOptions fOptions;
  const int32_t fOperationID;
  const TRef<DispatchQueue*> fQueue;  // the handlers run here
  OperationType fRequestedOperation = kOperationNone;
  TLockManager fLocks;
  std::unique_ptr<TOperationTimer> fTimer;
  bool fHasConflicts = false;
  int64_t fMergeNeeds = 0;  // the space that merging takes, for all records
  std::unordered_set<TNodePtr> fPlaceholders;

  Handler<OperationStatusBlock> fStatusHandler;
  Handler<VKBlock> fCompletionHandler;
  Handler<OperationQuestionBlock> fProviderConflictHandler;
  Handler<OperationQuestionBlock> fConflictsHandler;
  Handler<OperationQuestionBlock> fErrorHandler;
  Handler<OperationStepBlock> fStepBeganHandler;
  Handler<OperationStepBlock> fStepEndedHandler;

  mutable UnfairLock fLock;               // guards all that follows
  OperationOptionsBlock* fClientOptions;  // the client's memory
  std::unordered_map<const OperationRecord*, Record> fRecords;
  Record fCurrentRecord;
  std::unordered_map<const OperationRecord*, TMerge> fMerges;
  std::function<void()> fEndWait;  // of RunCancellably
};
