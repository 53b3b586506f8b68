// How a task gets to its queue, and is run there.
#include <utility>

#include "events/tasks/NodeRequest.h"
#include "events/tasks/TaskTable.h"
#include "foundation/Activity.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/sizing/SizeProperties.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/volumes/SilentServers.h"

namespace {

// This runs where the volume notices are delivered, so it must not ask the volume.
bool NamesVolumeOfServer(const TNodeTask& task) {
  const QkURLRef root = task.Value().As<QkURLRef>().value;
  return root && (!root->isFileURL() || DependsOnServer(TQkURLInfo::GetVRefNum(root)));
}

// Null when the node lies on no volume.
TRef<DispatchQueue*> QueueFor(const TNodeTask& task, const TNode& node) {
  const TNode::Volume volume = node.GetVolumeInfo();
  if (!volume) return nullptr;
  const TaskQueue queue = DescribeTaskKind(task.Kind()).queue;
  // Each gets a queue of its own, so that a server that does not answer holds up no other.
  if (queue == TaskQueue::kByVolume && NamesVolumeOfServer(task))
    return DispatchQueue::make("Remote Volumes Mounts");
  const bool isProperty =
      queue == TaskQueue::kProperty || (queue == TaskQueue::kByRecord && !node.IsContainer());
  const std::shared_ptr<TVolumeSyncThread> thread =
      isProperty ? volume->GetPropertyUpdateThread() : volume->GetVolumeSyncThread();
  return thread ? thread->GetSynchingRuvoQueue() : nullptr;
}

void HandleNodeRequest(const TNodeTask::Ptr& task, const TNodePtr& node) {
  if (!task->Begin()) return;
  int32_t status = kStatusNoOperation;  // if the handler throws
  ExceptionSafeBlock([&] { status = DescribeTaskKind(task->Kind()).run(task, node); });
  task->SetRequestStatus(status);
}

// The requests to list one folder that come while one waits are all served by that one.
void PostFolderSync(DispatchQueue& queue, const TNodePtr& folder, NodeRequestOptions options) {
  if (folder->RedundantSync(options)) return;
  queue.async([folder, options] {
    const TPropertyValue allOptions(folder->ClearSyncRequested(options));
    HandleNodeRequest(std::make_shared<TNodeTask>(folder, kTaskSynchronize, prNullProperty,
                                                  allOptions, kNoOptions),
                      folder);
  });
}

void PostNodeTaskRequest(TNodeTask::Ptr task) {
  const TNodePtr node = task->GetNode();
  const TRef<DispatchQueue*> queue = QueueFor(*task, *node);
  if (!queue) return task->SetRequestStatus(kStatusNoItem);

  if (task->Kind() == kTaskSynchronize && node->IsContainer()) {
    const NodeRequestOptions options = task->ValueAsOptions();
    if (!HasAny(options, kSyncRecordOnly)) return PostFolderSync(*queue, node, options);
  }
  queue->async([task = std::move(task), node] { HandleNodeRequest(task, node); });
}

}  // namespace

int32_t TNode::RequestTask(NodeTaskKind kind, Property property, const TPropertyValue& value,
                           OpaqueNodeRequest* request, NodeRequestOptions options) const {
  if (kind == kTaskFetchProperty && IsSize(property) && IsContainer()) kind = kTaskSizeFolder;
  const auto task = std::make_shared<TNodeTask>(this, kind, property, value, options);
  if (request) TNodeRequest::FromHandle(request)->SetTask(task);
  if (kind == kTaskSizeFolder) {
    PostFolderSizingTaskRequest(task, /*force=*/false);
  } else {
    PostNodeTaskRequest(task);
  }
  return kStatusPending;
}

void TNode::RequestInternalTask(NodeTaskKind kind, const TPropertyValue& value,
                                NodeRequestOptions options) const {
  PostNodeTaskRequest(std::make_shared<TNodeTask>(this, kind, prNullProperty, value, options));
}
