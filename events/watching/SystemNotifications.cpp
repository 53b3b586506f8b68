/*
 * Connects outside sources of news to the graph: streams of disk changes, the volume observer, a
 * notice about purgeable space, and notification centres. The constructor hooks all of them up and
 * the destructor unhooks them, while the queue and the busy folders outlive the object. Disk
 * events arrive on the serial queue and go to TNode by path; notices about a volume are first
 * turned into its node by number. Observing a directory uses both a stream and a watch.
 */
#include "events/watching/SystemNotifications.h"

#include <array>
#include <span>
#include <utility>

#include "events/watching/BusyFolders.h"
#include "events/watching/ChangeOptions.h"
#include "events/watching/Watching.h"
#include "foundation/Activity.h"
#include "foundation/StoreNames.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/traits/RegionRestrictions.h"
#include "platform/objects/Locale.h"
#include "platform/system/MissingServices.h"
#include "platform/threads/NotificationCenter.h"
#include "platform/types/Applications.h"

namespace {

TSystemNotificationTask* gSystemNotificationTask = nullptr;  // guarded by the context mutex

// -- Changes on disk

void HandleFlickposts(std::span<const FolderEvent> events) {
  for (const FolderEvent& event : events) {
    // Compared as a whole, not as a bit: an event that carries further flags is still handled.
    if (event.flags == kFolderWasMountedOn) continue;  // the volume observer tells
    const TString path = ZvString::withFileName(event.path);
    ExceptionSafeBlock([&] {
      if (event.flags == kFolderTreeIsWatched) return HandleTreeIsWatched(path);
      TNode::HandleChange(path, OptionsOfChange(event.flags));
    });
  }
}

// It outlives a close, as the registrations that it counts do.
TBusyFolders& BusyFolders() {
  // Asked outside the guard below, since it may have to look the home folder up.
  const TString userLibrary = TGlobalNodes::UserLibraryPath();
  // Built once and never destroyed. The path is fetched on every call, but only the first call's
  // value is used.
  static auto& folders = *new TBusyFolders(
      userLibrary, TSystemNotificationTask::SystemNotificationQueue(), HandleFlickposts);
  return folders;
}

WatchDepth DepthFor(bool deep) {
  return deep ? WatchDepth::Tree : WatchDepth::Folder;
}

// -- Notices

TNodePtr VolumeOfNotice(QkDictionaryRef userInfo) {
  // A missing dictionary, a missing key or a value that is not a number all give 0, which stands
  // for no volume.
  const QkNumberRef number =
      userInfo ? qk_cast<QkNumberRef>(userInfo->objectForKey(kVolumeRefNumKey)) : nullptr;
  const auto vRefNum = static_cast<int16_t>(number ? number->int64Value() : 0);
  return vRefNum != 0 ? TNode::GetVolumeNode(vRefNum, /*add=*/false) : TNodePtr();
}

// The exchange answers the old mark, so a repeated start finds true already there and sends
// nothing. While fUnmountAnnounced is set, the property is true either way, so the mark changes
// without an event.
template <bool hasStarted>
void UMNotificationCallback(QkDictionaryRef userInfo) {
  const TNodePtr node = VolumeOfNotice(userInfo);
  const TNode::Volume volume = node ? node->GetVolumeInfo() : nullptr;
  if (!volume) return;
  // The property is true while either mark is set.
  if (volume->fAboutToUnmount.exchange(hasStarted) != hasStarted && !volume->fUnmountAnnounced)
    node->SendNotification(kEventPropertyChanged, node, prIsAboutToUnmount);
}

struct ObservedNotice {
  QkNotificationCenter& center;
  QkStringRef name;
  void (*callback)(QkDictionaryRef userInfo);
};

// Both the constructor and the destructor go through this list, so what is removed is what was
// added. The callbacks capture nothing, as plain function pointers require.
auto ObservedNotices() {
  QkNotificationCenter& distributed = QkNotificationCenter::distributed();
  return std::to_array<ObservedNotice>({
      {distributed, kUnmountAssistantStarted, UMNotificationCallback</*hasStarted=*/true>},
      {distributed, kUnmountAssistantEnded, UMNotificationCallback</*hasStarted=*/false>},
      {distributed, kXjNotificationVesperholtChange,
       [](QkDictionaryRef) { TNode::UpdateDozewellCachedProperties(); }},
      {distributed, kFSFileManagerVolumePropertyChanged, TNode::VolumeIconChanged},
      {QkNotificationCenter::local(), kQkLocaleCurrentLocaleDidChangeNotification,
       [](QkDictionaryRef) { TRegionRestrictionManager::CurrentLocaleChanged(); }},
  });
}

}  // namespace

