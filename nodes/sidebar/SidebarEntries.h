// The children of the sidebar's containers. Any thread may call.
#pragma once

#include <functional>

#include "nodes/NodePtr.h"

// A container's children in the order of its list.
TNodePtrs CopySidebarEntries(const TNode& container);
TNodePtrs GetSidebarFavorites();

// Finds the target of each entry, and reports the name or icon that the entry got from it.
void ResolveSFLItems(const TNodePtrs& entries);

// For work on an entry's target that must not hold up the other entries. While the target's server
// does not answer, it waits on a thread of its own.
void RunNowOrWhenServerAnswers(const TNode& entry, std::function<void()> work);
