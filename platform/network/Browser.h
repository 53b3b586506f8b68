// A browser finds the things of one kind on the network, and presents them as a tree of nodes.
// Any thread may call. Functions that return int32_t return a status.
//
// LATER(network browsers): the browsers themselves, with their children and notices.
#pragma once

#include <cstdint>

#include "platform/network/BrowserNode.h"

class HqBrowser : public ZvObject {
 public:
  // Discovery runs below a node while that is open. The protocol may be null.
  virtual int32_t openNode(HqNodeRef node, QkStringRef protocol, unsigned long flags) = 0;
  virtual int32_t closeNode(HqNodeRef node) = 0;
  // No notice begins after this. One may be running.
  virtual void invalidate() = 0;
};
using HqBrowserRef = HqBrowser*;
