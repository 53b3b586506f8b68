// The tasks that the library posts for itself.
#include "events/tasks/ExternalSources.h"
#include "events/tasks/TaskHandlers.h"
#include "events/watching/Watching.h"
#include "foundation/Time.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/icons/VyIcon.h"
#include "platform/lists/SharedFileList.h"

namespace {

// In microseconds. A folder that an operation works on is listed all the same after this long.
constexpr uint64_t kLongestWaitForOperation = 20'000'000;
constexpr uint64_t kOperationRetryInterval = 1'000'000;

bool IsPaced(const TFSInfo& record, NodeRequestOptions options) {
  return record.IsContainer() && !record.IsAlias() && !HasAny(options, kSyncRecordOnly) &&
         record.VirtualType() != FSInfoVirtualType::AllCloudLibraries &&
         record.VirtualType() != FSInfoVirtualType::AllDataSeparatedCloudLibraries;
}

void TakeIconOfTarget(const TNodePtr& entry, const TFSInfo& target) {
  const TFSInfo::Ptr record = entry->GetFSInfo();
  const TRef<IconRef> icon = target.CopyIconRef();
  if (!icon || !record->SetIconRef(icon.get(), /*provisional=*/false)) return;
  record->SetVyIcon(target.GetVyIcon().get());
  record->FetchXqSymbolForSidebar();
  entry->SendNotification(kEventPropertyChanged, entry, prIconRef);
}

}  // namespace

std::optional<uint64_t> DeferSyncUntil(const SyncPace& pace, uint64_t now) {
  if (pace.isHeldByOperation) {
    if (now > pace.lastStart + kLongestWaitForOperation) return std::nullopt;
    return now + kOperationRetryInterval;
  }
  if (now >= pace.lastStart + pace.quantum) return std::nullopt;
  return pace.lastStart + pace.quantum;
}

int32_t HandleThrottledSync(const TNodeTask::Ptr& task, const TNodePtr& node) {
  const NodeRequestOptions options = task->ValueAsOptions();
  if (IsPaced(*node->GetFSInfo(), options)) {
    const SyncPace pace = {
        .lastStart = node->GetChildrenList()->LastSyncStartTime(),
        .quantum = node->AdjustedSyncQuanta(),
        .isHeldByOperation = !node->IsVirtual() && !node->IsSynchingAppropriate()};
    if (const auto deadline = DeferSyncUntil(pace, TTime::MicrosecondsSinceStartup())) {
      node->SetTimerToDispatchSyncRequest(*deadline, options);
      return kStatusOK;
    }
  }
  WatchBeforeListing(node);
  node->HandleSync(options);
  return kStatusOK;
}

int32_t HandleRegisterForNotification(const TNodeTask::Ptr& task, const TNodePtr& node) {
  if (node->ChildRegistrationCount() == 0) return kStatusOK;
  WatchBeforeListing(node);
  const bool isWatchNew = node->GetExternalRegistration().fWatches.TakeIsNew();
  const bool areSourcesNew = node->DoExternalRegistration();
  if (isWatchNew || areSourcesNew || HasAny(task->RequestOptions(), kFetchNow))
    node->HandlePopulate(/*scavenge=*/false, /*prefetch=*/false);
  return kStatusOK;
}

int32_t HandleRegisterInternalNotificationTask(const TNodeTask::Ptr&, const TNodePtr& node) {
  node->RegisterForInternalNotifications(node, kNotifySelf | kNotifyChildren);
  return kStatusOK;
}

int32_t HandlePropertyChanged(const TNodeTask::Ptr& task, const TNodePtr& node) {
  if (node->VirtualType() == FSInfoVirtualType::CloudLibrary)
    return node->HandleSync(kSyncRecordOnly);
  const Property code = task->Value().As<Property>(prNullProperty).value;
  if (code != prDisplayName && code != prName && code != prIconRef) return kStatusOK;

  const TRef<XjSharedFileListItemRef> item = node->CopyXjSharedFileListItemRef();
  const TNodePtr target = node->GetAliasTarget();
  if (!item || !target) return kStatusOK;
  XjSharedFileListItemUpdate(item.get());
  if (code == prIconRef) TakeIconOfTarget(node, *target->GetFSInfo());
  return kStatusOK;
}

int32_t HandleMarkAsUsed(const TNodeTask::Ptr&, const TNodePtr& node) {
  if (!node->IsVirtual()) node->MarkAsUsed();
  return kStatusOK;
}

int32_t HandleYBProviderError(const TNodeTask::Ptr&, const TNodePtr& node) {
  node->SendNotification(kEventPropertyChanged, node, prUbiquityStatus);
  return kStatusOK;
}
