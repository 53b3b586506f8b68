/*
 * Asks the kernel for the size of a file system and for the room that ordinary users have left on
 * it.
 */
#include "platform/volumes/VolumeSpace.h"

#include <sys/statvfs.h>

#include "platform/files/FileCalls.h"

namespace Files {

ErrorNumber ReadSpace(const Place& place, VolumeSpace& space) {
  struct statvfs found;
  if (Repeated([&] { return statvfs(place.path(), &found); }) != 0) return LastErrorNumber();
  // Blocks are counted in units of f_frsize: 1000 blocks of 4096 bytes make 4,096,000.
  space.total = found.f_blocks * found.f_frsize;
  space.available = found.f_bavail * found.f_frsize;
  return kNoError;
}

}  // namespace Files
