#include "tamsket/Node.h"

#include "api/ClientTest.h"
