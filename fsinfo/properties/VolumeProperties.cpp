// The properties that the record of the item's volume answers.
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/volumes/VolumeCalls.h"

namespace {

// std::invoke lets the callers pass a member function of the volume or a function that takes the
// volume. A record without a volume, such as a virtual one, has no such property.
template <class Getter>
int32_t AnswerFromVolume(const PropertyRead& read, Getter get) {
  return read.volume ? read.Answer(std::invoke(get, *read.volume)) : kStatusNoProperty;
}

template <class Getter>
int32_t AnswerSpace(const PropertyRead& read, bool withReclaimable, Getter get) {
  // Set before the volume is tested, so the record is marked even when there is no answer to give.
  read.record.Set(RecordFlag::kSizesWanted);
  if (!read.volume) return kStatusNoProperty;
  // Asked before the figure is read. If the volume is updated in between, a fresh figure is called
  // a guess, and not an old one final.
  const bool isCurrent = read.volume->SpaceAndCapacityAreUpToDate(withReclaimable);
  return read.Answer(std::invoke(get, *read.volume), isCurrent ? kStatusOK : kStatusNotFetched);
}

int64_t FreeAndReclaimableSpace(const TFSVolumeInfo& volume) {
  const int64_t free = volume.GetFreeSpace();
  int64_t sum = 0;
  // Falls back to the free space alone if the sum overflows or is negative. 100 free and 50
  // reclaimable give 150; 10 and -30 would give -20, so the answer is 10.
  return __builtin_add_overflow(free, volume.GetReclaimableSpace(), &sum) || sum < 0 ? free : sum;
}

}  // namespace

int32_t PropertyFunctions::GetCapacity(const PropertyRead& read) {
  return AnswerSpace(read, /*withReclaimable=*/false, &TFSVolumeInfo::GetCapacity);
}

// The reclaimable part is counted as free, so the answer stays a guess until that part is up to
// date too.
int32_t PropertyFunctions::GetFreeSpace(const PropertyRead& read) {
  return AnswerSpace(read, /*withReclaimable=*/true, FreeAndReclaimableSpace);
}

int32_t PropertyFunctions::GetReclaimableSpace(const PropertyRead& read) {
  return AnswerSpace(read, /*withReclaimable=*/true, &TFSVolumeInfo::GetReclaimableSpace);
}

int32_t PropertyFunctions::GetVolumeFormat(const PropertyRead& read) {
  return AnswerFromVolume(read, [](const TFSVolumeInfo& volume) {
    return static_cast<int16_t>(volume.GetVolumeFormat());
  });
}

int32_t PropertyFunctions::GetVolumeFormatString(const PropertyRead& read) {
  return AnswerFromVolume(read, &TFSVolumeInfo::GetVolumeFormatString);
}

int32_t PropertyFunctions::GetSystemBuildVersion(const PropertyRead& read) {
  return AnswerFromVolume(read, &TFSVolumeInfo::SystemBuildVersion);
}

int32_t PropertyFunctions::GetAboutToUnmount(const PropertyRead& read) {
  return AnswerFromVolume(read, [](const TFSVolumeInfo& volume) {
    return volume.fAboutToUnmount || volume.fUnmountAnnounced;
  });
}

int32_t PropertyFunctions::GetVolUUID(const PropertyRead& read) {
  return AnswerFromVolume(read, &TFSVolumeInfo::GetUUID);
}

int32_t PropertyFunctions::GetIgnoreOwnership(const PropertyRead& read) {
  return AnswerFromVolume(read, &TFSVolumeInfo::IsIgnoreOwnership);
}

int32_t PropertyFunctions::SetIgnoreOwnership(const PropertyWrite& write) {
  return write.With<bool>([&](bool ignore) {
    const TFSInfo& item = write.record;
    // Without a URL, or on a mount trigger, the write succeeds and does nothing.
    if (!item.ItemURL() || item.Has(RecordFlag::kMountTrigger)) return kStatusOK;
    // The sense is reversed: to ignore ownership is to have the permissions not in use, so true is
    // passed on as false.
    return _FSSetVolumePermissions(item.GetVRefNum(), /*areInUse=*/!ignore);
  });
}
