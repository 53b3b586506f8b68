// What can be asked about the volume of a node.
#pragma once

#include "tamsket/Export.h"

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
