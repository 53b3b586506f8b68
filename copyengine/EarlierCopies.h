// The copies that later ones are made from: of files with several hard links, and of files that
// share all their data with others. One thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

#include "copyengine/SourceItem.h"
#include "platform/items/ItemRoute.h"

class EarlierCopies {
 public:
  struct Copy {
    std::string path;  // below the root, as in SourceItem
    FileStatus status;
    FileTime sourceModified;

    // Holds it with its folder, below the open root. ENOENT when another item has its name by now.
    ErrorNumber Reach(int root, ReachedItem& copy) const;
    // Whether it still has the data that it was given. The client may have changed it since.
    bool IsUnchanged(const FileStatus& now) const {
      return now.IsSameItem(status) && now.size == status.size && now.modified == status.modified;
    }
  };

  void Add(const SourceItem& source, const FileStatus& copy);  // that is finished

  // Of another link to the same file, and of a file with the same data. Null when there is none,
  // or when somebody has written to the file since.
  const Copy* OfLink(const SourceItem& source) const;
  const Copy* OfClone(const SourceItem& source) const;

 private:
  // Subvolumes have inodes of the same numbers, but the identifiers of items differ.
  std::unordered_map<uint64_t, Copy> fLinks;
  std::unordered_map<uint64_t, Copy> fClones;  // by the identifier of the data
};
