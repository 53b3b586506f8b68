/*
 * Keeps a count of subscriptions for each folder and registers the folder's path with one shared
 * kernel queue while that count is above zero. Both handlers first resolve the node to its target,
 * then act only on the first subscription or the last unsubscription. The descriptor is kept in
 * the folder's state in between.
 */
#include "events/watching/KernelSubscriptions.h"

#include <atomic>

#include "nodes/children/ChildrenList.h"
#include "platform/watching/KernelQueue.h"

namespace {

constexpr size_t kPathBufferSize = 1024;

std::atomic<uint32_t> gKQueueRegistrationCount = 0;

// Made on first use and never destroyed, so it stays usable while the program exits.
KernelQueue& KQueue() {
  static auto& queue = *new KernelQueue;
  return queue;
}

// A folder that has left the graph is still its own target, so that it can be unsubscribed.
int32_t Resolve(const TNodePtr& node, TNodePtr& target) {
  if (node->IsAlias()) return node->FollowAlias(target, nullptr, kFollowDeeply);
  target = node;
  return kStatusOK;
}

}  // namespace

int32_t HandleSubscribeWithKQueue(const TNodeTask::Ptr&, const TNodePtr& node) {
  TNodePtr folder;
  if (const int32_t status = Resolve(node, folder)) return status;
  TFolderState* const state = folder ? folder->GetChildrenList() : nullptr;
  // The count stays raised after a failure, since the unsubscription comes all the same.
  if (!state || state->IncrementSubscriptionCount() != 0) return kStatusOK;

  char path[kPathBufferSize];
  if (const int32_t status = folder->CopyPathToCBuffer(path, sizeof path)) return status;
  // The result is stored even when it is not positive, but only a positive one is counted.
  const int32_t registration = KQueue().add(path);
  state->SetSubscriptionFileDescriptor(registration);
  if (registration > 0) ++gKQueueRegistrationCount;
  return kStatusOK;
}

int32_t HandleUnsubscribeWithKQueue(const TNodeTask::Ptr&, const TNodePtr& node) {
  TNodePtr folder;
  if (const int32_t status = Resolve(node, folder)) return status;
  TFolderState* const state = folder ? folder->GetChildrenList() : nullptr;
  // The decrement answers the count before it, so 1 means that the last subscription has just
  // ended.
  if (!state || state->DecrementSubscriptionCount() != 1) return kStatusOK;

  // The total goes down only when the queue really removed something, which keeps it in step after
  // a failed registration.
  if (KQueue().remove(state->GetSubscriptionFileDescriptor())) --gKQueueRegistrationCount;
  state->SetSubscriptionFileDescriptor(0);
  return kStatusOK;
}

uint32_t TNode::KQueueRegistrationCount() {
  return gKQueueRegistrationCount;
}
