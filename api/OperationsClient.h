// A client in plain C, for Operations_test.cpp.
#pragma once

#include "tamsket/Operations.h"

VK_BEGIN_C

// Copies two items: one operation reports to handlers, the other by events. Returns once both have
// ended, with the number of reports that did not come as they should.
int CopyBothAtOnce(NodeRef first, NodeRef second, NodeRef folder);

VK_END_C
