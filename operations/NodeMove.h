// Moves the item of a node into another folder of its volume, and the node with it.
#pragma once

#include <cstdint>

#include "nodes/NodePtr.h"

class TNodeEventPtrs;
class TOperation;
class TOperationRecord;

// The operation does the work on the disk, and names the item as the record says. The record's
// target node is then the item's. Sends no events: they are put into the batch.
int32_t MoveItemOfNode(const TNodePtr& node, const TNodePtr& folder, TOperationRecord& record,
                       TOperation& operation, TNodeEventPtrs& events);
