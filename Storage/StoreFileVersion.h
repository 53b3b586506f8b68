// Which state of a folder's store file somebody has seen.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/FileStatus.h"

struct StoreFileVersion {
  uint64_t device = 0;
  uint64_t inode = 0;  // 0 when no file was seen, or none that can be trusted
  uint64_t size = 0;
  FileTime modified;

  // The path of a folder leads elsewhere once the folder was moved. Inodes are used again at once,
  // so that the date of birth belongs to what tells folders apart.
  uint64_t folderDevice = 0;
  uint64_t folderInode = 0;
  std::optional<FileTime> folderBorn;

  StoreFileVersion() = default;
  explicit StoreFileVersion(const FileStatus& file)
      : device(file.device), inode(file.inode), size(file.size), modified(file.modified) {}

  bool IsSameFile(const StoreFileVersion& other) const {
    return inode != 0 && device == other.device && inode == other.inode && size == other.size &&
           modified == other.modified;
  }

  // What was read may not be what the file holds, so that the next flush reads it again.
  void Distrust() { inode = 0; }

  void SetFolder(const FileStatus& folder) {
    folderDevice = folder.device;
    folderInode = folder.inode;
    folderBorn = folder.born;
  }
  bool IsInFolder(const FileStatus& folder) const {
    return folderInode == 0 || (folderDevice == folder.device && folderInode == folder.inode &&
                                folderBorn == folder.born);
  }
};
