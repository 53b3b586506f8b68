/*
 * Maps a task's kind to the queue it runs on and the function that runs it. Small adapters give
 * functions of other shapes the one signature that a table row holds, and the table names either
 * such an adapter or a handler directly. DescribeTaskKind finds the row by binary search, so the
 * table has to stay sorted, which the build checks. The table is a constant, so lookups share no
 * changing state and take no lock.
 */
#include "events/tasks/TaskTable.h"

#include <algorithm>
#include <array>
#include <functional>
#include <type_traits>

#include "events/tasks/TaskHandlers.h"
#include "events/watching/KernelSubscriptions.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"

namespace {

using Task = const TNodeTask::Ptr&;

// A member of the node, with or without a status.
template <auto member>
int32_t Call(Task, const TNodePtr& node) {
  // Decided for each member at compile time. The result of a void member could not be returned as
  // a status, so such a member counts as a success once it has run.
  if constexpr (std::is_void_v<std::invoke_result_t<decltype(member), TNode&>>) {
    std::invoke(member, *node);
    return kStatusOK;
  } else {
    // What the member returns becomes the task's status, so it has to convert to int32_t.
    return std::invoke(member, *node);
  }
}

// The list getter is a template argument, so that each list yields a plain function. A lambda that
// captured the getter would not convert to the function pointer in TTaskKind.
template <auto openList>
int32_t OpenListAndSync(Task task, const TNodePtr& node) {
  // Called for its effect alone: the result is dropped, and the status is that of the sync that
  // follows.
  openList();
  return HandleThrottledSync(task, node);
}

// Two rows differ only in this flag. As a template argument it gives each of them a function of
// its own.
template <bool announce>
int32_t AddVolume(Task task, const TNodePtr&) {
  return TNode::HandleVolumeAdded(task, announce);
}

int32_t FlushVolumes(Task, const TNodePtr&) {
  TFSVolumeInfo::FlushVolumes(/*force=*/false);
  return kStatusOK;
}

int32_t SyncComputerName(Task, const TNodePtr&) {
  TNode::HandleSyncComputerName();
  return kStatusOK;
}

// Answers success, so a task of an unlisted kind ends without an error.
int32_t Nothing(Task, const TNodePtr&) {
  return kStatusOK;
}

// Unlike Nothing, this tells whoever posted the task that the work was not done.
int32_t NotSupported(Task, const TNodePtr&) {
  return kStatusNotSupported;
}

using enum TaskQueue;

// A new row goes where the value of its kind puts it, not at the end. The size follows from the
// rows.
constexpr auto kTaskKinds = std::to_array<TTaskKind>({
    {kTaskFetchProperty, kProperty, HandleFetchProperty},
    {kTaskStoreProperty, kSync, HandleStoreProperty},
    {kTaskFetchAttribute, kProperty, HandleFetchAttribute},
    {kTaskFetchLocationData, kSync, HandleFetchLocationData},
    {kTaskFetchClippingData, kSync, HandleFetchClippingData},
    {kTaskFetchBookmarkData, kSync, HandleFetchBookmarkData},
    {kTaskResolveAlias, kSync, HandleResolveAlias},
    {kTaskFetchNode, kSync, HandleFetchNodeRequest},
    {kTaskFindChild, kSync, HandleFindChild},
    {kTaskSetAliasTarget, kSync, HandleSetAliasTarget},
    {kTaskSetVirtualChildAtIndex, kSync, HandleSetVirtualChildAtIndex},
    {kTaskSetVirtualIndex, kSync, HandleSetVirtualIndex},
    {kTaskFetchPermissionInfo, kSync, HandleFetchPermissionInfo},
    {kTaskSetPermissionInfo, kSync, HandleSetPermissionInfo},
    {kTaskCreateFolder, kSync, HandleCreateChild},
    {kTaskCreateAlias, kSync, HandleCreateChild},
    {kTaskCreateFile, kSync, HandleCreateChild},
    {kTaskEjectVolume, kSync, Call<&TNode::VolumeEject>},
    {kTaskUnmountVolume, kSync, Call<&TNode::VolumeUnmount>},
    // LATER(network browsers): the handlers of the five server actions.
    {kTaskOpenScreenShare, kSync, NotSupported},
    {kTaskOpenServer, kSync, NotSupported},
    {kTaskDisconnectShare, kSync, NotSupported},
    {kTaskAddServerToSidebar, kSync, NotSupported},
    {kTaskRemoveServerFromSidebar, kSync, NotSupported},

    {kTaskSynchronize, kByRecord, HandleThrottledSync},
    {kTaskAddVolume, kByVolume, AddVolume</*announce=*/false>},
    {kTaskRegisterForNotification, kSync, HandleRegisterForNotification},
    // LATER(searches): the observer of one item's metadata, here and for its unregistration.
    {kTaskRegisterForGlimmark, kSync, NotSupported},
    {kTaskMarkAsUsed, kSync, HandleMarkAsUsed},
    {kTaskSubscribeWithKQueue, kSync, HandleSubscribeWithKQueue},
    {kTaskUnsubscribeWithKQueue, kSync, HandleUnsubscribeWithKQueue},
    {kTaskRemoveVolume, kSync, TNode::HandleVolumeDeleted},
    {kTaskTargetPropertyChanged, kSync, HandlePropertyChanged},
    {kTaskFlushVolumes, kSync, FlushVolumes},
    {kTaskOpenDevicesList, kSync, OpenListAndSync<TNode::GetDevicesFileList>},
    {kTaskOpenPlacesList, kSync, OpenListAndSync<TNode::GetPlacesFileList>},
    {kTaskOpenPublishedFoldersList, kSync, OpenListAndSync<TNode::GetPublishedFoldersList>},
    {kTaskExternalUnRegistration, kSync, Call<&TNode::DoExternalUnRegistration>},
    {kTaskUnregisterForGlimmark, kSync, NotSupported},
    {kTaskRegisterInternalNotification, kSync, HandleRegisterInternalNotificationTask},
    {kTaskResetGlimmarkAttributeQuery, kSync, Call<&TNode::HandleResetGlimmarkAttributeQuery>},
    {kTaskSyncComputerName, kSync, SyncComputerName},
    {kTaskAddMountedVolume, kByVolume, AddVolume</*announce=*/true>},
    {kTaskOpenProjectsList, kSync, OpenListAndSync<TNode::GetProjectsFileList>},
    {kTaskOpenRecentDocumentsList, kSync, OpenListAndSync<TNode::GetRecentDocumentsList>},
    {kTaskOpenOstrelDriveList, kSync, OpenListAndSync<TNode::GetOstrelDriveFileList>},
    {kTaskProviderError, kSync, HandleYBProviderError},
});
// Finds the first neighbours whose left kind is not less than the right one. Kinds 5, 7 pass,
// while 5, 5 or 7, 5 stop the build. The binary search below relies on this order.
static_assert(std::ranges::adjacent_find(kTaskKinds, std::greater_equal(), &TTaskKind::kind) ==
                  kTaskKinds.end(),
              "the kinds stand in ascending order, each once");

// Its kind stays kTaskNone whatever was asked for, so the asked kind cannot be read back from the
// answer.
constexpr TTaskKind kOtherKind = {kTaskNone, kSync, Nothing};

}  // namespace

const TTaskKind& DescribeTaskKind(NodeTaskKind kind) {
  // Gives the first row whose kind is not less than the asked one, which need not be a match. With
  // rows 3 and 7, asking for 5 lands on 7, and asking for 9 lands on the end.
  const auto row = std::ranges::lower_bound(kTaskKinds, kind, {}, &TTaskKind::kind);
  // The end is tested first, since it must not be dereferenced. Either answer refers to a constant
  // that lasts as long as the program.
  return row != kTaskKinds.end() && row->kind == kind ? *row : kOtherKind;
}
