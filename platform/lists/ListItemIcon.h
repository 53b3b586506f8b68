// The icons of the items of shared file lists.
#pragma once

#include "platform/icons/Icon.h"
#include "platform/lists/SharedFileList.h"

// An icon of the theme, by what the list has noted of the target. The target is not asked: it may
// lie on a server that does not answer.
IconRef XjSharedFileListItemCopyIconRef(XjSharedFileListItemRef item);
