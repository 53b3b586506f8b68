// How much a volume holds, and how much of that is free.
#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/volumes/VolumeSpace.h"

TFSVolumeInfo::Space TFSVolumeInfo::CopySpace() const {
  const std::lock_guard guard(fLock);
  return fSpace;
}

bool TFSVolumeInfo::SpaceAndCapacityAreUpToDate(bool withReclaimable) const {
  const Space space = CopySpace();
  return space.isValid && (!withReclaimable || space.reclaimable >= 0);
}

void TFSVolumeInfo::RecalculateFreeSpaceAndCapacity(bool withReclaimable) const {
  if (fUnmountAnnounced || fAboutToUnmount) return;
  if (fTraits.fHasNoVolumeSizes) {
    const std::lock_guard guard(fLock);
    fSpace = {kSizeUnavailable, kSizeUnavailable, kSizeUnavailable, 0, true};
    return;
  }

  const TRef<QkURLRef> root = CurrentRoot();
  VolumeSpace found;
  const bool isRead = root && Files::ReadSpace(*root->path(), found) == kNoError;
  const bool wantsReclaimable = isRead && withReclaimable && CopySpace().reclaimable < 0;
  if (wantsReclaimable && gFullEnvironment && fTraits.fIsLocal && !fTraits.fDontBrowse)
    UpdateReusableSpaceOnVolumes();

  const std::lock_guard guard(fLock);
  fSpace.isValid = true;
  if (!isRead) return;
  fSpace.capacity = static_cast<int64_t>(found.total);
  fSpace.free = static_cast<int64_t>(found.available);
  const bool isPlausible = fSpace.capacity >= 0 && fSpace.free >= 0;
  fSpace.used = isPlausible ? fSpace.capacity - fSpace.free : kSizeUnavailable;
  if (wantsReclaimable) fSpace.reclaimable = std::max<int64_t>(fSpace.reclaimable, 0);
}

void TFSVolumeInfo::InvalidateFeeSpaceAndCapacityOfContainer() {
  const auto invalidate = [](TFSVolumeInfo& volume) {
    const std::lock_guard guard(volume.fLock);
    volume.fSpace.isValid = false;
  };
  invalidate(*this);
  if (fIdentity.VolumeID() == 0) return;
  for (const Ptr& other : CopyVolumeInfos()) {
    if (other->fIdentity.VolumeID() == fIdentity.VolumeID()) invalidate(*other);
  }
}

void TFSVolumeInfo::UpdateReusableSpaceOnVolumes() {
  IVolumeDelegate* const delegate = gVolumeDelegate;
  for (const Ptr& volume : CopyVolumeInfos()) {
    const int64_t reclaimable = volume->ReusableSpaceOnVolume();
    std::unique_lock guard(volume->fLock);
    const bool hasChanged = std::exchange(volume->fSpace.reclaimable, reclaimable) != reclaimable;
    guard.unlock();
    if (hasChanged && delegate) delegate->ReclaimableSpaceChanged(volume->fIdentity);
  }
}
