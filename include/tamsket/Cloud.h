// The objects of the cloud drive, file providers and media devices behind a node.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

VK_END_C
