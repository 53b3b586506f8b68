// The volume that a node lies on: what can be asked about it, and having it leave.
//
// Each call takes any node of the volume. For a handle that is null or no node the answer is
// kStatusNoItem, false or null. Any thread may call.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

// Yes-or-no questions, many in one word. The answer has the bits of those that hold.
typedef uint32_t VolumeAttributes;

VK_CONSTANT(VolumeAttributes, kVolumeAttributeLocal, 0x1);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeEjectable, 0x2);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeUnmountable, 0x4);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeNoSizes, 0x8);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeReadOnly, 0x10);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeAccessLists, 0x20);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeNetworkRemoteDisk, 0x40);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeReportsChanges, 0x80);  // also other machines'
VK_CONSTANT(VolumeAttributes, kVolumeAttributeBrowsable, 0x100);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeExternal, 0x200);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeBoot, 0x400);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeMediaPlayer, 0x800);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeOpticalDisc, 0x1000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeBackupImage, 0x4000);  // ask only of a disk image
VK_CONSTANT(VolumeAttributes, kVolumeAttributeUNIXPermissions, 0x8000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeKelmoPermissions, 0x10000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeCanIgnoreOwnership, 0x20000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeShowsCapacity, 0x80000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeAllowsPermissionChanges, 0x100000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeBackupRole, 0x200000);
VK_CONSTANT(VolumeAttributes, kVolumeAttributeDiskImage, 0x400000);

VK_BEGIN_C

// The node of the volume's root folder, with a reference for the caller. Null when there is none,
// and when the node's item is gone.
VK_EXPORT NodeRef NodeCopyVolume(NodeRef node);

// -- Questions

// `attributes` holds the questions, and receives the answers. kStatusNoValue without it, and when
// one of the questions makes no sense for the node.
VK_EXPORT VKStatus VolumeIs(NodeRef node, VolumeAttributes* attributes);

// One question each. The answer is false, too, when VolumeIs would fail.
VK_EXPORT bool VolumeIsLocal(NodeRef node);
VK_EXPORT bool VolumeIsEjectable(NodeRef node);
VK_EXPORT bool VolumeIsUnmountable(NodeRef node);
VK_EXPORT bool VolumeHasNoVolumeSizes(NodeRef node);  // it has no free space to tell
VK_EXPORT bool VolumeIsReadOnly(NodeRef node);
VK_EXPORT bool VolumeSupportsACLs(NodeRef node);  // its items can have access lists

// The path of the trash that takes the volume's items. Null when there is none; with `create` it is
// made then, if the user may.
VK_EXPORT QkStringRef VolumeCopyTrashPath(NodeRef node, bool create);

// Whether the two lie on one disk, as partitions do. False when the item of one is gone.
VK_EXPORT bool NodeOnSamePhysicalDevice(NodeRef a, NodeRef b);

// Volumes have no roles on Linux and form no groups. So the role is 0, and the identifier null with
// the status 0, or kStatusNoSuchThing for a node without a volume.
VK_EXPORT uint16_t VolumeGetRole(NodeRef node);
VK_EXPORT VKStatus VolumeCopyVolumeGroupIdentifier(NodeRef node, QkStringRef* identifier);

// -- Leaving

// Writes what is unwritten and unmounts the volume, and the others of its disk, then ejects the
// disk if it can be ejected. Without a request the call waits for that. With one it answers 0 at
// once, and the request's task has the status. `reserved` is ignored. While operations use the
// volume the status is kStatusLockRefused.
//
// 0 does not mean that the volume has left: a program may have a file open there, or the user may
// not unmount it. Observers of the volume hear kEventVolumeChanged when it has left. When it stays,
// its prIsAboutToUnmount, which was true meanwhile, is false again.
//
// For null and virtual nodes the status is kStatusNoValue. In place of an entry of the sidebar,
// pass the volume to which NodeFollowAlias leads.
VK_EXPORT VKStatus NodeVolumeEject(NodeRef node, const void* reserved, NodeRequestRef request);

// The same, but unmounts only this volume, and also takes the node of a server or a share. While
// operations use the volume the status is kStatusNoItem.
VK_EXPORT VKStatus NodeVolumeUnmount(NodeRef node, const void* reserved, NodeRequestRef request);

VK_END_C
