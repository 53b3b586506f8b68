// How much room a volume has.
#pragma once

#include <cstdint>

#include "platform/files/Files.h"

struct VolumeSpace {
  uint64_t total = 0;
  uint64_t available = 0;  // to this user: some volumes keep a part for the administrator
};

namespace Files {

// Of the volume that the place is on.
ErrorNumber ReadSpace(const Place& place, VolumeSpace& space);

}  // namespace Files
