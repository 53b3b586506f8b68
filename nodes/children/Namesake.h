// A node may outlive its item, in a folder that nobody observes.
#pragma once

#include "nodes/NodePtr.h"

class TNodeEventPtrs;
class TString;

// For a name that was free on the disk, and now is that of `owner`, which may be null. The next
// listing would keep the node of the former item in place of the owner.
void RemoveNamesake(const TNodePtr& folder, const TString& name, const TNode* owner,
                    TNodeEventPtrs& events);
