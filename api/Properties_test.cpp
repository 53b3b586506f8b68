#include "tamsket/Properties.h"

#include "api/ClientTest.h"
