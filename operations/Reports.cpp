// What an operation tells and asks its client. A handler of the client's gets it, on the
// operation's own queue; without one, it goes as an event to the queue of the options block.
#include "events/NodeEvent.h"
#include "events/Replies.h"
#include "operations/Operation.h"
#include "platform/threads/Dispatch.h"

namespace {

TNodeEvent Event(NodeEventKind kind, RefCountedType type, auto* object, const TNodePtr& node = {}) {
  const TRef<TReferenceCounted*> box = TReferenceCounted::Make(type, object);
  return TNodeEvent(kind, node, prNullProperty, TPropertyValue(box.get()));
}

}  // namespace

// -- Status and completion

void TOperation::UpdateStatusStage(OperationStage stage) {
  if (ClientOptions() && SetStage(stage)) ReportStatus(/*force=*/true);
}

void TOperation::ReportStatus(bool force) {
  OperationOptionsBlock* const options = ClientOptions();
  if (!options || !TakeReport(options->statusInterval, force)) return;
  if (!fStatusHandler) {
    TNodeEvent::Notify(Event(kEventOperationStatus, RefCountedType::Operation, this), *options);
    return;
  }
  fQueue->async([self = TRef<TOperation*>(this)] {
    const OperationStatus status = self->Status();
    (*self->fStatusHandler)(&status);
  });
}

void TOperation::Completed() {
  OperationOptionsBlock* options = nullptr;
  {
    const std::lock_guard guard(fLock);
    std::swap(options, fClientOptions);
  }
  if (!options) return;
  // Behind the calls of the status handler that are still to come.
  fQueue->async([self = TRef<TOperation*>(this), options] {
    if (self->fCompletionHandler) return (*self->fCompletionHandler)();
    TNodeEvent::Notify(Event(kEventOperationCompleted, RefCountedType::Operation, self.get()),
                       *options);
  });
}

void TOperation::WaitForHandlers() {
  fQueue->sync([] {});
}

// -- The client's requests

void TOperation::ReportStep(NodeEventKind kind, const Handler<OperationStepBlock>& handler,
                            const TNodePtr& node) {
  OperationOptionsBlock* const options = ClientOptions();
  if (!options) return;
  if (!handler)
    return TNodeEvent::Notify(Event(kind, RefCountedType::Operation, this, node), *options);
  fQueue->async([self = TRef<TOperation*>(this), &handler, step = GetSuboperation(), node] {
    (*handler)(step, node ? node.CopyAsNodeRef() : nullptr);  // the client's to release
  });
}

void TOperation::ReportStepBegan() {
  ReportStep(kEventOperationStepBegan, fStepBeganHandler, /*node=*/{});
}

void TOperation::ReportStepEnded(const TNodePtr& node) {
  ReportStep(kEventOperationStepEnded, fStepEndedHandler, node);
}

// -- Questions

void TOperation::Ask(NodeEventKind kind, TOperationErrorRecord& question,
                     const Handler<OperationQuestionBlock>& handler) {
  question.SetOperation(this);
  OperationOptionsBlock* const options = ClientOptions();
  bool isAnswered = false;
  if (options && handler) {
    TPendingReply reply(*options);
    fQueue->async([self = TRef<TOperation*>(this), asked = TRef(&question), &handler] {
      (*handler)(&asked->Body(), asked->Records());
    });
    isAnswered = reply.Wait() == TPendingReply::Outcome::Replied;
  } else if (options) {
    const bool isError = kind == kEventOperationError;
    isAnswered = TNodeEvent::NotifyAndWait(
        Event(kind, isError ? RefCountedType::ErrorRecord : RefCountedType::Conflict, &question),
        *options);
  }
  // Without an answer, the operation would go on as if all was settled.
  if (!isAnswered) question.Body().resolution = kResolutionCancel;
}

void TOperation::ReportErrorToUser(TOperationErrorRecord& question) {
  Ask(kEventOperationError, question, fErrorHandler);
}

int32_t TOperation::ReportError(TOperationErrorRecord& question) {
  ReportErrorToUser(question);
  const OperationErrorRecord& answer = question.Body();
  return answer.error != kStatusCancelled && answer.resolution == kResolutionSkip
             ? kStatusOK
             : kStatusCancelled;
}

int32_t TOperation::ReportErrorForNode(const Record&, int32_t error, const TNodePtr& node,
                                       OperationType type) {
  if (error == kStatusOK) return kStatusOK;
  // The user knows of his own cancelling, but not why no new item came of it.
  if (error == kStatusCancelled && type != kOperationNewItem) return kStatusOK;
  const TFSInfo::Ptr item = node ? node->GetFSInfo() : nullptr;
  return ReportError(
      *TOperationErrorRecord::Make(type, error, item.get(), TOperationErrorRecord::Side::Read));
}

int32_t TOperation::ReportConflicts() {
  if (CancelRequested()) return kStatusCancelled;
  if (!fHasConflicts || !ClientOptions()) return kStatusOK;
  const TRef<TOperationErrorRecord*> question = TOperationErrorRecord::Make(fIterator);
  Ask(kEventOperationConflicts, *question, fConflictsHandler);
  const OperationErrorRecord& answer = question->Body();
  if (answer.resolution == kResolutionCancel) return kStatusCancelled;
  if (answer.error != kStatusOK) return answer.error;

  // Nothing is done for any record before it is sure that none cancels.
  if (const int32_t status = ForEachRequestedRecord([](const Record& record) {
        // Whatever the client has written, it is to read that a busy record was skipped.
        if (record->GetResolution() == kResolutionSkip) record->SetResolution(kResolutionSkip);
        return record->GetResolution() == kResolutionCancel ? kStatusCancelled : kStatusOK;
      }))
    return status;
  int32_t failure = kStatusOK;
  ForEachRequestedRecord([&](const Record& record) {
    if (CancelRequested()) return kStatusCancelled;
    const int32_t status = FollowAnswer(record);
    if (failure == kStatusOK) failure = status;
    return kStatusOK;
  });
  return failure;
}
