// The handle of a node: a file, a folder, a volume or a virtual item of the live graph.
#pragma once

#include "tamsket/Export.h"

// It is an object, so QkRetain and QkRelease count it. In C++20 it is a WvNode (objects/Node.h).
typedef VK_CLASS OpaqueNodeRef* NodeRef;
