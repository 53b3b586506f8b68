// Values of resource keys that tell about the volume of an item.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/ErrorNumbers.h"

enum class ResourceKey : uint8_t;
struct Mount;

// Facts of a volume in one word.
enum VolumeFlag : uint64_t {
  kVolumeIsLocal = 1ull << 0,
  kVolumeIsAutomounted = 1ull << 1,
  kVolumeIsNotBrowsed = 1ull << 2,  // a desktop does not show it
  kVolumeIsReadOnly = 1ull << 3,
  kVolumeIsRemovable = 1ull << 6,
  kVolumeIsInternal = 1ull << 7,
  kVolumeIsDiskImage = 1ull << 9,
  kVolumeSupportsSymbolicLinks = 1ull << 36,
  kVolumeSupportsKernelCopy = 1ull << 38,  // its server copies files without sending them here
  kVolumeIsCaseSensitive = 1ull << 43,
  kVolumeHasNoRootDates = 1ull << 46,
  kVolumeSupportsHardLinks = 1ull << 49,
  kVolumeFindsPathsOfIdentifiers = 1ull << 51,
  kVolumeIsJournaled = 1ull << 53,
  kVolumeTellsItsSizes = 1ull << 56,
  kVolumeSupportsHiddenFiles = 1ull << 58,
  kVolumeSupportsCloning = 1ull << 61,

  // No volume has these here.
  kVolumeIsMediaPlayer = 1ull << 12,
  kVolumeIsOptical = 1ull << 14 | 1ull << 15 | 1ull << 20 | 1ull << 21,  // any of them
  kVolumeIsLeftOut = 1ull << 16,
  kVolumeIsMobileBackup = 1ull << 22,
  kVolumeCanBeRenamed = 1ull << 41,
  kVolumeSupportsAccessLists = 1ull << 47,  // with entries that deny, in their order
  kVolumeReportsRemoteEvents = 1ull << 57,
  kVolumeSupportsCompression = 1ull << 59,  // that a copy has to know about
};
// Only what the mask asks for is found out.
uint64_t VolumeFlagsOf(const Mount& volume, uint64_t mask);

// Whether people may take the volume's disk away: one that is built in stays, and so does the one
// that the system runs from. An image on that can go.
bool IsVolumeEjectable(const Mount& volume);

// A URL of the volume's root folder that knows nothing yet.
TRef<ZvURL*> VolumeURLOf(const Mount& volume);

// The same for a notice about the volume. It tells the volume's two numbers, and that it is one,
// without asking it: by then it may be gone, or its server may never answer.
TRef<ZvURL*> VolumeNoticeURLOf(const Mount& volume);
bool IsToldByVolumeNotice(ResourceKey key, QkURLRef url, TRef<ZvObject*>& value);

ErrorNumber ReadVolumeValue(ResourceKey key, const Mount& volume, TRef<ZvObject*>& value);
