// The first half of a synchronisation: a fresh record of the node itself.
#pragma once

#include "nodes/Node.h"

// Makes it and reconciles the node with it. After a failure the node keeps its record. Call it
// under no lock. A mount trigger is set off only for a caller that wants to look inside.
int32_t RefreshRecord(TNode& node, NodeRequestOptions options, bool wantsChildren,
                      TNodeEventPtrs& events);
