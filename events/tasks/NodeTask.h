// TNodeTask, work on a node that runs on a queue of the node's volume instead of on the caller's
// thread. TNode::RequestTask and TNode::RequestInternalTask make and post one. Any thread may call.
#pragma once

#include <atomic>
#include <memory>

#include "events/tasks/TaskKinds.h"
#include "foundation/PropertyValue.h"
#include "nodes/NodePtr.h"
#include "platform/objects/UnfairLock.h"

class TNodeTask {
 public:
  using Ptr = std::shared_ptr<TNodeTask>;

  TNodeTask(TNodePtr node, NodeTaskKind kind, Property property, TPropertyValue value,
            NodeRequestOptions options);

  NodeTaskKind Kind() const { return fKind; }
  Property GetProperty() const { return fProperty; }
  const TPropertyValue& Value() const { return fValue; }
  NodeRequestOptions ValueAsOptions() const { return fValue.As<NodeRequestOptions>({}).value; }
  NodeRequestOptions RequestOptions() const { return fRequestOptions; }

  // The node to work on. A task that looks for a node replaces it with what it found, or with none.
  TNodePtr GetNode() const;
  void SetNode(TNodePtr node);

  int32_t Status() const { return fStatus; }
  // Does nothing once the task has finished.
  void SetRequestStatus(int32_t status);
  void Cancel() { SetRequestStatus(kTaskCancelled); }
  // Marks the task as running. False when it was cancelled: it has then finished.
  bool Begin();

 private:
  const NodeTaskKind fKind;
  const Property fProperty;
  const TPropertyValue fValue;
  const NodeRequestOptions fRequestOptions;
  std::atomic<int32_t> fStatus = kTaskQueued;

  mutable UnfairLock fLock;
  TNodePtr fNode;  // guarded by fLock
};
