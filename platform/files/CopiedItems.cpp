#include "platform/files/CopiedItems.h"

#include "platform/volumes/Mounts.h"

void CopiedItems::add(const std::string& path, const FileStatus& item) {
  if (fItems.empty()) {
    const MountTable::Ptr mounts = MountTable::current();
    const Mount* const mount = mounts->mountOf(item);
    fVolumeKeepsIdentities = !mount || mount->keepsIdentities();
  }
  fItems[path] = {item.kind, item.links, item.inode, item.size, item.modified, item.changed};
}

bool CopiedItems::has(const std::string& path, const FileStatus& item) const {
  const auto found = fItems.find(path);
  if (found == fItems.end() || isLeftOut(path)) return false;
  const Item& copied = found->second;
  if (item.kind != copied.kind || item.modified != copied.modified) return false;
  // The size tells changes within one tick of the volume's clock.
  if (item.kind == ItemKind::File && item.size != copied.size) return false;
  // Such volumes may make up the ctime as well.
  if (!fVolumeKeepsIdentities) return true;

  // Only the ctime shows a new extended attribute, owner or mode. But it also moves with every
  // change to another hard link of the file, and this very move removes those.
  const bool hasOtherLinks = item.kind != ItemKind::Folder && (copied.links > 1 || item.links > 1);
  return item.inode == copied.inode && (hasOtherLinks || item.changed == copied.changed);
}
