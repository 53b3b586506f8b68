// How far an operation is, and when that is to be reported. Any thread may call.
#pragma once

#include <optional>

#include "foundation/String.h"
#include "foundation/Time.h"
#include "platform/objects/UnfairLock.h"
#include "tamsket/Operations.h"

class TOperationStatus {
 public:
  using Clock = uint32_t (*)();  // in sixtieths of a second

  explicit TOperationStatus(Clock clock = TTime::TickCount);

  OperationStatus Status() const;  // of one moment
  void SetInitialStatus(const OperationStatus& status);

  // -- Changes. None reports by itself.

  // False when it is the current stage. Up to kStagePerforming, a new stage begins to count at 0.
  bool SetStage(OperationStage stage);
  void UpdateStatusCurrentItem(const TString& name);
  void UpdateStatusItemsTotal(int64_t userVisible, int64_t fileSystem);
  void UpdateStatusBytesTotal(int64_t bytes);
  // The counts never pass their totals: with `add` what would is cut, and incrementally left out.
  void UpdateStatusItemsCompleted(int64_t userVisible, int64_t fileSystem, bool add);
  void UpdateStatusItemsCompletedIncrementally(int64_t userVisible, int64_t fileSystem);
  void UpdateStatusBytesCompleted(int64_t bytes);  // raises a total that is smaller
  void UpdateItemsDeleted(int64_t userVisible, int64_t fileSystem, const TString& name);
  // In bytes a second. In item mode the time that is left follows from the items instead.
  void UpdateStatusThroughput(int64_t throughput, bool itemMode);

  // -- Pacing

  // Whether to report now: when something has changed and `interval` has passed, or by force. Then
  // the changes count as reported.
  bool TakeReport(uint32_t interval, bool force);

 private:
  int64_t TimeByItems(uint32_t since) const;

  const Clock fClock;

  mutable UnfairLock fLock;  // guards all of these
  OperationStatus fStatus = {};
  bool fHasChanged = false;
  uint32_t fNextReport = 0;  // as the next two in ticks of the clock, which wraps
  uint32_t fStart;
  uint32_t fProcessingStart;
};
