// Where a path leads, for a program that works for one user with more rights than that user has.
#pragma once

#include <sys/types.h>

#include <string>

#include "platform/objects/ErrorNumbers.h"

namespace Files {

enum class LastLink : uint8_t { Keep, Follow };

// The absolute path without the symlinks above the item, or also without the item's own. A symlink
// counts only when root or the user owns it and the folder that it is in: EACCES for any other,
// since a stranger has chosen where it leads. None on a foreign disk counts, which may name any
// owner. The item itself need not exist, unless its own symlink is to be followed.
ErrorNumber TrustedPath(const std::string& path, uid_t user, LastLink last, std::string& trusted);

}  // namespace Files
