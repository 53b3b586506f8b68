#include "tamsket/Children.h"

#include "api/Entry.h"
