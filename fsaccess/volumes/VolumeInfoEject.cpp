// How a volume leaves.
#include <algorithm>

#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/volumes/VolumeCalls.h"
#include "tamsket/Status.h"

int32_t TFSVolumeInfo::Eject() {
  if (fOperationCount != 0) return kStatusLockRefused;
  std::vector<Ptr> others = CopyVolumeInfos();
  std::erase_if(others, [&](const Ptr& other) {
    return other.get() == this || !AreVolumesOnOneDisk(VRefNum(), other->VRefNum());
  });
  // An operation whose volume left between two files would go on in the folder underneath.
  if (std::ranges::any_of(others, [](const Ptr& other) { return other->fOperationCount != 0; }))
    return Unmount();
  for (const Ptr& other : others) other->Flush(true);
  EjectWithOptions(UnmountScope::WholeDisk);
  return 0;
}

int32_t TFSVolumeInfo::Unmount() {
  if (fOperationCount != 0) return kStatusLockRefused;
  EjectWithOptions(UnmountScope::ThisVolume);
  return 0;
}

void TFSVolumeInfo::EjectWithOptions(UnmountScope scope) {
  Flush(true);
  LowLevelFlush();
  UnmountVolume(VRefNum(), scope);
}
