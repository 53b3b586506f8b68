#include "tamsket/Legacy.h"

#include "api/Entry.h"
