#include "tamsket/Events.h"

#include "api/Entry.h"
#include "api/PermissionInfo.h"
