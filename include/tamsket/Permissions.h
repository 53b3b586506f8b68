// What the user may do with an item. A caller sets the bits that it asks about, and gets back those
// of them that are granted.
#pragma once

#include "tamsket/Core.h"

typedef uint32_t Permissions;

VK_ENUM(PermissionBit){
    // -- Reading
    kPermissionRead = 0x10000,
    kPermissionBrowse = 0x800,         // see the names in a folder, and reach its items
    kPermissionListContent = 0x80000,  // reach the items of a folder

    // -- Changing the item
    kPermissionWriteData = 0x8000,
    kPermissionWriteItemInfo = 0x20000,
    kPermissionWriteStoreRecords = 0x8,  // its comment, its icon's position and their like
    kPermissionChangeLabel = 0x10,
    kPermissionChangeLock = 0x20,
    kPermissionChangeIcon = 0x40,
    kPermissionChangeApplicationInfo = 0x100,  // applications only
    kPermissionChangeDocumentInfo = 0x200,     // no application, alias or folder
    kPermissionChangeAliasTarget = 0x400,      // alias files only, no symlinks
    kPermissionChangePermissions = 0x2000,
    kPermissionTag = 0x100000,

    // -- Adding to a folder
    kPermissionAddFiles = 0x4,
    kPermissionAddFolders = 0x4000,
    kPermissionAddFilesAndFolders = 0x1000,

    // -- Giving the item another name or place
    kPermissionRename = 0x1,
    kPermissionMove = 0x2,  // take it out of its folder
    kPermissionTrash = 0x200000,
    kPermissionDelete = 0x400000,
    kPermissionPutBack = 0x800000,  // from the trash to where it was

    // Nothing in the library needs this one. Only some virtual containers grant it.
    kPermissionReserved = 0x40000,
};

// No question, and never part of an answer: on local volumes the caller acts with the rights of an
// administrator.
static const Permissions kPermissionAsAdministrator = 0x80000000u;

// The owner, the group and the permission bits of an item.
#pragma pack(push, 2)
typedef struct FSPermissionInfo {
  uint32_t owner;
  uint32_t group;
  uint8_t reserved;  // the library leaves it as it is
  uint8_t access;    // the library sets it to 0
  uint16_t mode;
  // All of the above and the access list (ACL). Release it when the library has filled the record.
  // In a record that you hand over it wins over the other fields, unless it is null.
  QkFileSecurityRef security;
} FSPermissionInfo;
#pragma pack(pop)
