#include "tamsket/Paths.h"

#include "api/Entry.h"
