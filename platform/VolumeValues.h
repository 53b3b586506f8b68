// Values of resource keys that tell about the volume of an item.
#pragma once

#include "platform/ErrorNumbers.h"
#include "platform/URL.h"

enum class ResourceKey : uint8_t;
struct Mount;

// Facts of a volume in one word.
enum VolumeFlag : uint64_t {
  kVolumeIsLocal = 1ull << 0,
  kVolumeIsAutomounted = 1ull << 1,
  kVolumeIsReadOnly = 1ull << 3,
  kVolumeSupportsSymbolicLinks = 1ull << 36,
  kVolumeIsCaseSensitive = 1ull << 43,
  kVolumeSupportsHardLinks = 1ull << 49,
  kVolumeFindsPathsOfIdentifiers = 1ull << 51,
  kVolumeIsJournaled = 1ull << 53,
  kVolumeTellsItsSizes = 1ull << 56,
  kVolumeSupportsHiddenFiles = 1ull << 58,
};
uint64_t VolumeFlagsOf(const Mount& volume);

ErrorNumber ReadVolumeValue(ResourceKey key, const Mount& volume, TRef<ZvObject*>& value);
