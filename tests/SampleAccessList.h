// A POSIX access list as the disk holds it.
#pragma once

#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>

#include <cstring>

#include "platform/files/FileSecurity.h"

// Everything for the owner, read for user 1, the given rights for the group, a mask of read and
// write, nothing for others.
inline PosixAccessList ListWithGroupRights(uint16_t groupRights) {
  const posix_acl_xattr_entry entries[] = {{ACL_USER_OBJ, 7, ~0u},
                                           {ACL_USER, 4, 1},
                                           {ACL_GROUP_OBJ, groupRights, ~0u},
                                           {ACL_MASK, 6, ~0u},
                                           {ACL_OTHER, 0, ~0u}};
  PosixAccessList list(sizeof(posix_acl_xattr_header) + sizeof entries);
  list[0] = POSIX_ACL_XATTR_VERSION;
  std::memcpy(&list[sizeof(posix_acl_xattr_header)], entries, sizeof entries);
  return list;
}
