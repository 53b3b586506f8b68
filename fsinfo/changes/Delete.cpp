// Deleting a record's item. ItemRemover.h has the rules on locks, open files, packages, symlinks
// and mount points.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemRemover.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/Helper.h"
#include "fsinfo/changes/RecordRoute.h"

// Deletes one item, not a tree: a folder that still has contents gives kStatusBusy. ReachItemOf
// fails when another item has taken the path, so that item is spared.
int32_t TFSInfo::Delete(bool deleteLocked, bool deleteBusy) const {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  return ItemRemover().RemoveItem(item.place(),
                                  {.clearLocks = deleteLocked, .forceUnlink = deleteBusy});
}

int32_t TFSInfo::DeleteDeep1(bool deleteLocked, bool deleteBusy) const {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  // Asked before anything is removed, so an application that runs stays whole.
  if (IsBusyApplication()) return kStatusApplicationRuns;
  return ItemRemover().RemoveTree(item.place(),
                                  {.clearLocks = deleteLocked, .forceUnlink = deleteBusy});
}

int32_t TFSInfo::DeleteUntilFailure(bool deleteBusy) const {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  ItemRemover remover;
  const int32_t status =
      remover.RemoveTree(item.place(), {.forceUnlink = deleteBusy, .stopAtFailure = true});
  // kStatusNotDeleted only says that something stayed. The first error tells why, so it is
  // translated and returned instead.
  if (status != kStatusNotDeleted) return status;
  const int32_t reason = TranslatePOSIXError(remover.FirstError(), nullptr);
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error, "Error %d at path: %{public}@ on write",
               reason, SanitizedPath(Path() + TString(remover.FirstItem().c_str())));
  }
  return reason;
}

int32_t TFSInfo::Delete(IHelper* helper, bool deleteLocked, bool deleteBusy) const {
  const int32_t status = DeleteDeep1(deleteLocked, deleteBusy);
  // The helper is for a refusal of the item itself. A tree that went only in part gives
  // kStatusNotDeleted, which is returned without asking it.
  if (status != kStatusAccessDenied || !helper) return status;
  if (const int32_t failure = helper->Connect()) return failure;

  // The helper goes by path, and the user may have taken minutes to authorise it.
  ReachedItem item;
  const int32_t reached = ReachItemOf(*this, item);
  // A refusal is what led here, so it may occur again and the helper goes ahead. Any other
  // failure, such as another item at the path, ends the deletion.
  if (reached != kStatusOK && reached != kStatusAccessDenied) return reached;
  return helper->DeletePath(Path(), deleteLocked, deleteBusy);
}
