// The calls that name a volume by its number. None waits for a disk. Any thread may call.
#pragma once

#include <cstdint>
#include <string>

#include "platform/items/URL.h"

// The status of a number that no mounted volume has; the result is then left alone.
inline constexpr int32_t kNoSuchVolume = -35;

struct FSVolumeInfo {
  uint16_t signature = 0;  // VolumeSignature
  uint16_t filesystemID = 0;
  std::string typeName;  // "ext4", "msdos", "smbfs"
  std::string mountedFrom;
  TRef<ZvURL*> root;  // where it is mounted now
};
// Succeeds for every volume that is mounted.
int32_t FSGetVolumeInfo(int16_t volume, FSVolumeInfo& info);

// The volume at "/".
int16_t YjGetBootDrive();

// Whether the owners and permissions of the volume's items count. They always do, and switching
// that off fails with -50.
int32_t _FSGetVolumePermissions(int16_t volume, bool& areInUse);
int32_t _FSSetVolumePermissions(int16_t volume, bool areInUse);

bool IsVolumeReadOnly(int16_t volume);
// Whether all disks of the volume are. False for one without a disk.
bool IsVolumeOnSolidState(int16_t volume);
// Whether two volumes have a disk or their file system in common.
bool AreVolumesOnOneDisk(int16_t a, int16_t b);
