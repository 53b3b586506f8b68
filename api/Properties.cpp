#include "tamsket/Properties.h"

#include "api/Entry.h"
