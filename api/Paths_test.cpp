#include "tamsket/Paths.h"

#include "api/ClientTest.h"
