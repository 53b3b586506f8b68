// A record keeps the path that it was made with, so it loses its item when a folder above is
// renamed or moved. Folders that somebody observes are listed again then; all other nodes get their
// new records here, when their item is next needed.
#pragma once

#include "nodes/Node.h"

// The node's record, after a refresh if the graph has the node at another path. Call it under no
// lock: it may read the disk and send events.
TFSInfo::Ptr CurrentRecordOf(TNode& node);

// The same for paths that are too hot to build the node's path: it goes by the node's flag.
inline void RefreshIfMoved(const TNode& node) {
  if (node.Has(NodeFlag::kMoved)) CurrentRecordOf(*TNodePtr(&node));
}
