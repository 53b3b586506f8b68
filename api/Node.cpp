#include "tamsket/Node.h"

#include "api/Entry.h"
