// The items that a copy has made. Somebody may save a file into a folder that is not finished yet,
// and clean-up must leave that alone.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/files/RemovableItems.h"

class MadeItems final : public RemovableItems {
 public:
  void Add(const FileStatus& item);  // that is finished, or a folder

  // Also an item that is not finished, when the removal begins with it, and a folder's store.
  bool has(const std::string& path, const FileStatus& item) const override;
  bool isLeftOut(const std::string&) const override { return false; }

 private:
  struct Item {
    uint64_t inode;     // or the size, where inode numbers change
    FileTime modified;  // of anything but a folder
    friend auto operator<=>(const Item&, const Item&) = default;
  };
  Item ItemOf(const FileStatus& status) const;

  mutable std::vector<Item> fItems;
  mutable bool fAreSorted = true;
  std::optional<bool> fVolumeKeepsIdentities;
};
