// Takes volumes away, and their disks.
//
// What the kernel refuses to an ordinary user is asked of udisks2 (DiskService.h); without that the
// refusal stands. The service knows devices, not mounts: it is not asked for a volume without a
// block device, nor for a single volume whose device is mounted elsewhere too.
//
// Nothing is ever forced or left for later: a volume that is in use stays, and the error says so.
#pragma once

#include <cstdint>

#include "platform/objects/ErrorNumbers.h"

struct Disk;

enum class UnmountScope : unsigned long {
  ThisVolume = 0,
  // Every volume of its disk; then an image is let go and any other disk ejected. The disk that the
  // system runs from cannot leave, so there it means this volume only.
  WholeDisk = 1,
};

// Waits until it is done, and before that for the volume observers, so their handlers must not call
// it. The volume goes by number: at its path there may be another one by now.
ErrorNumber UnmountVolume(int16_t volume, UnmountScope scope);

// For a disk whose volumes are gone. A medium is ejected. An external drive without one is powered
// off if udisks2 can do that; it may be unplugged either way, so that never fails.
ErrorNumber EjectDisk(const Disk& disk);
