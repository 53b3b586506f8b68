/*
 * Implements the part of TOperation that the client's threads share with the task, the walks over
 * the client's records, and what a record allows. fLock guards the pointer to the client's
 * options, the views of the records, the current record and the function that ends a long wait.
 * The options pointer becomes null on completion, so its readers check it first. Cancel and
 * RunCancellably work as a pair: one sets the flag and ends the wait, the other installs the wait
 * and then looks at the flag.
 */
#include "operations/Operation.h"

#include "fsinfo/changes/FileCoordinationRecord.h"
#include "platform/threads/Dispatch.h"

namespace {

template <class Block>
std::optional<TClientBlock<Block>> Keep(const Block* block) {
  // A block without a function counts as no handler, so the optional alone tells whether there is
  // one to call.
  if (!block || !block->function) return std::nullopt;
  return TClientBlock<Block>(*block);
}

}  // namespace

TOperation::TOperation(const OperationSelector& selector, OperationOptions options)
    : fIterator(selector.iterator),
      fOptions(options),
      fOperationID(TFileCoordinationRecord::NextOperationID()),
      fQueue(DispatchQueue::make("Operation queue")),
      fClientOptions(selector.options) {
  // The selector must come with options, as the pointer is not checked here.
  if (fClientOptions->status) SetInitialStatus(*fClientOptions->status);
  // A view of the record would clear what another operation has written there.
  if (const OperationRecord* const first = fIterator->first(fIterator->context))
    fRequestedOperation = first->requestedOperation;
}

TOperation::~TOperation() = default;

// Replaces the whole set: a handler that is missing in `handlers` is cleared, not kept from an
// earlier call.
void TOperation::SetHandlers(const VKOperationHandlers& handlers) {
  fStatusHandler = Keep(handlers.status);
  fCompletionHandler = Keep(handlers.completion);
  fProviderConflictHandler = Keep(handlers.providerConflict);
  fConflictsHandler = Keep(handlers.conflicts);
  fErrorHandler = Keep(handlers.error);
  fStepBeganHandler = Keep(handlers.stepBegan);
  fStepEndedHandler = Keep(handlers.stepEnded);
}

// -- For the client's threads

OperationOptionsBlock* TOperation::ClientOptions() const {
  const std::lock_guard guard(fLock);
  return fClientOptions;
}

uint32_t TOperation::StatusInterval() const {
  const OperationOptionsBlock* const options = ClientOptions();
  return options ? options->statusInterval : 0;
}

NodeUniqueNameCallback TOperation::UniqueName() const {
  const OperationOptionsBlock* const options = ClientOptions();
  return options ? options->uniqueName : nullptr;
}

bool TOperation::CancelRequested() const {
  const std::lock_guard guard(fLock);
  // The flag is a plain field in the client's memory, hence the atomic access. After completion
  // this gives false, even for an operation that was cancelled.
  return fClientOptions && std::atomic_ref(fClientOptions->cancelled);
}

void TOperation::Cancel() {
  std::function<void()> endWait;
  {
    // The client may free its block once the operation has completed, which takes this lock.
    const std::lock_guard guard(fLock);
    if (!fClientOptions) return;
    std::atomic_ref(fClientOptions->cancelled) = 1;
    if (fCurrentRecord) fCurrentRecord->fIsCancelled = true;
    // Copied so that it can be called without the lock. RunCancellably may have returned by then,
    // so the function has to bear a late call.
    endWait = fEndWait;
  }
  TFileCoordinationRecord::CancelPendingCoordinators(fOperationID);
  if (endWait) endWait();
}

// Gives false when the operation was cancelled beforehand, without calling `run`. Calls must not
// be nested, because the inner one would clear the outer one's `cancel`. It is installed before
// the flag is read: a Cancel that comes earlier is seen in the flag, and a later one finds the
// function.
bool TOperation::RunCancellably(const std::function<bool()>& run,
                                const std::function<void()>& cancel) {
  const auto set = [this](std::function<void()> endWait) {  // the former one outlives the lock
    const std::lock_guard guard(fLock);
    fEndWait.swap(endWait);
  };
  set(cancel);
  const bool result = !CancelRequested() && run();  // it may have come too early for Cancel to see
  set(nullptr);
  return result;
}

// -- Records

TOperation::Record TOperation::ViewOf(OperationRecord* record) {
  if (!record) return nullptr;
  const std::lock_guard guard(fLock);
  // Keyed by the address of the client's record, so a later walk gets the same view with its
  // state. Making a second view would clear what was written to the record.
  Record& view = fRecords[record];
  if (!view) view = std::make_shared<TOperationRecord>(*record);
  return view;
}

TOperation::Record TOperation::CurrentRecord() const {
  const std::lock_guard guard(fLock);
  return fCurrentRecord;
}

TOperation::Record TOperation::FirstRecord() {
  // Starts the client's iterator anew. A `visit` that begins a walk of its own therefore disturbs
  // the one it is called from.
  return ViewOf(fIterator->first(fIterator->context));
}

TOperation::Record TOperation::NextRecord() {
  return ViewOf(fIterator->next(fIterator->context));
}

int32_t TOperation::ForEachRecord(const std::function<int32_t(const Record&)>& visit) {
  for (Record record = FirstRecord(); record; record = NextRecord())
    if (const int32_t status = visit(record)) return status;
  return kStatusOK;
}

int32_t TOperation::ForEachRequestedRecord(const std::function<int32_t(const Record&)>& visit) {
  // A record of the type kOperationNone ends the walk and is not skipped: of copy, none, copy only
  // the first is visited.
  for (Record record = FirstRecord(); record && record->GetRequestedOperation() != kOperationNone;
       record = NextRecord())
    if (const int32_t status = visit(record)) return status;
  return kStatusOK;
}

// -- What a record allows

bool TOperation::IsMigration(const TOperationRecord& record) const {
  const OperationType type = record.GetRequestedOperation();
  if (type != kOperationCopy && type != kOperationForcedMove) return false;
  const TNodePtr source = record.GetSource();
  // A forced move counts only between two volumes, and not while its destination is unknown. For a
  // copy the destination does not matter.
  if (type == kOperationForcedMove) {
    const TNodePtr destination = record.GetResolvedDestination();
    if (!destination || TNode::NodesOnSameVolume(source, destination)) return false;
  }
  return HasAny(record.GetOperationOptions(), kOperationMigrates) ||
         (source && source->IsBackupRoot());
}

bool TOperation::CanAuthenticate(const TOperationRecord& record) const {
  const TNodePtr source = record.GetSource();
  // One local side is enough, since an administrator's rights can help there. A local source
  // settles it, whatever the destination.
  if (!source || source->IsLocalVolume()) return true;
  // A deletion works on the source alone, and that is not local here.
  if (record.GetRequestedOperation() == kOperationDelete) return false;
  const TNodePtr destination = record.GetDestination();
  // From a server to a local disk gives true, and between two servers false.
  return !destination || destination->IsLocalVolume();
}

TString TOperation::ActualTargetName(const TOperationRecord& record) const {
  const TNodePtr source = record.GetSource();
  // Without a source the name is empty.
  return source ? source->GetFSInfo()->LogicalName() : TString();
}
