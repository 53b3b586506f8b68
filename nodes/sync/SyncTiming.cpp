// When a synchronisation may run: requests, the time between two listings, timers for those that
// come too early, and the locks of file operations.
#include <algorithm>
#include <chrono>

#include "events/tasks/NodeTask.h"
#include "foundation/Activity.h"
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/OperationLock.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"

namespace {

// In microseconds.
constexpr uint64_t kShortestSyncInterval = 500'000;
constexpr uint64_t kVolumeResizeInterval = 2'000'000;
constexpr uint64_t kLongestInterval = 5'000'000;

// A busy folder takes a tenth of its queue's time for listings, and a fifth for sizing.
constexpr uint64_t kIntervalsPerListing = 10;
constexpr uint64_t kIntervalsPerSizing = 5;

}  // namespace

// -- Requests

void TNode::RequestSynchronize(NodeRequestOptions options) {
  if (!TGlobalNodes::Is(GlobalNode::kRoot, this))
    RequestInternalTask(kTaskSynchronize, TPropertyValue(options));
}

bool TNode::RedundantSync(NodeRequestOptions options) {
  TChildrenList* const list = GetChildrenList();
  return list && !HasAny(options, kSyncForce) && list->fPendingSync.Join(options);
}

NodeRequestOptions TNode::ClearSyncRequested(NodeRequestOptions options) {
  TChildrenList* const list = GetChildrenList();
  return list ? list->fPendingSync.Take(options) : options;
}

// -- Intervals

uint64_t TNode::AdjustedSyncQuanta() const {
  if (!IsContainer()) return kShortestSyncInterval;
  return std::clamp(kIntervalsPerListing * GetChildrenList()->GetLastSyncDuration(),
                    kShortestSyncInterval, kLongestInterval);
}

uint64_t TNode::AdjustedResizeQuanta() const {
  if (IsVolume()) return kVolumeResizeInterval;
  if (!IsContainer()) return kLongestInterval;
  return std::min(kIntervalsPerSizing * GetChildrenList()->GetLastResizeDuration(),
                  kLongestInterval);
}

// -- Timers

void TNode::SetTimerToDispatchSyncRequest(uint64_t deadline, NodeRequestOptions options) {
  const Volume volume = GetVolumeInfo();
  const std::shared_ptr<TVolumeSyncThread> thread =
      volume ? volume->GetVolumeSyncThread() : nullptr;
  if (!thread) return;
  const bool isJoined = !HasAny(options, kSyncRecordOnly) && IsContainer();
  if (isJoined && RedundantSync(options)) return;

  const uint64_t now = TTime::MicrosecondsSinceStartup();
  const std::chrono::microseconds delay(deadline > now ? deadline - now : 0);
  thread->GetSynchingRuvoQueue()->after(delay, [node = TNodePtr(this), isJoined, options] {
    ExceptionSafeBlock(
        [&] { node->RequestSynchronize(isJoined ? node->ClearSyncRequested(options) : options); });
  });
}

void TNode::SetTimerToDispatchResizeRequest(const TNodeTask::Ptr& task, uint64_t deadline) {
  const TNodePtr node = task->GetNode();
  const Volume volume = node ? node->GetVolumeInfo() : nullptr;
  if (const auto thread = volume ? volume->GetFolderSizingThread() : nullptr)
    thread->SetTimerToDispatchResizeRequest([task] { DispatchResizeRequestNow(task); }, deadline);
}

void TNode::DispatchResizeRequestNow(const TNodeTask::Ptr& task) {
  const TNodePtr node = task->GetNode();
  if (!node) return;
  if (IsContextOpen()) {
    node->PostFolderSizingTaskRequest(task, /*force=*/true);
  } else {
    node->Set(NodeFlag::kSizingRequested, false);  // or it would never be sized again
  }
}

// -- File operations

bool TNode::IsSynchingAppropriate() const {
  const TOperationLock lock = TOperationLockMonitor().Of(*this);
  return lock.fSyncSuspensions == 0 && !lock.IsHeld();
}

bool TNode::SynchingSuspended() const {
  return TOperationLockMonitor().Of(*this).fSyncSuspensions != 0;
}

bool TNode::BeingOperatedOn(bool includeBelow) const {
  const TOperationLock lock = TOperationLockMonitor().Of(*this);
  return lock.IsHeld() || (includeBelow && lock.fLocksBelow);
}

bool TNode::IsInUse() const {
  const TOperationLock lock = TOperationLockMonitor().Of(*this);
  return lock.fReaders || lock.fWriter || lock.fLocksBelow;
}
