// What was copied from a tree. A move to another volume removes the source afterwards, and must not
// take along what somebody has saved there in the meantime.
//
// Items go by their path inside the tree, as TreePath.h writes it, because not every volume keeps
// its inode numbers for as long as a copy takes. One thread at a time.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "platform/files/RemovableItems.h"

class CopiedItems final : public RemovableItems {
 public:
  void add(const std::string& path, const FileStatus& item);
  // An item that is meant to stay, with all that it holds.
  void leaveOut(const std::string& path) { fLeftOut.insert(path); }
  bool isLeftOut(const std::string& path) const override { return fLeftOut.contains(path); }
  // Whether the item is among them and has not changed since.
  bool has(const std::string& path, const FileStatus& item) const override;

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
  std::unordered_set<std::string> fLeftOut;
  bool fVolumeKeepsIdentities = true;
};
