#include "operations/OperationTask.h"

#include <chrono>
#include <thread>

#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/system/PowerAssertion.h"
#include "platform/threads/Dispatch.h"

namespace {

constexpr std::chrono::milliseconds kBusyDestinationPause{25};

const char* AssertionName(OperationType type) {
  switch (type) {
    case kOperationMove:
    case kOperationRename:
      return "com.corvell.wayfen.move";
    case kOperationCopy:
      return "com.corvell.wayfen.copy";
    case kOperationForcedMove:
      return "com.corvell.wayfen.force_move";
    case kOperationDelete:
      return "com.corvell.wayfen.delete";
    case kOperationEmptyTrash:
      return "com.corvell.wayfen.empty_trash";
    case kOperationDeleteBackupSnapshot:
      return "com.corvell.wayfen.delete_backup_snapshot";
    case kOperationDeleteBackupItem:
      return "com.corvell.wayfen.delete_backup_item";
    case kOperationSetPermissions:
      return "com.corvell.wayfen.apply_permissions";
    case kOperationNewItem:
      return "com.corvell.wayfen.new_folder";
    case kOperationRenameTag:
      return "com.corvell.wayfen.rename_tag";
    case kOperationSetTagColor:
      return "com.corvell.wayfen.set_tag_label";
    case kOperationPutBack:
      return "com.corvell.wayfen.put_back";
    default:
      return "com.corvell.wayfen.operation";
  }
}

// Keeps the machine awake.
class StPowerAssertion {
 public:
  explicit StPowerAssertion(OperationType type)
      : fAssertion(QjPMAssertionCreateWithName(AssertionName(type))) {}
  ~StPowerAssertion() {
    if (fAssertion) QjPMAssertionRelease(fAssertion);
  }
  StPowerAssertion(const StPowerAssertion&) = delete;

 private:
  const QjPMAssertionID fAssertion;
};

// Keeps the volumes of the operation's items from being ejected.
class StVolumesInUse {
 public:
  StVolumesInUse() = default;
  ~StVolumesInUse() {
    for (const TNode::Volume& volume : fVolumes) --volume->fOperationCount;
  }
  StVolumesInUse(const StVolumesInUse&) = delete;

  void Hold(const TNodePtr& node) {
    const TNode::Volume volume = node ? node->GetVolumeInfo() : nullptr;
    if (!volume) return;
    fVolumes.push_back(volume);
    ++volume->fOperationCount;
  }

 private:
  std::vector<TNode::Volume> fVolumes;
};

bool TakesRequests(OperationType type) {
  return type == kOperationSetPermissions || type == kOperationNewItem || type == kOperationTag;
}

// An exception must not keep the client from hearing of the end.
template <class Step>
int32_t Guarded(const Step& step) {
  try {
    if constexpr (std::is_void_v<std::invoke_result_t<Step>>) {
      step();
      return kStatusOK;
    } else {
      return step();
    }
  } catch (...) {
    return kStatusNoOperation;
  }
}

int32_t AcquireDestinationLocks(TOperation& operation) {
  while (true) {
    const int32_t status = operation.AcquireDestinationLocks();
    if (status != kStatusDestinationBusy) return status;
    operation.Locks().ReleaseLocks();
    operation.ReportStatus(/*force=*/true);
    std::this_thread::sleep_for(kBusyDestinationPause);
    if (operation.CancelRequested()) return kStatusCancelled;
  }
}

int32_t RunLocked(TOperation& operation) {
  StVolumesInUse volumes;
  const int32_t status = Guarded([&] {
    operation.ForEachRecord([&](const TOperation::Record& record) {
      volumes.Hold(record->GetSource());
      volumes.Hold(record->GetResolvedDestination());
      return kStatusOK;
    });
    if (const int32_t failure = AcquireDestinationLocks(operation)) return failure;
    if (const int32_t failure = operation.AcquireSourceLocks()) return failure;
    return operation.Perform();
  });
  const int32_t failure = operation.ReleaseLocks();
  return status ? status : failure;
}

void Report(TOperation& operation, int32_t status) {
  if (status != kStatusOK && status != kStatusReported)
    operation.ReportErrorForNode(nullptr, status, {}, kOperationNone);
}

std::unique_ptr<TOperationTimer> Timer(TOperation& operation) {
  const TOperation::Record first = operation.FirstRecord();
  const bool isTimed = first && !IsForTags(operation.GetRequestedOperation());
  TNodePtr node = isTimed ? first->GetSource() : TNodePtr();
  if (isTimed && !node) node = first->GetDestination();
  return std::make_unique<TOperationTimer>(operation.LogOperationName(first).c_str(), node.get(),
                                           isTimed);
}

}  // namespace

