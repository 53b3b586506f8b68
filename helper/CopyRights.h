// Whether the user may do what a copy or a move needs, found out before anything is done: somebody
// with more rights can take over only then.
#pragma once

#include "fsaccess/items/URLInfo.h"

class TClient;

enum class After : uint8_t { KeepSource, RemoveSource };

// kStatusAccessDenied when more rights would help, and another status when they would not. `target`
// is the folder that gains items.
int32_t CheckRights(const ReachedItem& source, int target, After after);

// Whether root has no way to the item: some programs serve a volume to their own user only.
bool IsClosedToRoot(const FileStatus& item);

// The same as CheckRights for all that the source holds, in a walk of its own. The client may
// cancel it.
int32_t CheckRightsInside(const TQkURLInfo::Ptr& source, After after, TClient& client);
