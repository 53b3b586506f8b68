// From a node to its parent, its path, its URL and the other forms in which programs hand an item
// to each other; and from an alias to its target. Node.h has the ways back to a node.
//
// What comes back in an output or as a result is a new reference, which the caller gives back with
// QkRelease. Outputs are null after a failure. Without an output to fill the answer is
// kStatusNoValue. It is kStatusNoItem for a handle without a node, and mostly also when the node's
// item was deleted or its volume has gone.
//
// An entry of the sidebar is an alias, and gives the path and the URL of what it stands for.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Descriptor.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

// -- Parents. Null when there is none, or no node, and once the node's item is gone.

// The folder that holds the item. For a mounted volume it is the computer.
VK_EXPORT NodeRef NodeCopyParentNode(NodeRef node);

// The folder also of a volume's mount point. Null for an item at the top of a volume.
VK_EXPORT NodeRef NodeCopyPhysicalParentNode(NodeRef node);

// -- Paths
//
// Always take an item's path from here. Joining names does not give it, since a name is shown with
// "/" for ":". With `isPOSIX` the path is "/home/ann"; without, it has the old form
// "Disk:home:ann".

// A virtual node has no path: the answer is 0 and null. `isVirtual`, which may be null, tells.
VK_EXPORT VKStatus NodeCopyAsPathName(NodeRef node, bool isPOSIX, QkStringRef* path,
                                      bool* isVirtual);

// The same, but a virtual node is kStatusNoValue. `reserved` is ignored.
VK_EXPORT VKStatus NodeCopyPathName(NodeRef node, bool isPOSIX, uint8_t reserved,
                                    QkStringRef* path);

// Where the target of an alias was when the alias was made. kStatusNotAlias for any other item.
VK_EXPORT VKStatus NodeCopyOriginalPath(NodeRef alias, QkStringRef* path);

// -- URLs and bookmarks

// A node without a URL gives null. The answer is then 0 when `isVirtual` is null, and else
// kStatusNoValue. `isVirtual` receives whether the node is virtual; some of those have a URL.
VK_EXPORT VKStatus NodeCopyAsURL(NodeRef node, QkURLRef* url, bool* isVirtual);

// Data that find the item again after it was moved or renamed, also in another process
// (NodeCopyFromBookmarkData). kStatusNoValue for a virtual node. With a request the answer is 0 and
// null, and the data come as kEventBookmarkData.
VK_EXPORT VKStatus NodeCopyBookmarkData(NodeRef node, QkDataRef* bookmark, NodeRequestRef request);

// A text by which other processes find the item of a file provider or a media device.
VK_EXPORT QkStringRef NodeCopyVirtualURLStringForNode(NodeRef node);

// The way back. 0 and null when the item is not here; kStatusBadParameter for any other text.
VK_EXPORT VKStatus NodeCopyNodeFromVirtualURLString(QkStringRef text, NodeRef* node);

// -- Forms of older programs

// A file reference. `isVirtual` may be null. kStatusNoPath when there is no such file, and
// kStatusNoItem without a reference to fill.
VK_EXPORT VKStatus NodeAsFSRef(NodeRef node, FSRef* reference, bool* isVirtual);

// An alias record, which is bookmark data.
VK_EXPORT VKStatus NodeCopyAliasHandle(NodeRef node, QkDataRef* alias);

// The number of the node's volume, 0 when it is on none. Another volume can have it later.
VK_EXPORT VKStatus NodeGetVRefNum(NodeRef node, int16_t* volume);

// -- Aliases, symlinks and entries of the sidebar

// The item to which an alias leads, through other aliases too; any other item leads to itself. This
// may read the disk, but a target that was found before is given again while it exists
// (kResolveAgain, below, looks anew). An alias from or into a trash leads nowhere. No volume is
// mounted for it and nobody is asked for a password, also with `mayInteract`.
VK_EXPORT VKStatus NodeFollowAlias(NodeRef alias, uint8_t mayInteract, NodeRef* target);

// The same with the options for following an alias (RequestOptions.h), and only with `deeply`
// through other aliases. With a request, a target that is not known yet is a placeholder, and
// kEventAliasResolved or kEventAliasFailed tells when the search has ended. The task's node is then
// the target.
VK_EXPORT VKStatus NodeCopyFromAlias(NodeRef alias, uint8_t mayInteract, uint8_t deeply,
                                     NodeRef* target, NodeRequestRef request,
                                     NodeRequestOptions options);

// Makes an alias file lead to another item. A symlink is refused, and any other node is
// kStatusNotAlias. With a request a task does it, whose status is the result.
VK_EXPORT VKStatus NodeAliasSetTarget(NodeRef alias, NodeRef target, NodeRequestRef request);

VK_END_C
