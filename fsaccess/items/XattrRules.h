// Which extended attributes take part in what, told from their names alone. Any thread may call.
#pragma once

#include <string_view>

#include "fsaccess/items/CopyKinds.h"

enum class XattrIntent {
  Copy = 1,
  Share = 3,
  Backup = 5,
};

// Whether an attribute belongs to what is made of its item.
bool xattr_intent(std::string_view name, XattrIntent intent);

// Whether two items that differ in the attribute are not the same.
bool IsXattrCompared(std::string_view name);

// Whether a copy takes the attribute along. `intoBackup` keeps those that only backups hold.
bool IsXattrCopied(std::string_view name, CopyOperationKind kind, bool intoBackup);

// The mark of a folder that a copy has not filled yet, see ResumableCopies.h.
bool IsResumableCopyMarker(std::string_view name);
