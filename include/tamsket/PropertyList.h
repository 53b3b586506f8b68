// Property lists: the values that a client gives a new item, each under its property code.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/Status.h"

typedef VK_CLASS OpaquePropertyListRef* PropertyListRef;

VK_BEGIN_C

// Drops one reference; the list goes with the last one. Null is ignored.
VK_EXPORT void NodePropertyListRelease(PropertyListRef list);

VK_END_C
