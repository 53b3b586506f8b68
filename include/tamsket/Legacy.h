// Older forms of the other headers' functions, for programs that were written for them.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

VK_END_C
