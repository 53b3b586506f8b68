// What the file system knows of an item, read in one call.
#pragma once

#include <sys/types.h>

#include <compare>
#include <cstdint>
#include <optional>

// Since 1970-01-01 00:00:00 UTC.
struct FileTime {
  int64_t seconds = 0;
  uint32_t nanoseconds = 0;
  friend auto operator<=>(const FileTime&, const FileTime&) = default;
};

enum class ItemKind : uint8_t { File, Folder, Link, Pipe, Socket, BlockDevice, CharacterDevice };

struct FileStatus {
  ItemKind kind = ItemKind::File;
  bool isImmutable = false;  // nothing about the item can change, not even its name
  bool isAppendOnly = false;
  bool isMountPoint = false;  // the root of a mounted volume
  mode_t permissions = 0;     // with the set-user-ID, set-group-ID and sticky bits
  uint32_t links = 0;
  uid_t owner = 0;
  gid_t group = 0;
  uint64_t size = 0;
  uint64_t allocatedSize = 0;
  uint64_t inode = 0;
  uint64_t device = 0;
  uint64_t mount = 0;
  std::optional<FileTime> born;  // not every file system knows
  FileTime modified;             // the data
  FileTime changed;              // the status
  FileTime accessed;

  // Whether both are of one item, at the moment they were read.
  bool IsSameItem(const FileStatus& other) const {
    return inode == other.inode && device == other.device && born == other.born;
  }
};
