// The children of the sidebar's containers. Any thread may call.
#pragma once

#include "nodes/NodePtr.h"

// A container's children in the order of its list.
TNodePtrs CopySidebarEntries(const TNode& container);
TNodePtrs GetSidebarFavorites();

// Finds the target of each entry, and reports the name or icon that the entry got from it.
void ResolveSFLItems(const TNodePtrs& entries);
