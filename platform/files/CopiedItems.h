// What was copied from a tree. A move to another volume removes the source afterwards, and must not
// take along what somebody has saved there in the meantime.
//
// Items go by their path inside the tree (TreePath.h), because not every volume keeps its inode
// numbers for as long as a copy takes. The top of the tree is added first. One thread at a time.
#pragma once

#include <string>
#include <unordered_map>

#include "platform/files/FileStatus.h"
#include "platform/files/TreePath.h"

class CopiedItems {
 public:
  void add(const TreePath& path, const FileStatus& item);
  // Whether the item is among them and has not changed since. Ask before unlocking it, and before
  // emptying a folder: both are changes.
  bool has(const TreePath& path, const FileStatus& item) const;

 private:
  struct Item {
    ItemKind kind;
    uint32_t links;
    uint64_t inode;
    uint64_t size;
    FileTime modified;
    FileTime changed;
  };

  std::unordered_map<std::string, Item> fItems;
  bool fVolumeKeepsIdentities = true;
};
