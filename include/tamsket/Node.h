// Nodes: well-known ones, what a node is, and what can be done with it.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/NodeAttributes.h"
#include "tamsket/NodeComparison.h"
#include "tamsket/Permissions.h"
#include "tamsket/SpecialNodes.h"
#include "tamsket/Status.h"

VK_BEGIN_C

VK_END_C
