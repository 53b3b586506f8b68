#include "nodes/volumes/VolumeFavorites.h"

#include <atomic>

#include "foundation/Activity.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/Node.h"
#include "nodes/sidebar/SidebarEntries.h"
#include "platform/volumes/Mounts.h"

namespace {

// Volumes often come several at a time, and one run serves them all.
std::atomic<bool> gIsResolutionPending = false;

void ResolveFavoritesWithoutTarget() {
  gIsResolutionPending = false;  // a volume that comes from now on gets another run
  if (!TContext::sManageSidebar || !TContext::IsOpen()) return;
  for (const TNodePtr& favorite : GetSidebarFavorites()) {
    const TFSInfo::Ptr record = favorite->GetFSInfo();
    // After a quick remount it may have found its target in what was left of the old volume.
    const bool hasTarget = TNode::Validate(favorite->GetAliasTarget().get()) == kStatusOK;
    if (hasTarget || record->IsOstrelSidebarEntry() || record->IsOstrelLibrarySidebarEntry())
      continue;
    RunNowOrWhenServerAnswers(*favorite,
                              [favorite] { favorite->ResolveSharedFileListAliasIfNeeded(); });
  }
}

// 0 unless the favourite has a target on a local volume.
int16_t VolumeOfTarget(const TNode& favorite) {
  const TNodePtr target = favorite.GetAliasTarget();
  return target && !target->IsVirtual() && target->IsLocalVolume() ? target->GetVRefNum() : 0;
}

void Hide(TNode& favorite) {
  favorite.ClearAliasTarget(/*notify=*/false);
  bool hidden = true;
  favorite.SetProperty(prHideInWayfenSidebar, &hidden, /*request=*/nullptr, /*notify=*/true,
                       kForVolumeChange);
}

}  // namespace

void HideSidebarFavoritesForVolumeGoingAway(int16_t vRefNum) {
  for (const TNodePtr& favorite : GetSidebarFavorites()) {
    if (VolumeOfTarget(*favorite) == vRefNum) Hide(*favorite);
  }
}

void HideSidebarFavoriteIfVolumeIsGone(TNode& favorite) {
  const int16_t vRefNum = VolumeOfTarget(favorite);
  if (vRefNum != 0 && !MountTable::current()->volume(vRefNum)) Hide(favorite);
}

void ResolveHiddenSidebarFavorites() {
  static const auto& queue = *new TRef(DispatchQueue::make("ResolveHiddenSidebarFavorites"));
  if (!gIsResolutionPending.exchange(true))
    queue->async([] { ExceptionSafeBlock(ResolveFavoritesWithoutTarget); });
}
