// The handlers that TaskTable.cpp names. Each runs on its task's queue, gets the task's node and
// answers the task's status. One that sends its result as an event stores the status first, since
// the client may look at the task at once.
#pragma once

#include <cstdint>
#include <optional>

#include "events/tasks/NodeTask.h"

// -- What clients ask for (ClientTasks.cpp)

int32_t HandleFetchProperty(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleStoreProperty(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchAttribute(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchLocationData(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchClippingData(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchBookmarkData(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchPermissionInfo(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleSetPermissionInfo(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleResolveAlias(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFetchNodeRequest(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleFindChild(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleCreateChild(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleSetAliasTarget(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleSetVirtualChildAtIndex(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleSetVirtualIndex(const TNodeTask::Ptr& task, const TNodePtr& node);

// -- What the library asks of itself (InternalTasks.cpp)

// Synchronises the node now, or sets a timer when the folder was listed too recently.
int32_t HandleThrottledSync(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleRegisterForNotification(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleRegisterInternalNotificationTask(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandlePropertyChanged(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleMarkAsUsed(const TNodeTask::Ptr& task, const TNodePtr& node);
int32_t HandleYBProviderError(const TNodeTask::Ptr& task, const TNodePtr& node);

// Until when a folder's next listing has to wait; nothing when it may run now. In microseconds.
struct SyncPace {
  uint64_t lastStart;
  uint64_t quantum;
  bool isHeldByOperation;
};
std::optional<uint64_t> DeferSyncUntil(const SyncPace& pace, uint64_t now);
