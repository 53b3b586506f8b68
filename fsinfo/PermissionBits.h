// Things that a user may do with an item, as far as a file provider can forbid them.
// LATER(permissions of nodes): the other bits, and a public header for all of them.
#pragma once

#include <cstdint>

enum PermissionBit : uint32_t {
  kPermissionRename = 0x1,
  kPermissionMove = 0x2,
  kPermissionAddFiles = 0x4,
  kPermissionBrowse = 0x800,
  kPermissionAddFilesAndFolders = 0x1000,
  kPermissionChangePermissions = 0x2000,
  kPermissionAddFolders = 0x4000,
  kPermissionWriteData = 0x8000,
  kPermissionRead = 0x10000,
  kPermissionListContent = 0x80000,
  kPermissionTag = 0x100000,
  kPermissionTrash = 0x200000,
  kPermissionDelete = 0x400000,
  kPermissionPutBack = 0x800000,
};
