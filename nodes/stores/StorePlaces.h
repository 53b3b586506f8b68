// Where a node's records are kept: in which folder's store, and under which name.
//
// As a rule that is the store of the node's parent, under the node's name. A few folders, a
// volume's root and the home folder among them, keep theirs in their own store under ".", since the
// user may not be able to write above them. An icon's position belongs to the window of the parent,
// so it stays there even for those.
//
// Nodes hold no store. They ask their volume each time. Any thread may call, under no lock.
#pragma once

#include "nodes/Node.h"

bool CanHaveRecords(const TFSInfo& record);

// Both are empty for a node that needs its parent and has none.
TNodePtr FolderOfRecords(const TNode& node);
TNodePtr FolderOfPosition(const TNode& node);

// The item's name; of a placeholder, the name of the item that it stands for.
TString StoreNameOf(const TFSInfo& record);

// The store in the folder itself, which learns the folder's path on the way. With `create` it is
// made and read. Null for no folder.
TNode::Store StoreIn(const TNodePtr& folder, bool create);
// One that is in use already, found without the disk.
TNode::Store StoreInUse(const TNodePtr& folder);

// Tells the stores at and below a folder of its new path, once the records there have it.
void MoveStoresAlong(const TNode& moved);

// For a folder that its volume has given another identifier (Mount::keepsIdentities): the store
// goes on under that.
void KeepStoreOf(const TNode& folder, const TFSInfo::Ptr& old, const TFSInfo::Ptr& fresh);

// Before an item gets a name in a folder: the records of a former item must not become its own. An
// item that has only been renamed since the last listing keeps them.
void ForgetFormerRecords(const TNodePtr& folder, const TString& name);

// Has the changed stores written, now or within a few seconds.
inline void RequestFlush(const TNode& node) {
  node.RequestInternalTask(kTaskFlushVolumes);
}

// For a folder that leaves the graph. Every listed folder has a store, and most have no records:
// the volume would keep those until it is unmounted, also of folders that were deleted.
void ForgetEmptyStoreOf(const TFSInfo& folder, const TNode::Volume& volume);
