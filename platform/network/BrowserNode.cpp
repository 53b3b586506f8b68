/*
 * Reads and replaces a node's state as a whole under one lock, so no reader sees half an update.
 */
#include "platform/network/BrowserNode.h"

#include <mutex>
#include <utility>

TRef<HqBrowserNode*> HqBrowserNode::make(State state) {
  return TAutoRef<HqBrowserNode*>(new HqBrowserNode(std::move(state)));
}

HqBrowserNode::State HqBrowserNode::state() const {
  std::lock_guard guard(fLock);
  return fState;
}

void HqBrowserNode::setState(State state) {
  std::lock_guard guard(fLock);
  // The old state leaves with the parameter, after the lock is released.
  std::swap(fState, state);
}
