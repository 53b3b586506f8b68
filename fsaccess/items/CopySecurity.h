// What a copy gets of the owner, permissions and access lists of its source. Any thread may call.
#pragma once

#include "fsaccess/items/CopyKinds.h"
#include "platform/files/FileSecurity.h"

struct CopySecurityRules {
  CopyOperationKind kind = CopyOperationKind::Plain;
  bool forWriting = false;  // the copy has yet to be filled
  bool keepACL = false;
  bool addBackupGuard = false;  // also to an item of a backup that has no list
  bool isFolder = false;
  bool isProtectedFolder = false;
};

TRef<QkFileSecurityRef> SecurityForCopy(const QkFileSecurity& source,
                                        const CopySecurityRules& rules);
