// TCopyQueue is where the two halves of a copy meet: the reader (CopyReader.h) on the thread that
// wants the copy, and the writer (CopyWriter.h) on one of its own.
//
// It is bounded: the reader is at most some hundred items ahead, and two spans of data. The copy
// ends early when the client cancels it, or when one half gives up. Then neither waits for the
// other any longer.
#pragma once

#include <atomic>
#include <memory>

#include "copyengine/CopyItem.h"
#include "copyengine/CopyRecord.h"
#include "copyengine/OperationReporter.h"
#include "foundation/BlockingQueue.h"
#include "platform/threads/Dispatch.h"

class TCopyQueue {
 public:
  TCopyQueue(TOperationReporter& reporter, const CopyRules& rules)
      : fReporter(reporter), fRules(rules) {}

  TOperationReporter& Reporter() const { return fReporter; }
  const CopyRules& Rules() const { return fRules; }
  // The one that is being copied. The reader replaces it only while the writer has nothing to do.
  CopyRecord& Record() const { return *fRecord; }
  void SetRecord(std::unique_ptr<CopyRecord> record) { fRecord = std::move(record); }

  // -- From the reader to the writer

  void Enqueue(std::unique_ptr<TCopyItem> item);
  void Enqueue(CopyItemType type) { Enqueue(std::make_unique<TCopyItem>(type)); }
  // Waits for one. Null when the copy ends early.
  std::unique_ptr<TCopyItem> Dequeue();
  bool HasItems() const { return fPending > 0; }

  // An empty span, to be filled. Waits until one is free; null when the copy ends early.
  CopySpan::Ptr GetSpan();

  // -- Waiting for the writer

  void NotifyRecordDone() { fRecordDone->signal(); }
  void WaitOnRecordDone() { fRecordDone->wait(); }
  void SetWriteComplete();  // the writer has ended, and touches the queue no more
  void WaitOnCopyDone() { fCopyDone->wait(); }

  // -- Ending early

  bool Cancelled();           // asks the client until the answer is yes
  void Fail(int32_t status);  // only the first one counts
  bool IsOver() { return fFailure != 0 || Cancelled(); }
  // The status of the copy: 0 when everything was copied but what the client left out.
  int32_t Result();

  // Something that was to be deleted stays. The copy goes on.
  void NoteLeftover() { fHasLeftovers = true; }

  // After an item has failed: whether the copy goes on without it. The client decides, unless the
  // copy is over anyway. The error need not name the item.
  bool GoesOnWithout(const SourceItem& item, TOperationReporter::Error error);
  // The item is not copied, so a move leaves it where it is.
  void LeaveOut(const SourceItem& item) const;

  // -- Pausing all copies of the process. Cancelling one goes on with all.

  static void SetSuspended(bool isSuspended);
  void WaitWhileSuspended();

 private:
  void WakeBoth();
  // Of all copies in the process only one asks at a time, and holds a lock for as long as that
  // takes.
  int32_t ReportError(const TOperationReporter::Error& error);

  TOperationReporter& fReporter;
  const CopyRules fRules;
  std::unique_ptr<CopyRecord> fRecord;

  friend struct CopySpan::Return;
  TBlockingQueue<std::unique_ptr<CopySpan>> fSpans;  // that are free
  int fSpansMade = 0;                                // of the reader
  TBlockingQueue<std::unique_ptr<TCopyItem>> fItems;
  std::atomic<int> fPending = 0;

  const TRef<DispatchSemaphore*> fRecordDone = DispatchSemaphore::make(0);
  const TRef<DispatchSemaphore*> fCopyDone = DispatchSemaphore::make(0);
  std::atomic<bool> fIsCancelled = false;
  std::atomic<bool> fIsWriteComplete = false;
  std::atomic<int32_t> fFailure = 0;
  std::atomic<bool> fHasLeftovers = false;
};
