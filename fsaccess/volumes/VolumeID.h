// ROSPVolumeID, the identity of a mounted volume. A plain value: both numbers are read when it is
// made, so that comparing two never waits for a disk.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

class ROSPVolumeID {
 public:
  ROSPVolumeID() = default;             // of no volume
  explicit ROSPVolumeID(QkURLRef url);  // of the volume that holds the item; of none without one
  static ROSPVolumeID BootVolumeID();

  int16_t VRefNum() const { return fVRefNum; }
  // The device. A file system that is mounted twice is two volumes with one device.
  uint64_t VolumeID() const { return fVolumeID; }

  friend bool operator==(const ROSPVolumeID&, const ROSPVolumeID&) = default;

 private:
  int16_t fVRefNum = 0;
  uint64_t fVolumeID = 0;
};
