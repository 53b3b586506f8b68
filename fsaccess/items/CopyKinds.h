// Small values that copies hand down to the items that they work on.
#pragma once

#include <cstdint>

#include "platform/files/FileData.h"

// What kind of copy is being made.
enum class CopyOperationKind : int32_t {
  Plain = 0,  // a copy or a move
  Backup = 1,
  BackupSet = 2,  // of a whole backup
  Restore = 3,    // out of a backup
  MobileBackupMigration = 4,
  ExactPermissions = 5,  // a copy or a move that keeps them
  Sizing = 6,            // nothing is copied
};

// When the contents of a file may be read.
enum class EProtectionClass : uint8_t {
  None = 0,
  Complete = 1,
  CompleteUnlessOpen = 2,
  CompleteUntilFirstUserAuthentication = 3,
  Unknown = 255,
};

// Stored in attributes as three 64-bit numbers.
using TExtent = FileExtent;