// A notice that leads to no node is dropped.
void TNode::VolumeIconChanged(QkDictionaryRef userInfo) {
  if (const TNodePtr node = VolumeOfNotice(userInfo)) node->HandleSync(kSyncRecordOnly);
}

// Detached from its owner and kept in a static, so it stays the same queue when the library is
// closed and opened again.
DispatchQueue* TSystemNotificationTask::SystemNotificationQueue() {
  static DispatchQueue* const queue = DispatchQueue::make("TSystemNotificationTask").detach();
  return queue;
}

// Does nothing when the task exists already.
void TSystemNotificationTask::MakeSystemNotificationTask() {
  if (!gSystemNotificationTask) gSystemNotificationTask = new TSystemNotificationTask;
}

// The pointer is cleared before the destructor runs. Without a task this deletes null, which does
// nothing.
void TSystemNotificationTask::FinalizeSystemNotificationTask() {
  delete std::exchange(gSystemNotificationTask, nullptr);
}

// The volume observer and the token are set up before the body runs, in the order in which the
// class declares them.
TSystemNotificationTask::TSystemNotificationTask()
    : fVolumeObserver(_QkVolumeObserverCreate(kAllVolumeEvents, TNode::QkVolumeObserverCallback)),
      fPurgeableToken(notify_register_dispatch("OMBREVICK_PURGEABLE_UPDATED",
                                               SystemNotificationQueue(),
                                               TFSVolumeInfo::UpdateReusableSpaceOnVolumes)) {
  // Set before the root stream starts, so that the stream has the rule from its first event.
  FlickpostsIgnoreItemsNamed(kStoreDraftName);
  BusyFolders().StartObserving();
  // The list is a temporary that ends with the loop, so each observer copies its callback instead
  // of referring to the row.
  for (const ObservedNotice& notice : ObservedNotices()) {
    notice.center.addObserver(
        this, notice.name, nullptr,
        [callback = notice.callback](QkNotificationCenter&, const void*, QkStringRef, QkTypeRef,
                                     QkDictionaryRef info) { callback(info); });
  }
  // A registration outlives a close, and nothing was reported for its folder since.
  if (const TNodePtr boot = TGlobalNodes::GetIfMade(GlobalNode::kBoot))
    boot->RecursiveSyncOfObserveNodes();
}

// Ends the root stream only. The streams of busy trees stay for the registrations still counted
// there. Notices were added with this object as the observer, so they are removed by the same
// pointer.
TSystemNotificationTask::~TSystemNotificationTask() {
  for (const ObservedNotice& notice : ObservedNotices())
    notice.center.removeObserver(this, notice.name, nullptr);
  notify_cancel(fPurgeableToken);
  BusyFolders().StopObserving();
  fVolumeObserver->invalidate();
}

// The stream is there before the watch, and goes after it.
void TSystemNotificationTask::StartObservingDirectory(const TString& path, bool deep) {
  if (path.IsEmpty()) return;
  // A deep watch also covers busy trees below the folder, which the root stream leaves out, so it
  // has to start a stream for one. A shallow watch above such a tree needs only the root stream.
  BusyFolders().StartObservingDirectory(path, /*allowEnclosing=*/deep);
  FlickpostsObserveFolder(path.Held(), DepthFor(deep));
}

// Pass the same path and depth as at the start, since both the watch and the tree's count are
// found by them.
void TSystemNotificationTask::StopObservingDirectory(const TString& path, bool deep) {
  if (path.IsEmpty()) return;
  FlickpostsStopObservingFolder(path.Held(), DepthFor(deep));
  BusyFolders().StopObservingDirectory(path, /*allowEnclosing=*/deep);
}
