/*
 * Carries items and spans of data from the reader of a copy to its writer, and settles how the
 * copy ends. Enqueue and GetSpan hold back a reader that is too far ahead, while Dequeue waits for
 * the writer's next item. A failure or a cancel wakes both sides, and Result makes one status of
 * what happened. The gate for pausing is shared by all queues of the process.
 */
#include "copyengine/CopyQueue.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "copyengine/MovedSources.h"
#include "tamsket/Status.h"

namespace {

constexpr int kMostPending = 100;
constexpr int kMostSpans = 2;

struct Gate {
  std::mutex mutex;
  std::condition_variable isOpen;
  bool isSuspended = false;  // guarded by the mutex
};

Gate& TheGate() {
  // Never destroyed, so a thread that still waits while the process ends does not lose it.
  static auto& gate = *new Gate;
  return gate;
}

}  // namespace

// -- Items and spans

void TCopyQueue::Enqueue(std::unique_ptr<TCopyItem> item) {
  // At 100 pending items one more still goes in, and at 101 the reader waits. When the writing is
  // complete or all is over, the item is queued without waiting.
  while (fPending > kMostPending && !fIsWriteComplete && !IsOver())
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  ++fPending;
  fItems.Enqueue(std::move(item));
}

std::unique_ptr<TCopyItem> TCopyQueue::Dequeue() {
  constexpr int kTimeToAskAgain = 500;
  std::unique_ptr<TCopyItem> item;
  while (!item) {
    if (IsOver()) return nullptr;
    // An empty entry or a timeout leaves item null, and the loop looks again whether all is over.
    // Only a real item lowers fPending.
    fItems.Dequeue(item, kTimeToAskAgain);
  }
  --fPending;
  return item;
}

CopySpan::Ptr TCopyQueue::GetSpan() {
  constexpr int kTimeToAskAgain = 100;
  std::unique_ptr<CopySpan> span;
  // The first two calls make a span each. After that the reader has to wait until one comes back.
  if (fSpansMade < kMostSpans) {
    ++fSpansMade;
    span = std::make_unique<CopySpan>();
  }
  while (!span) {
    if (fIsWriteComplete || IsOver()) return nullptr;
    fSpans.Dequeue(span, kTimeToAskAgain);
  }
  return {span.release(), {this}};
}

// Runs when a CopySpan::Ptr lets go, so the queue must outlive its spans. The span comes back with
// its old offset, mark and bytes, which the next user has to set anew.
void CopySpan::Return::operator()(CopySpan* span) const {
  queue->fSpans.Enqueue(std::unique_ptr<CopySpan>(span));
}

// -- The end

void TCopyQueue::SetWriteComplete() {
  fIsWriteComplete = true;
  fRecordDone->signal();
  fCopyDone->signal();
}

bool TCopyQueue::Cancelled() {
  if (!fIsCancelled && fReporter.CancelRequested()) {
    fIsCancelled = true;
    SetSuspended(false);
    WakeBoth();
  }
  return fIsCancelled;
}

void TCopyQueue::Fail(int32_t status) {
  int32_t none = 0;
  // Succeeds only while fFailure is 0, so the first failure is the one that Result returns.
  fFailure.compare_exchange_strong(none, status);
  WakeBoth();
}

// Whoever waits for an item or a span takes this for none, and looks whether all is over.
void TCopyQueue::WakeBoth() {
  fItems.Enqueue(nullptr);
  fSpans.Enqueue(nullptr);
}

int32_t TCopyQueue::Result() {
  // A failure counts before a cancel, and a cancel before sources that could not be deleted.
  if (fFailure != 0) return fFailure;
  if (fIsCancelled) return kStatusCancelled;
  return fHasLeftovers ? kStatusNotDeleted : kStatusOK;
}

bool TCopyQueue::GoesOnWithout(const SourceItem& item, TOperationReporter::Error error) {
  // Cancelled by whoever holds the contents, and not by the client.
  if (error.status == kStatusCancelled) Fail(error.status);
  if (IsOver()) return false;
  error.subject = item.package ? item.package : item.info;
  error.source = item.info;
  error.name = ZvString::withFileName(item.name);
  const int32_t answer = ReportError(error);
  if (answer != 0) Fail(answer);
  return answer == 0;
}

void TCopyQueue::LeaveOut(const SourceItem& item) const {
  if (fRules.moved) fRules.moved->LeaveOut(item);
}

int32_t TCopyQueue::ReportError(const TOperationReporter::Error& error) {
  // One lock for all queues, so that clients are asked about one error at a time even when several
  // copies run.
  static auto& oneAtATime = *new std::mutex;
  const std::lock_guard guard(oneAtATime);
  return fReporter.ReportError(error);
}

// -- Pausing

void TCopyQueue::SetSuspended(bool isSuspended) {
  Gate& gate = TheGate();
  const std::lock_guard guard(gate.mutex);
  gate.isSuspended = isSuspended;
  gate.isOpen.notify_all();
}

void TCopyQueue::WaitWhileSuspended() {
  constexpr std::chrono::milliseconds kTimeToAskAgain(500);
  Gate& gate = TheGate();
  std::unique_lock guard(gate.mutex);
  while (!gate.isOpen.wait_for(guard, kTimeToAskAgain, [&] { return !gate.isSuspended; })) {
    // SetSuspended, which Cancelled calls, locks the same mutex. A cancel noticed here while
    // holding it would wait for itself.
    guard.unlock();  // a client that cancels opens the gate
    if (IsOver()) return;
    guard.lock();
  }
}
