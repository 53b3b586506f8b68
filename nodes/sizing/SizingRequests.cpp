// When a folder is sized.
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/sizing/FSInfoSizer.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sizing/SizingRun.h"

namespace {

// In microseconds.
constexpr uint64_t kFirstSlice = 1'000'000;  // the rest of a walk runs on the slow queue
constexpr uint64_t kRetryInterval = 2'000'000;
constexpr int32_t kMostWaitingWalks = 2;

// From now on a request for the folder gets a task of its own. Whether others had joined this one.
bool EndRequest(TNode& node) {
  node.Set(NodeFlag::kSizingRequested, false);
  TFolderState* const state = node.GetChildrenList();
  return state && state->fHasJoinedSizingRequests.exchange(false);
}

// Whether a request waits already, which then serves the caller too.
bool JoinRequest(TNode& node) {
  if (!node.Set(NodeFlag::kSizingRequested)) return false;
  if (TFolderState* const state = node.GetChildrenList()) state->fHasJoinedSizingRequests = true;
  return node.Set(NodeFlag::kSizingRequested);  // it may have ended without seeing the mark
}

void HandleFolderSizingRequest(TNodeTask::Ptr task, const TNodePtr& folder) {
  const bool othersWait = EndRequest(*folder);
  if (!task->Begin()) {
    if (!othersWait) return;
    task = std::make_shared<TNodeTask>(folder, kTaskSizeFolder, prLogicalSize, TPropertyValue(),
                                       kNoOptions);
    task->Begin();
  }

  if (folder->IsVolume()) return task->SetRequestStatus(folder->UpdateSizeInfo());
  const bool isWanted =
      IsSizeObserved(*folder, folder->GetParent()) || folder->GetFSInfo()->IsPackage();
  if (!isWanted || folder->SynchingSuspended()) return task->SetRequestStatus(kStatusOK);
  folder->GetChildrenList()->SetLastResizeTime(TTime::MicrosecondsSinceStartup());
  TFSInfoSizer::SizeFolder(std::make_shared<TSizingRun>(folder, task), kFirstSlice);
}

void HandleFolderSizingRequests(const TNodeTask::Ptr& task) {
  const TNodePtr folder = task->GetNode();
  if (!TNode::IsContextOpen() || !folder->IsContainer()) {
    EndRequest(*folder);
    return;
  }
  const TFolderState& state = *folder->GetChildrenList();
  const uint64_t now = TTime::MicrosecondsSinceStartup();
  const uint64_t due = state.LastResizeTime() + folder->AdjustedResizeQuanta();
  if (now < due) return TNode::SetTimerToDispatchResizeRequest(task, due);
  if (!folder->IsSynchingAppropriate() || state.fActiveSizerCount >= kMostWaitingWalks)
    return TNode::SetTimerToDispatchResizeRequest(task, now + kRetryInterval);
  HandleFolderSizingRequest(task, folder);
}

}  // namespace

void TNode::PostFolderSizingTaskRequest(const TNodeTask::Ptr& task, bool force) const {
  const TNodePtr node(this);
  const Volume volume = GetVolumeInfo();
  const auto thread = volume ? volume->GetFolderSizingThread() : nullptr;
  if (!thread) task->SetRequestStatus(kStatusNoItem);
  if (!thread || !IsContextOpen() || !IsContainer()) {
    if (force) EndRequest(*node);  // a forced request is the one that waited
    return;
  }
  if (force) {
    node->Set(NodeFlag::kSizingRequested);
  } else if (JoinRequest(*node)) {
    return task->SetRequestStatus(kStatusOK);  // the other request tells the observers
  }
  thread->PostFolderSizingTaskRequest([task] { HandleFolderSizingRequests(task); });
}

int32_t TNode::UpdateSizeInfo() {
  if (!IsContainer()) return kStatusOK;
  // A volume knows how much of it is used, without a walk through all that it holds.
  if (IsVolume()) {
    RecalculateFreeSpaceAndCapacity(/*force=*/true);
    SetSizesAreValid(true);
    return kStatusOK;
  }
  const auto run = std::make_shared<TSizingRun>(this, nullptr);
  TFSInfoSizer::SizeFolder(run, /*timeLimit=*/0);
  return run->Status();
}
