#include "tamsket/Events.h"

#include "api/ClientTest.h"
