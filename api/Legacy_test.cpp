#include "tamsket/Legacy.h"

#include "api/ClientTest.h"
