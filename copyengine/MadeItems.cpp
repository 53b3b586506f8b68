/*
 * Remembers what a copy has made as pairs of a number and a date, and looks items up among them.
 * The first Add settles whether the volume's inode numbers can serve, before ItemOf forms a pair.
 */
#include "copyengine/MadeItems.h"

#include <algorithm>

#include "foundation/StoreNames.h"
#include "platform/volumes/Mounts.h"

auto MadeItems::ItemOf(const FileStatus& status) const -> Item {
  // A folder's date changes with each new entry, so it cannot be part of the pair.
  const bool isFolder = status.kind == ItemKind::Folder;
  if (fVolumeKeepsIdentities.value_or(true))
    return {status.inode, isFolder ? FileTime() : status.modified};
  return isFolder ? Item() : Item{status.size, status.modified};
}

void MadeItems::Add(const FileStatus& item) {
  if (!fVolumeKeepsIdentities) {
    const MountTable::Ptr mounts = MountTable::current();
    const Mount* const mount = mounts->mountOf(item);
    fVolumeKeepsIdentities = !mount || mount->keepsIdentities();
  }
  fItems.push_back(ItemOf(item));
  fAreSorted = false;
}

bool MadeItems::has(const std::string& path, const FileStatus& item) const {
  if (path.empty() || path.ends_with('/' + std::string(kStoreFileName))) return true;
  if (!fAreSorted) std::ranges::sort(fItems);
  fAreSorted = true;
  return std::ranges::binary_search(fItems, ItemOf(item));
}
