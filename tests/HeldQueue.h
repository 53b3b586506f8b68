// Keeps a serial queue busy, so that a test can line up work on it.
#pragma once

#include "platform/threads/Dispatch.h"

class HeldQueue {
 public:
  // Returns once the queue has run what was on it.
  explicit HeldQueue(DispatchQueue* queue) : fQueue(queue) {
    const TRef<DispatchSemaphore*> held = DispatchSemaphore::make(0);
    queue->async([held, released = fReleased] {
      held->signal();
      released->wait();
    });
    held->wait();
  }
  HeldQueue(const HeldQueue&) = delete;
  // Returns once the queue has run what was lined up.
  ~HeldQueue() {
    fReleased->signal();
    fQueue->sync([] {});
  }

 private:
  const TRef<DispatchQueue*> fQueue;
  const TRef<DispatchSemaphore*> fReleased = DispatchSemaphore::make(0);
};
