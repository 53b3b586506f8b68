#include "tamsket/Volumes.h"

#include "api/ClientTest.h"
