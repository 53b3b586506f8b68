// Facts about the volume that an item lies on, gathered for copies and sizing.
#pragma once

#include <cstdint>

struct VolumeInfoRecord {
  enum Flag : uint32_t {
    kIsLocal = 1 << 1,
    kSupportsFileCopy = 1 << 3,
    kSupportsCloning = 1 << 4,
    kSupportsHardLinks = 1 << 5,
    kSupportsHiddenFiles = 1 << 6,
    kSupportsSymbolicLinks = 1 << 7,
    kIsLegacyCA = 1 << 8,
    kIsCaseSensitive = 1 << 9,
    kSupportsAccessLists = 1 << 10,
    kIsLegacyAC = 1 << 11,
    kHasNoVolumeSizes = 1 << 13,
    kHasPathsFromIdentifiers = 1 << 14,
    kIsBackup = 1 << 15,
    kHasContentProtection = 1 << 16,
    kIsLegacyACOrBD = 1 << 17,
  };

  uint32_t flags = 0;
  uint64_t blockSize = 0;
  uint64_t freeBytes = 0;
  uint16_t filesystemID = 0;
  uint16_t signature = 0;
};
