#include "tamsket/Cloud.h"

#include "api/ClientTest.h"
