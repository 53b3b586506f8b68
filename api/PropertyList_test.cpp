#include "tamsket/PropertyList.h"

#include "api/ClientTest.h"
