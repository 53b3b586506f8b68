// What each kind of task does, and on which queue.
#pragma once

#include <cstdint>

#include "events/tasks/NodeTask.h"

enum class TaskQueue : uint8_t {
  kSync,      // the volume's, which also lists its folders
  kProperty,  // the volume's other one, so that a value never waits for a long listing
  kByRecord,  // kSync for a container, else kProperty
  kByVolume,  // kSync when the volume that the task names has no server, else one of its own
};

struct TTaskKind {
  NodeTaskKind kind;
  TaskQueue queue;
  // Gets the task's node, and answers the task's status.
  int32_t (*run)(const TNodeTask::Ptr& task, const TNodePtr& node);
};

// A kind that is not in the table does nothing, on the sync queue.
const TTaskKind& DescribeTaskKind(NodeTaskKind kind);
