/*
 * Opens and closes the node graph for clients that share one count. The first open prepares the
 * process once, drops volumes that left in the meantime, starts the watching and synchronizes the
 * volumes; the last close undoes the watching and the nodes but not the preparation. Both run
 * under the context mutex from start to end, so an open waits until a close is complete.
 */
#include "nodes/globals/StartAndStop.h"

#include <mutex>

#include "events/EventBatch.h"
#include "events/watching/SystemNotifications.h"
#include "foundation/Log.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/globals/VolumeRecords.h"
#include "nodes/providers/CloudNotices.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/items/DisplayName.h"
#include "platform/system/ComputerName.h"
#include "platform/threads/NotificationCenter.h"
#include "platform/types/Applications.h"
#include "platform/volumes/Mounts.h"

namespace {

// The setting is stored before the notices go out, so whoever reads a name in answer to one gets
// it by the new setting.
void DisplayNameChangedCallback() {
  TQkURLInfo::SetShowAllExtensions(_XjGetShowAllExtensionsPreference());
  if (const TNodePtr places = TNode::GetPlacesNode()) places->NotifyNameChanges();
}

// These go on after the last close.
void ObserveSystemSettings() {
  // Allocated once and never freed, so the watch isn't ended by a destructor when the process
  // exits.
  [[gnu::used]] static const auto& sDynamicStore = *new TRef(VhDynamicStore::watchComputerName(
      DispatchQueue::global(DispatchQueue::Priority::Default), TNode::ComputerNameChangedCallback));
  QkNotificationCenter::local().addObserver(nullptr, kXjShowAllExtensionsChangedNotification,
                                            nullptr,
                                            [](auto&&...) { DisplayNameChangedCallback(); });
  QkNotificationCenter::distributed().addObserver(
      nullptr, kDownloadChangedNotification, nullptr,
      [](QkNotificationCenter&, const void*, QkStringRef, QkTypeRef path, QkDictionaryRef) {
        TNode::DownloadChangedCallback(path);
      });
}

// Runs once in the process, not once for each open. The observers come last, when the nodes that
// their callbacks use have been set up.
void InitializeProcess() {
  InitializeStrings();
  TQkURLInfo::Initialize();
  TFSInfo::Validate();
  InitializeDebugFlags();
  TNode::Initialize();
  ObserveSystemSettings();
}

// Nobody reports an unmount while the library is closed. A volume outlasts the close when something
// on it is observed, or when the task that adds it comes late.
void RemoveVolumesThatLeft() {
  const TNodePtr boot = TGlobalNodes::BootNode();
  if (!boot) return;
  const MountTable::Ptr mounts = MountTable::current();  // this asks no server
  TNodeEventPtrs events;
  for (const TNodePtr& folder : boot->RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    const TNode::Volume volume = folder->IsVolume() ? folder->GetVolumeInfo() : nullptr;
    // The volume with the home folder stays even if the mount table lacks it. The events are only
    // gathered here and go out together after the walk.
    if (volume && !volume->fHoldsHomeFolder && !mounts->volume(volume->VRefNum()))
      folder->Remove(/*removeStoreProperties=*/false, &events);
  }
  events.SendNotifications();
}

}  // namespace

// The results are dropped on purpose: the calls are made so that these nodes exist from now on.
void TNode::Initialize() {
  TGlobalNodes::RootNode();
  TGlobalNodes::BootNode();
  TGlobalNodes::HomeNode();
}

void TNode::SynchronizeVolumes() {
  const TNodePtr root = TGlobalNodes::RootNode();
  bool started = false;
  root->HandleSyncCompleted(root->HandleSyncStarted(kSyncByClient | kSyncPopulate, started));
}

void OpenGraph() {
  const std::lock_guard guard(TContext::ContextMutex());
  PrepareVolumeRecords();  // once the open is counted, other threads look for nodes
  // Only the open that finds the library closed goes on; the others just add to the count.
  if (!TContext::CountOpen()) return;
  static std::once_flag isInitialized;
  std::call_once(isInitialized, InitializeProcess);
  // Needed at each reopening, so it stands outside the part that runs once. It looks for the boot
  // node, which that part has made.
  RemoveVolumesThatLeft();
  TSystemNotificationTask::MakeSystemNotificationTask();
  TNode::SynchronizeVolumes();
  TGlobalNodes::OpenListsOfEarlyContainers();
  SetLogWithVantlog(false);
}

void CloseGraph() {
  const std::lock_guard guard(TContext::ContextMutex());
  // After two opens, the first close ends here and the nodes stay.
  if (!TContext::CountClose()) return;
  // The stores are written before the nodes are let go, because the teardown doesn't write them.
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
  // LATER(searches): TNodeQuery::StopAnyQueries.
  TSystemNotificationTask::FinalizeSystemNotificationTask();
  TNode::Finalize();
}
