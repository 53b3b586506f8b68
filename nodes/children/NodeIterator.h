// TNodeIterator, a folder's children as they were when it was made: filtered, and in their stored
// order where the folder has one. It keeps the folder and these children alive.
//
// One thread at a time. TNode::NewNodeIterator makes one and sees to it that the folder is listed.
#pragma once

#include <cstddef>

#include "nodes/NodePtr.h"

class TNodeIterator {
 public:
  struct Options {
    bool visibleOnly = false;
    bool withCloudDriveEntry = true;  // the sidebar's
    // Of the children of a folder that is not populated yet; never on the main thread.
    bool opensStores = false;
  };

  TNodeIterator(TNodePtr folder, const Options& options);

  // These two pass over children that have left the graph since. Empty at the end.
  TNodePtr First();
  TNodePtr Next();

  size_t Count() const { return fChildren.size(); }
  TNodePtr AtIndex(size_t index) const;  // empty beyond the end

  const TNodePtr& Folder() const { return fFolder; }
  bool IsPopulated() const { return fIsPopulated; }  // whether the folder was then

 private:
  TNodePtr fFolder;
  TNodePtrs fChildren;
  size_t fPosition = 0;
  bool fIsPopulated = false;
};
