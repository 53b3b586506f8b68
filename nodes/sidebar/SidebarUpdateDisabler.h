// Keeps a container from following its list while that is rewritten step by step. The end of the
// container's last disabler synchronises it once. Only the containers of the tags and of the cloud
// drive heed it. Any thread may use one.
#pragma once

#include "nodes/NodePtr.h"

class TSidebarUpdateDisabler {
 public:
  explicit TSidebarUpdateDisabler(TNodePtr container);
  ~TSidebarUpdateDisabler();
  TSidebarUpdateDisabler(const TSidebarUpdateDisabler&) = delete;
  TSidebarUpdateDisabler& operator=(const TSidebarUpdateDisabler&) = delete;

  static bool IsSuspended(const TNodePtr& container);

 private:
  const TNodePtr fContainer;
};
