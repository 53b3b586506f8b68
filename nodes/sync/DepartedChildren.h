// What follows when a listing no longer has a child.
#pragma once

#include "nodes/Node.h"

// The children were just taken from the container's list, and have the order that they had there.
// Their events come last child first. Call it under no lock.
void FinishRemovalOf(const TNodePtrs& departed, const TNodePtr& container, TNodeEventPtrs& events);
