#include "tamsket/Children.h"

#include "api/ClientTest.h"
