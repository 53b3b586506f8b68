// Which state of a folder's store file somebody has seen.
//
// Two states may look alike: inodes are used again at once, and the clock of a volume may stand
// still for two seconds. So this never decides what is written, only whether the records in memory
// are worth renewing.
#pragma once

#include <cstdint>

#include "platform/files/FileStatus.h"

struct StoreFileVersion {
  uint64_t device = 0;
  uint64_t inode = 0;  // 0 when no file was seen
  uint64_t size = 0;
  FileTime modified;

  StoreFileVersion() = default;
  explicit StoreFileVersion(const FileStatus& file)
      : device(file.device), inode(file.inode), size(file.size), modified(file.modified) {}

  bool IsSameFile(const StoreFileVersion& other) const {
    return inode != 0 && device == other.device && inode == other.inode && size == other.size &&
           modified == other.modified;
  }
};
