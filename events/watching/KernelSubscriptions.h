// The handlers of the tasks that subscribe an observed folder to the kernel's event queue, and end
// that. They only keep the books (platform/watching/KernelQueue.h).
#pragma once

#include "events/tasks/NodeTask.h"

// Counted for each folder. An alias stands for its target.
int32_t HandleSubscribeWithKQueue(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleUnsubscribeWithKQueue(const TNodeTask::Ptr& task, const TNodePtr& node);
