// Copying whole items with everything that belongs to them: data and holes, extended attributes,
// access list, permissions and dates.
//
// The new place must be free (EEXIST); no call replaces anything. A copy is open to nobody else
// until it has its own permissions, and a copy that failed is removed again. Owner and group are
// kept as far as the user may give them away. What the destination's volume has no notion of is
// left out, but for a resource fork, whose loss is an error. The rules of Files.h hold.
#pragma once

#include "platform/files/Files.h"

class CopiedItems;

namespace Files {

enum class Ownership : uint8_t {
  Keep,
  KeepOwner,  // the group is the one that the folder gives
  New,        // the copy belongs to who makes it, and never runs as its owner
};

enum class Fidelity : uint8_t {
  // Metadata that fails to arrive is left out. Where the source has no access list, the copy has
  // the one that its folder gives to new items.
  Ordinary,
  ExactPermissions,  // the same, but the copy has the source's access list or none
  // The source is deleted next, so metadata that the volume could hold and did not get is an error.
  // The library's record of the item goes along, and for root also "trusted." attributes and file
  // capabilities.
  Move,
};

// The two files share their data until one of them changes. ENOTSUP or EXDEV where that cannot be.
ErrorNumber CloneFile(const Place& from, const Place& to, Ownership ownership,
                      Fidelity fidelity = Fidelity::Ordinary);
ErrorNumber CopyFile(const Place& from, const Place& to, Ownership ownership,
                     Fidelity fidelity = Fidelity::Ordinary);

// Any item, with all that is in it, for a move to another volume (Fidelity::Move). Sockets and
// pipes are made anew, devices are not (ENOTSUP), and each hard link becomes a file of its own.
// Items inside keep the machine's locks. A volume that is mounted inside is an error (EXDEV):
// leaving it out would lose its contents when the source is removed next. Who does that syncs the
// copy first, and removes only what was copied. TreePath.h limits the depth.
ErrorNumber CopyTree(const Place& from, const Place& to, CopiedItems* copied = nullptr);

}  // namespace Files
