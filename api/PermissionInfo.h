// The permission record that the client's calls about nodes and events share.
#pragma once

#include <cstddef>

#include "platform/files/FileSecurity.h"
#include "tamsket/Permissions.h"

// Clients rely on this layout.
static_assert(sizeof(FSPermissionInfo) == 20);
static_assert(offsetof(FSPermissionInfo, group) == 4);
static_assert(offsetof(FSPermissionInfo, reserved) == 8);
static_assert(offsetof(FSPermissionInfo, access) == 9);
static_assert(offsetof(FSPermissionInfo, mode) == 10);
static_assert(offsetof(FSPermissionInfo, security) == 12);

// As in QkFileSecurityCreate, -1 stands for an owner or a group that is not set. The record takes
// over the reference.
inline void FillPermissionInfo(FSPermissionInfo& info, TRef<QkFileSecurityRef> security) {
  info.owner = security->owner.value_or(-1);
  info.group = security->group.value_or(-1);
  info.access = 0;
  info.mode = static_cast<uint16_t>(security->mode.value_or(0));
  info.security = security.detach();
}
