// What is left to do after a copy: for clients that copy items themselves, such as a backup, and
// with what an interrupted copy has left. Copying.h makes the copies.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// -- Metadata and permissions

// Gives a copy in a backup what its source has beside its contents: the extended attributes, the
// dates, the user's lock, owner and permissions. The paths are UTF-8, and a symlink at their end is
// not followed. What the copy may not have, such as another owner, is left out; a second fork that
// does not fit is an error.
VK_EXPORT VKStatus _NodeSetMetaDataForBackup(const char* source, const char* destination);

// Gives everything in a folder the folder's own owner and permissions. Files keep their rights to
// execute.
VK_EXPORT VKStatus _NodeApplyPermissionsRecursively(QkURLRef folder);

// -- Checksums

// What comes of verifying a file.
typedef int32_t NodeChecksumResult;
VK_CONSTANT(NodeChecksumResult, kChecksumMissing, 0);  // the file was copied without one
VK_CONSTANT(NodeChecksumResult, kChecksumUnreadable, 1);
VK_CONSTANT(NodeChecksumResult, kChecksumFileUnreadable, 2);
VK_CONSTANT(NodeChecksumResult, kChecksumDiffers, 3);
VK_CONSTANT(NodeChecksumResult, kChecksumMatches, 4);

// Reads a file that was copied with kFSChecksums, and compares it with the checksum that the copy
// had then. The two outputs may be null, and are 0 where there is no value.
VK_EXPORT NodeChecksumResult _NodeVerifyCopyChecksum(QkURLRef file, uint32_t* stored,
                                                     uint32_t* computed);

// -- Copies that were interrupted, and can go on

// Has the privileged helper delete what the copy has left, which will not be gone on with.
// kStatusNoOperation when the helper cannot be started.
VK_EXPORT VKStatus NodeAbortResumableCopy(NodeRef node);

// The path of the item that the node is an unfinished copy of, for the caller to release. It is
// empty when this machine has not begun one there. With `verify`, the answer is null unless that
// item is still there and the copy can go on.
VK_EXPORT QkStringRef NodeCopyResumableCopySourcePath(NodeRef node, bool verify);

VK_END_C
