#include "events/tasks/NodeRequest.h"

#include <mutex>
#include <utility>

#include "events/ClientNotifier.h"

TRef<TNodeRequest*> TNodeRequest::Make(TClientChangeNotifier* notifier) {
  return TAutoRef<TNodeRequest*>(new TNodeRequest(notifier));
}

TNodeRequest::TNodeRequest(TClientChangeNotifier* notifier) : fNotifier(notifier) {}

TNodeRequest::~TNodeRequest() = default;

TRef<NodeTaskRef> TNodeRequest::CopyTaskObject() const {
  const std::lock_guard guard(fLock);
  return fTask;
}

void TNodeRequest::SetTask(TNodeTask::Ptr task) {
  TRef<NodeTaskRef> object = TAutoRef(new WvNodeTask(std::move(task)));
  const std::lock_guard guard(fLock);
  std::swap(fTask, object);  // the old task goes after the lock
}
