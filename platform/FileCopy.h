// Copying whole items with everything that belongs to them: data and holes, extended attributes,
// access list, permissions and dates.
//
// The new place must be free (EEXIST); no call replaces anything. A copy is open to nobody else
// until it has its own permissions, and a copy that failed is removed again. Owner and group are
// kept as far as the user may give them away. What the destination's volume cannot hold is left
// out, but for a second fork, whose loss is an error. The rules of Files.h hold.
#pragma once

#include "platform/Files.h"

class CopiedItems;

namespace Files {

enum class Ownership : uint8_t {
  Keep,
  KeepOwner,  // the group is the one that the folder gives
  New,        // the copy belongs to who makes it, and never runs as its owner
};

// The two files share their data until one of them changes. ENOTSUP or EXDEV where that cannot be.
ErrorNumber CloneFile(const Place& from, const Place& to, Ownership ownership);
ErrorNumber CopyFile(const Place& from, const Place& to, Ownership ownership);

// Any item, with all that is in it, for a move to another volume. Sockets and pipes are made anew,
// devices are not (ENOTSUP). A volume that is mounted inside is an error (EXDEV): leaving it out
// would lose its contents when the source is removed next. Who does that calls SyncVolume first,
// and removes only what was copied.
ErrorNumber CopyTree(const Place& from, const Place& to, CopiedItems* copied = nullptr);

}  // namespace Files
