// What the graph does about the notices of the volume observer. The nodes themselves come and go
// in tasks, so that one volume that does not answer holds up no notice about another.
#include <chrono>

#include "events/watching/ChangeOptions.h"
#include "events/watching/SystemNotifications.h"
#include "foundation/Activity.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/volumes/LastVolumeNodes.h"
#include "nodes/volumes/VolumeFavorites.h"

namespace {

// The mount point is looked at again after this, in case a task was still adding the volume.
constexpr std::chrono::seconds kSecondLookDelay(5);

// Whether the volumes that were there at the first open have all been reported.
std::atomic<bool> gAlreadyMounted = false;

template <class... Args>
void LogError(const char* format, const Args&... args) {
  LogMessage(TLogCategory::General, QkLogLevel::Error, format, args...);
}

// Whether that changes prIsAboutToUnmount. The automounter's volumes leave without a warning.
bool SetUnmountAnnounced(TFSVolumeInfo& volume, bool announced) {
  if (volume.Traits().fIsAutomounted) return false;
  return volume.fUnmountAnnounced.exchange(announced) != announced && !volume.fAboutToUnmount;
}

bool NeverLeaves(int16_t vRefNum) {
  const TNodePtr home = TGlobalNodes::GetIfMade(GlobalNode::kHome);  // asks no disk
  return vRefNum == TQkURLInfo::GetBootVRefNum() || (home && vRefNum == home->GetVRefNum());
}

void Mounted(QkURLRef url) {
  if (!TQkURLInfo::GetBooleanProperty(url, kQkURLIsVolumeKey)) return;
  TGlobalNodes::RootNode()->RequestInternalTask(
      gAlreadyMounted ? kTaskAddMountedVolume : kTaskAddVolume, TPropertyValue(url));
}

void WillUnmount(ROSPVolumeID id) {
  if (const TNode::Volume volume = TFSVolumeInfo::VolumeInfoFor(id)) {
    const bool changed = SetUnmountAnnounced(*volume, true);
    volume->FlushPropertyStores();
    const TNodePtr node = TNode::GetVolumeNode(id, /*add=*/false);
    if (node && changed) node->SendNotification(kEventPropertyChanged, node, prIsAboutToUnmount);
  }
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
}

void UnmountCancelled(ROSPVolumeID id) {
  const TNode::Volume volume = TFSVolumeInfo::VolumeInfoFor(id);
  const bool changed = volume && SetUnmountAnnounced(*volume, false);
  const TNodePtr node = TNode::GetVolumeNode(id, /*add=*/false);
  if (!node) return;
  node->RequestInternalTask(kTaskSynchronize);
  if (changed) node->SendNotification(kEventPropertyChanged, node, prIsAboutToUnmount);
}

void LookAgainLater(QkURLRef url) {
  const TString path = TQkURLInfo::FileSystemRepresentation(url, /*resolveAgainstBase=*/true);
  if (path.IsEmpty()) {
    if (LogWithVantlogEnabled())
      LogError("No path for url passed to QkVolumeObserverCallback %{public}@", SanitizedURL(url));
    return;
  }
  TSystemNotificationTask::SystemNotificationQueue()->after(kSecondLookDelay, [path] {
    if (TNode::IsContextOpen())
      ExceptionSafeBlock([&] { TNode::HandleChange(path, kChangeIsUnmount); });
  });
}

void Unmounted(ROSPVolumeID id, QkURLRef url) {
  const int16_t vRefNum = id.VRefNum();
  TNodePtr node = TakeLastNodeOfVolume(vRefNum);
  if (!node) node = TNode::GetVolumeNode(id, /*add=*/false);  // it is just being added
  if (node && !NeverLeaves(vRefNum)) {
    const TNode::Volume volume = TFSVolumeInfo::VolumeInfoFor(id);
    if (volume && volume->Traits().fIsLocal) HideSidebarFavoritesForVolumeGoingAway(vRefNum);
    node->SendNotification(kEventVolumeChanged, node);
    if (volume) SetUnmountAnnounced(*volume, false);
    if (!node->IsRemoved()) node->RequestInternalTask(kTaskRemoveVolume, TPropertyValue(vRefNum));
  } else if (LogWithVantlogEnabled()) {
    LogError("TNode::GetVolumeNode for vRefNum == %d failed (%{public}@)", vRefNum,
             SanitizedURL(url));
  }
  LookAgainLater(url);
}

void Moved(ROSPVolumeID id) {
  if (const TNodePtr node = TNode::GetVolumeNode(id, /*add=*/false)) {
    node->GetVolumeInfo()->SetMountPoint();
    // The folder that held the mount point would drop this node later, from the super root too.
    if (const TNodePtr parent = node->GetParent()) parent->HandleSync(kSyncPopulate);
  }
  if (const TNodePtr node = TNode::GetVolumeNode(id, /*add=*/true))
    node->RequestInternalTask(kTaskSynchronize, TPropertyValue(kSyncRecordOnly));
}

}  // namespace

void TNode::QkVolumeObserverCallback(VolumeEvent event, QkURLRef url, QkStringRef name) {
  if (event == kVolumesListed) {
    gAlreadyMounted = true;
    return;
  }
  const ROSPVolumeID id(url);
  if (id.VRefNum() == 0) {
    if (LogWithVantlogEnabled()) {
      LogError(
          "TNode::QkVolumeObserverCallback vRefNum == kFSInvalidVolumeRefNum for event %lu, "
          "%{public}@",
          static_cast<unsigned long>(event), SanitizedURL(url));
    }
    return;
  }
  if (gAlreadyMounted && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Default,
               "TNode::QkVolumeObserverCallback %lu %{public}@: %{public}@ (%{public}@)",
               static_cast<unsigned long>(event), SanitizedStr(name), SanitizedURL(url),
               ZvNumber::with(id.VRefNum()));
  }

  switch (event) {
    case kVolumeMounted:
      return Mounted(url);
    case kVolumeWillUnmount:
      return WillUnmount(id);
    case kVolumeUnmountCancelled:
      return UnmountCancelled(id);
    case kVolumeUnmounted:
      return Unmounted(id, url);
    case kVolumeMoved:
      return Moved(id);
    default:
      return;
  }
}
