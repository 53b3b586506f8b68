// The children of a folder: listing them, finding one by name, and making virtual ones.
#pragma once

#include "tamsket/PropertyList.h"
#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

VK_END_C
