// From a node to its path, its URL and its parent, and back; aliases and their targets.
#pragma once

#include "tamsket/RequestOptions.h"
#include "tamsket/Status.h"
#include "tamsket/Tasks.h"

VK_BEGIN_C

VK_END_C
