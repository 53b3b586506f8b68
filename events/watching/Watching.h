// Which folders of the graph are watched. See also TNode::UpdateWatches.
#pragma once

#include "foundation/String.h"
#include "nodes/NodePtr.h"

// For a task that is about to list the node: afterwards an observed folder is watched where it is
// now, so that no change falls between the watch and the listing. It may wait for the disk.
void WatchBeforeListing(const TNodePtr& node);

// For a tree whose watches are new: the sizes in it may lack changes that nobody heard of. Does
// nothing inside another watched tree.
void RenewSizesOfTree(const TNodePtr& top);
void HandleTreeIsWatched(const TString& path);  // the same by path, once the last watch is there

// Whether every change at and below the folder is reported.
bool IsInWatchedTree(const TNodePtr& folder);
