// What the system does with blocks on queues.
#pragma once

#include "platform/threads/Dispatch.h"

// Runs a block on a queue, later.
inline void DispatchActivity(dispatch_queue_t queue, Block block) {
  queue->async(std::move(block));
}

// Runs a block now. An exception of the platform does not reach the caller: it is logged, and
// thrown again on the main thread once that runs its loop. Any other passes through. What runs on
// the system's queues and timers goes through this, since an exception that leaves a queue's block
// ends the process.
void ExceptionSafeBlock(const Block& block);
