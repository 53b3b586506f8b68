// A node may outlive its item, in a folder that nobody observes.
#pragma once

#include "nodes/NodePtr.h"

class TNodeEventPtrs;
class TString;

// For a name that was free on the disk, and is now that of `owner`, which may be null. The next
// listing would keep the node of the former item in place of the owner. A child that was read after
// `reading` is the owner, found by somebody who was quicker.
void RemoveNamesake(const TNodePtr& folder, const TString& name, uint64_t reading,
                    const TNode* owner, TNodeEventPtrs& events);
