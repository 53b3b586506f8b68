#include "tamsket/Events.h"

#include "api/Entry.h"
