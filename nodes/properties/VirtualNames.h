// Renaming the nodes that lie on no disk.
#pragma once

#include "nodes/Node.h"

// Changes the name in the node's record, together with the node's place in its parent's list.
// Nobody is told. Returns the record's status.
int32_t RenameVirtualNode(TNode& node, const TString& name);
