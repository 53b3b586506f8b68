// Gives a copy what its source has beside its contents, and decides which losses are errors. Only
// the sources of FileCopy.h use this.
#pragma once

#include "platform/files/FileAttributes.h"
#include "platform/files/FileCopy.h"
#include "platform/files/FileStatus.h"

namespace Files {

// Takes from a new item what the default access list of its folder has given it.
ErrorNumber DropInheritedAccessLists(const AttributeItem& item, ItemKind kind);

// Extended attributes, owner, access list, mode and dates of an open file or folder.
ErrorNumber CopyMetadata(int from, int to, const FileStatus& source, Ownership ownership,
                         Fidelity fidelity);
// The same for a symlink, pipe or socket that is moved. These are never opened.
ErrorNumber CopyMetadataOfSpecial(const Place& from, const Place& to, const FileStatus& source);

// On a volume that is not synced as a whole, each file and folder of a move gets an fsync of its
// own, while it is still open.
ErrorNumber SyncIfServed(int copy, const FileStatus& made);

// The immutable and append-only flags, as far as the user may set them. Nothing can follow.
ErrorNumber CopyMachineLocks(const FileStatus& source, const Place& to);

}  // namespace Files