// -- For the client

TNodeOperationTask::Ptr TNodeOperationTask::Make(const TRef<TOperation*>& operation) {
  if (TakesRequests(operation->GetRequestedOperation()))
    return std::make_shared<TSuboperationTask>(operation);
  return std::make_shared<TNodeOperationTask>(operation);
}

void TNodeOperationTask::Run() {
  fQueue->async([self = shared_from_this()] { self->RunToCompletion(); });
}

TRef<TOperation*> TNodeOperationTask::Operation() const {
  const std::lock_guard guard(fLock);
  return fOperation;
}

void TNodeOperationTask::Cancel() {
  if (const TRef<TOperation*> operation = Operation()) operation->Cancel();
}

void TNodeOperationTask::Pause() {
  const TRef<TOperation*> operation = Operation();
  if (!operation) return;
  fIsPaused = true;
  operation->Pause();
}

void TNodeOperationTask::Resume() {
  const TRef<TOperation*> operation = Operation();
  if (!operation) return;
  operation->Resume();
  fIsPaused = false;
}

// -- On the task's queue

void TNodeOperationTask::RunToCompletion() {
  const TRef<TOperation*> operation = Operation();
  const OperationType type = operation->GetRequestedOperation();
  std::optional<StPowerAssertion> awake;
  if (!TakesRequests(type)) awake.emplace(type);  // else only for each request

  Guarded([&] { OperationTaskProcedure(*operation); });
  Guarded([&] { operation->Finalize(); });
  Guarded([&] { operation->CleanupAll(); });
  {
    const std::lock_guard guard(fLock);
    fOperation = nullptr;
  }
  operation->Completed();
}

void TNodeOperationTask::OperationTaskProcedure(TOperation& operation) {
  HandleOperation(operation, /*request=*/nullptr);
}

void TNodeOperationTask::HandleOperation(TOperation& operation, const Request& request) {
  const int32_t status = Guarded([&] {
    if (request) operation.SetRequest(request);
    operation.SetTimer(Timer(operation));
    operation.UpdateStatusStage(kStagePreparing);
    const int32_t failure =
        IsForTags(operation.GetRequestedOperation()) ? kStatusOK : operation.TransformOperations();
    return failure ? failure : RunLocked(operation);
  });
  Report(operation, status);
}

// -- With requests

void TSuboperationTask::Cancel() {
  TNodeOperationTask::Cancel();
  fRequests.Enqueue(nullptr);  // wakes the task
}

void TSuboperationTask::RequestSuboperation(Request request) {
  const TRef<TOperation*> operation = Operation();
  if (!operation) return;
  // A client may have set the flag itself, which wakes nobody.
  fRequests.Enqueue(operation->CancelRequested() ? nullptr : std::move(request));
}

void TSuboperationTask::OperationTaskProcedure(TOperation& operation) {
  if (const int32_t status = Guarded([&] { return operation.StartSubOperations(); }))
    return Report(operation, status);
  while (!operation.CancelRequested()) {
    operation.UpdateStatusStage(kStageWaitingForRequest);
    Request request;
    fRequests.Dequeue(request, kWaitForever);
    if (!request) continue;
    if (request->kind == kLastSuboperation) break;
    const StAutoreleaseScope scope;
    const StPowerAssertion awake(operation.GetRequestedOperation());
    Guarded([&] {
      HandleOperation(operation, request);
      operation.ForgetBusySources();
    });
  }
  operation.KillHelper();
}
