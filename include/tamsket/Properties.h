// The properties of nodes: names, dates, sizes, kinds and all others.
#pragma once

#include "tamsket/PropertyCodes.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

VK_END_C
