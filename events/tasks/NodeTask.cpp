#include "events/tasks/NodeTask.h"

#include <mutex>
#include <utility>

TNodeTask::TNodeTask(TNodePtr node, NodeTaskKind kind, Property property, TPropertyValue value,
                     NodeRequestOptions options)
    : fKind(kind),
      fProperty(property),
      fValue(std::move(value)),
      fRequestOptions(options),
      fNode(std::move(node)) {}

TNodePtr TNodeTask::GetNode() const {
  const std::lock_guard guard(fLock);
  return fNode;
}

void TNodeTask::SetNode(TNodePtr node) {
  const std::lock_guard guard(fLock);
  std::swap(fNode, node);  // the old node goes after the lock
}

void TNodeTask::SetRequestStatus(int32_t status) {
  int32_t current = fStatus;
  while (current > 0 && !fStatus.compare_exchange_weak(current, status)) {
  }
}

bool TNodeTask::Begin() {
  int32_t expected = kTaskQueued;
  if (fStatus.compare_exchange_strong(expected, kTaskRunning)) return true;
  SetRequestStatus(kStatusCancelled);
  return false;
}
