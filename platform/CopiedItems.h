// What was copied from a tree. A move to another volume removes the source afterwards, and must not
// take along what somebody has saved there in the meantime. One thread at a time.
#pragma once

#include <unordered_set>

#include "platform/FileStatus.h"

class CopiedItems {
 public:
  void add(const FileStatus& item) { fItems.insert(KeyOf(item)); }
  // Whether the item is among them and its data has not changed since.
  bool has(const FileStatus& item) const { return fItems.contains(KeyOf(item)); }

 private:
  struct Key {
    uint64_t device;
    uint64_t inode;
    uint64_t size;  // tells changes within one tick of the volume's clock
    FileTime modified;
    friend bool operator==(const Key&, const Key&) = default;
  };
  struct Hash {
    size_t operator()(const Key& key) const { return key.inode * 31 + key.modified.nanoseconds; }
  };
  static Key KeyOf(const FileStatus& item) {
    return {item.device, item.inode, item.kind == ItemKind::File ? item.size : 0, item.modified};
  }

  std::unordered_set<Key, Hash> fItems;
};
