// Deletes the item of a node, and then takes the node out of the graph.
#pragma once

#include <cstdint>

#include "nodes/NodePtr.h"
#include "tamsket/Operations.h"

class TOperation;

struct NodeDeletion {
  TOperation* operation = nullptr;  // with one, its Deleting does the work on the disk
  OperationResolution resolution = kResolutionNone;

  bool removesStoreRecords = true;
  bool deletesBusy = true;  // also files that somebody has open
  bool reportsProgress = false;
  bool claimsItem = true;
  bool deletesProtected = false;
};

// Has all that is known of a folder read again, after its items were changed by path.
void SynchronizeTree(const TNode& folder);

// A node stays when its item does; what was deleted of a folder is gone. kStatusNotFound when the
// item was gone already: the node goes then, too.
int32_t DeleteItemOfNode(const TNodePtr& node, const NodeDeletion& deletion);

// Has the helper delete what an interrupted copy has left, which will not be gone on with.
int32_t AbortResumableCopy(const TNode& copy);
