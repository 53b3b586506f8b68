// A fixture for tests of tasks: a client with a request.
#pragma once

#include "events/tasks/NodeRequest.h"
#include "nodes/GraphTest.h"
#include "tests/HeldQueue.h"
#include "tests/NodeClient.h"

class TaskTest : public GraphTest {
 protected:
  // Posts a task, as a call with a request does.
  TNodeTask::Ptr Post(const TNodePtr& node, NodeTaskKind kind, const TPropertyValue& value = {},
                      Property property = prNullProperty) const {
    EXPECT_EQ(node->RequestTask(kind, property, value, fRequest->AsHandle(), kNoOptions),
              kStatusPending);
    return fRequest->GetTask();
  }
  // The same, and waits until it has run.
  TNodeTask::Ptr Perform(const TNodePtr& node, NodeTaskKind kind, const TPropertyValue& value = {},
                         Property property = prNullProperty) const {
    const TNodeTask::Ptr task = Post(node, kind, value, property);
    Settle();
    return task;
  }

  static DispatchQueue* SyncQueue(const TNodePtr& node) {
    return node->GetVolumeInfo()->GetSynchingRuvoQueue();
  }

  NodeClient fClient;
  const TRef<TNodeRequest*> fRequest = TNodeRequest::Make(fClient.Notifier());
};
