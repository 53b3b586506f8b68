/*
 * Finds out whether the user may read a source, add to the target folder and, for a move, take the
 * source away. CheckRights looks at the item itself and the folders involved, CheckRightsInside
 * walks through everything below it. Both keep kStatusAccessDenied for what more rights could
 * solve.
 */
#include "helper/CopyRights.h"

#include "fsaccess/walking/OperationSizer.h"
#include "helper/Client.h"
#include "platform/files/FileRights.h"
#include "platform/files/UserLocks.h"
#include "platform/volumes/Mounts.h"
#include "tamsket/Status.h"

namespace {

bool MayChangeContents(int folder) {
  const ItemRights rights = Files::AskRights(Files::DescriptorPath(folder) + "/.");
  return rights.write && rights.execute;
}

bool MayRead(const ReachedItem& item) {
  // A link or a socket has no contents that the copy would have to open, so it passes.
  if (item.status.kind != ItemKind::File && item.status.kind != ItemKind::Folder) return true;
  const ItemRights rights = Files::AskRights(item.place());
  // A folder with mode 0444 can be listed but not entered, so it fails where a file with 0444
  // passes.
  return rights.read && (rights.execute || item.status.kind == ItemKind::File);
}

bool MayRemove(const ReachedItem& item) {
  FileStatus around;
  // An item whose folder cannot be examined counts as one that has to stay.
  if (!item.folder || Files::Status(item.folder.descriptor(), around) != kNoError ||
      Files::IsKeptForOwner(around, item.status, TQkURLInfo::GetUserID()))
    return false;
  return MayChangeContents(item.folder.descriptor()) &&
         (item.status.kind != ItemKind::Folder || Files::AskRights(item.place()).write);
}

}  // namespace

int32_t CheckRights(const ReachedItem& source, int target, After after) {
  // Asked first, because a locked folder refuses root as well and must not end as a plain denial.
  if (Files::CheckMayAdd({target, "any new item"}) == kEPERM) return kStatusFolderLocked;
  const bool may = MayRead(source) && MayChangeContents(target) &&
                   (after == After::KeepSource || MayRemove(source));
  return may ? kStatusOK : kStatusAccessDenied;
}

bool IsClosedToRoot(const FileStatus& item) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(item);
  // A FUSE volume mounted with user_id=1000 and without allow_other is closed to root; either
  // option given here opens it.
  return mount && mount->isInUserSpace() && !mount->hasOption("allow_other") &&
         !mount->hasOption("user_id=0");
}

int32_t CheckRightsInside(const TQkURLInfo::Ptr& source, After after, TClient& client) {
  TCopyChecks checks(source, {.checkSourceWritable = after == After::RemoveSource});
  TOperationSizer walk(
      {.fSource = source, .fCancelHandler = [&client] { return client.CancelRequested(); }});
  walk.SetCopyChecks(&checks);
  walk.ComputeSizeWithTimeout(0);
  // A walk that failed or was cancelled has not seen everything, so its own status goes before the
  // conflicts.
  if (walk.Status() != kStatusOK) return walk.Status();
  return HasAny(checks.Conflicts(), kConflictNeedsAuthentication) ? kStatusAccessDenied : kStatusOK;
}
