// TNodeRequest, the handle with which a client has a call run as a task, and through which it finds
// that task. Any thread may call.
#pragma once

#include <utility>

#include "events/tasks/NodeTask.h"
#include "foundation/CountedClasses.h"
#include "foundation/RefCount.h"

// A task as the client's handle, which counts it.
class WvNodeTask final : public ZvObject {
 public:
  explicit WvNodeTask(TNodeTask::Ptr task) : _nodeTask(std::move(task)) {}

  const TNodeTask::Ptr _nodeTask;  // null in that of a request before its first task
};

class TNodeRequest : public TCounted<TNodeRequest> {
 public:
  // The notifier may be null. It lives at least as long as the request, but hears of results only
  // where it is registered.
  static TRef<TNodeRequest*> Make(TClientChangeNotifier* notifier);

  // Neither counts a reference, and null gives null.
  static TNodeRequest* FromHandle(OpaqueNodeRequest* handle) {
    return reinterpret_cast<TNodeRequest*>(handle);
  }
  OpaqueNodeRequest* AsHandle() { return reinterpret_cast<OpaqueNodeRequest*>(this); }

  TNodeTask::Ptr GetTask() const { return CopyTaskObject()->_nodeTask; }  // null before the first
  // Of the latest task, always the same.
  TRef<NodeTaskRef> CopyTaskObject() const;
  void SetTask(TNodeTask::Ptr task);

 private:
  friend TCounted;
  explicit TNodeRequest(TClientChangeNotifier* notifier);
  ~TNodeRequest();

  const TRef<TClientChangeNotifier*> fNotifier;

  mutable UnfairLock fLock;
  TRef<NodeTaskRef> fTask = TAutoRef(new WvNodeTask(nullptr));  // guarded by fLock
};
