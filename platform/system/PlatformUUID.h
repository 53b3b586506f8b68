// What tells this machine from all others, also after it was renamed or moved to another network.
#pragma once

#include "platform/objects/String.h"

// Null when the machine has no identity yet, as in an image that has never been started.
TRef<ZvString*> QjPlatformUUID();
