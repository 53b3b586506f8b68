// The entries of access lists that copies add, recognise and take out again. Any thread may call.
//
// - The copy entry lets the acting user fill a new item, whatever its source's permissions say.
// - The backup guard keeps everyone from changing an item in a backup.
// - The special-folder guard keeps everyone from deleting the folders that belong to a home.
#pragma once

#include "platform/files/FileSecurity.h"

class CopyAccessEntries {
 public:
  static const Identity& EverybodyUUID() { return kEveryone; }

  // Not exact: the entry may allow more.
  static bool IsCopyOperationACE(const AccessEntry& entry, bool exact, bool isFolder);
  static bool IsBackupGuardACE(const AccessEntry& entry, bool isFolder);
  static bool IsSpecialFolderGuardACE(const AccessEntry& entry);

  // Each becomes the first entry.
  static void AddCopyACE(AccessList& list, bool isFolder);
  static void AddBackupGuardACE(AccessList& list, bool isFolder);

  // Whether the first entry of the object's list is the copy entry, exactly or with more rights.
  static bool MatchesCopyACE(const QkFileSecurity* security, bool isFolder);
  static bool ContainsCopyACE(const QkFileSecurity* security, bool isFolder);

  // A copy with the special-folder guard in front; null for null.
  static TRef<QkFileSecurityRef> CreateStrippedSpecialFolderSecurityRef(
      const QkFileSecurity* security);
};
