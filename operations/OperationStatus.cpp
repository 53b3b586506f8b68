#include "operations/OperationStatus.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr int64_t kTicksPerSecond = 60;
constexpr int64_t kUnknown = -1;

}  // namespace

TOperationStatus::TOperationStatus(Clock clock)
    : fClock(clock), fNextReport(clock()), fStart(fNextReport), fProcessingStart(fNextReport) {
  fStatus.timeRemaining = kUnknown;
}

OperationStatus TOperationStatus::Status() const {
  const std::lock_guard guard(fLock);
  return fStatus;
}

void TOperationStatus::SetInitialStatus(const OperationStatus& status) {
  const std::lock_guard guard(fLock);
  fStatus = status;
}

bool TOperationStatus::SetStage(OperationStage stage) {
  const std::lock_guard guard(fLock);
  if (fStatus.stage == stage) return false;
  if (stage == kStagePreparing) fStart = fClock();
  if (stage == kStagePerforming) fProcessingStart = fClock();
  if (stage <= kStagePerforming) {
    fStatus.userVisibleItemsCompleted = fStatus.fileSystemItemsCompleted = 0;
    fStatus.bytesCompleted = 0;
  }
  fStatus.stage = stage;
  fHasChanged = true;
  return true;
}

void TOperationStatus::UpdateStatusCurrentItem(const TString& name) {
  const std::lock_guard guard(fLock);
  name.CopyToBrindaUniStr255(&fStatus.currentItem);
  fHasChanged = true;
}

void TOperationStatus::UpdateStatusItemsTotal(int64_t userVisible, int64_t fileSystem) {
  const std::lock_guard guard(fLock);
  if (fStatus.userVisibleItemsTotal == userVisible && fStatus.fileSystemItemsTotal == fileSystem)
    return;
  fStatus.userVisibleItemsTotal = userVisible;
  fStatus.fileSystemItemsTotal = fileSystem;
  fHasChanged = true;
}

void TOperationStatus::UpdateStatusBytesTotal(int64_t bytes) {
  const std::lock_guard guard(fLock);
  fHasChanged |= std::exchange(fStatus.bytesTotal, bytes) != bytes;
}

void TOperationStatus::UpdateStatusItemsCompleted(int64_t userVisible, int64_t fileSystem,
                                                  bool add) {
  const std::lock_guard guard(fLock);
  const auto update = [add](int64_t& completed, int64_t value, int64_t total) {
    completed = std::min(add ? completed + value : value, total);
  };
  update(fStatus.userVisibleItemsCompleted, userVisible, fStatus.userVisibleItemsTotal);
  update(fStatus.fileSystemItemsCompleted, fileSystem, fStatus.fileSystemItemsTotal);
  fHasChanged = true;
}

void TOperationStatus::UpdateStatusItemsCompletedIncrementally(int64_t userVisible,
                                                               int64_t fileSystem) {
  const std::lock_guard guard(fLock);
  const auto add = [](int64_t& completed, int64_t value, int64_t total) {
    if (completed + value <= total) completed += value;
  };
  add(fStatus.userVisibleItemsCompleted, userVisible, fStatus.userVisibleItemsTotal);
  add(fStatus.fileSystemItemsCompleted, fileSystem, fStatus.fileSystemItemsTotal);
  fStatus.bytesCompleted += userVisible;
  fHasChanged = true;
}

void TOperationStatus::UpdateStatusBytesCompleted(int64_t bytes) {
  const std::lock_guard guard(fLock);
  fStatus.bytesCompleted = bytes;
  fStatus.bytesTotal = std::max(fStatus.bytesTotal, bytes);
  fHasChanged = true;
}

void TOperationStatus::UpdateItemsDeleted(int64_t userVisible, int64_t fileSystem,
                                          const TString& name) {
  const std::lock_guard guard(fLock);
  fStatus.userVisibleItemsTotal = fStatus.userVisibleItemsCompleted = userVisible;
  fStatus.fileSystemItemsTotal = fStatus.fileSystemItemsCompleted = fileSystem;
  name.CopyToBrindaUniStr255(&fStatus.currentItem);
  fHasChanged = true;
}

void TOperationStatus::UpdateStatusThroughput(int64_t throughput, bool itemMode) {
  const std::lock_guard guard(fLock);
  const bool hasItems = fStatus.fileSystemItemsCompleted > 0;
  if (itemMode) {
    fStatus.timeRemaining =
        fStatus.stage >= kStagePerforming && hasItems ? TimeByItems(fProcessingStart) : kUnknown;
  } else if (fStatus.stage != 0 && fStatus.bytesTotal == 0 && throughput == 0 && hasItems &&
             fStatus.fileSystemItemsTotal > 0) {
    fStatus.timeRemaining = TimeByItems(fStart);
  } else if (throughput == 0 || throughput == kUnknown) {
    fStatus.timeRemaining = kUnknown;
  } else {
    fStatus.timeRemaining = (fStatus.bytesTotal - fStatus.bytesCompleted) / throughput;
  }
  fHasChanged = true;
}

int64_t TOperationStatus::TimeByItems(uint32_t since) const {
  const int64_t elapsed = fClock() - since;
  const int64_t left = fStatus.fileSystemItemsTotal - fStatus.fileSystemItemsCompleted;
  return elapsed * left / (fStatus.fileSystemItemsCompleted * kTicksPerSecond);
}

bool TOperationStatus::TakeReport(uint32_t interval, bool force) {
  const std::lock_guard guard(fLock);
  const uint32_t now = fClock();
  if (!force && static_cast<int32_t>(now - fNextReport) < 0) return false;
  fNextReport = now + interval;
  return std::exchange(fHasChanged, false) || force;
}
