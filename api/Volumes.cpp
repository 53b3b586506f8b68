#include "tamsket/Volumes.h"

#include "api/Entry.h"
