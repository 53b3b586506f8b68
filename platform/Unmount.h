// Takes volumes away, and their disks. Needs the administrator's rights.
//
// Nothing is ever forced or left for later: a volume that is in use stays, and the error says so.
#pragma once

#include <cstdint>

#include "platform/ErrorNumbers.h"

enum class UnmountScope : unsigned long {
  ThisVolume = 0,
  // Every volume of its disk; then a medium is ejected and an image let go. The disk that the
  // system runs from cannot leave, so there it means this volume only.
  WholeDisk = 1,
};

// Waits until it is done, and before that for the volume observers, so their handlers must not call
// it. The volume goes by number: at its path there may be another one by now.
ErrorNumber UnmountVolume(int16_t volume, UnmountScope scope);
