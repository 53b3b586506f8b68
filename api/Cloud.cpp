#include "tamsket/Cloud.h"

#include "api/Entry.h"
