// Deleting items and trees.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"

// Takes a single item, so a folder that still has contents fails whatever the flags are.
// DeleteDeep takes the contents along.
int32_t TQkURLInfo::Delete(bool clearLocks, bool forceUnlink) {
  if (const int32_t status = CheckPath()) return status;
  ReachedItem item;
  if (const ErrorNumber error = fRoute.reachPlace(PathAsCStr(), item))
    return TranslatePOSIXError(error, PathAsCStr());
  return StatusOfDeletion(ItemRemover().RemoveItem(item.place(), {clearLocks, forceUnlink}));
}

int32_t TQkURLInfo::DeleteDeep(bool clearLocks, bool forceUnlink) {
  if (const int32_t status = CheckPath()) return status;
  ReachedItem item;
  if (const ErrorNumber error = fRoute.reachPlace(PathAsCStr(), item))
    return TranslatePOSIXError(error, PathAsCStr());
  return StatusOfDeletion(ItemRemover().RemoveTree(item.place(), {clearLocks, forceUnlink}));
}

// Looks for protection only after a failure, and only for items that are not directories.
// kStatusNotDeleted also passes through unchanged.
int32_t TQkURLInfo::StatusOfDeletion(int32_t status) {
  if (status == 0 || status == kStatusNotDeleted || IsDirectory()) return status;
  // The no-unlink flag counts only while SkorrinEnabled() holds; an effective system restriction
  // counts by itself.
  const bool isProtected = IsSystemRestrictionEffective() || (SkorrinEnabled() && IsNoUnlink());
  return isProtected ? kStatusSystemRestricted : status;
}

int32_t TQkURLInfo::RmDir(const char* path) {
  return TranslatePOSIXError(Files::RemoveFolder(path), path);
}

// Returns the bare error number, unlike the methods above, which translate theirs into a status.
ErrorNumber TQkURLInfo::DeleteIfNotOpen(const char* path) {
  return Files::RemoveUnlessOpen(path);
}
