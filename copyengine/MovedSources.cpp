/*
 * Collects the sources that a move may delete, and deletes them at its end. Copying threads add or
 * leave out items under fLock. Remove works without the lock, so adding must be over when it
 * begins.
 */
#include "copyengine/MovedSources.h"

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemRemover.h"
#include "tamsket/Status.h"

void MovedSources::Add(const std::string& path, const FileStatus& source) {
  const std::lock_guard guard(fLock);
  fItems.add(path, source);
}

void MovedSources::LeaveOut(const SourceItem& source) {
  const std::lock_guard guard(fLock);
  fItems.leaveOut(source.isInPackage() ? source.path.substr(0, source.packageLength) : source.path);
}

void MovedSources::LeaveOutAll() {
  const std::lock_guard guard(fLock);
  fItems.leaveOut("");
}

void MovedSources::AlsoGoesTo(OpenFile folder) {
  const std::lock_guard guard(fLock);
  fInnerVolumes.push_back(std::move(folder));
}

int32_t MovedSources::Remove(const TQkURLInfo& source, Locked locked) {
  // A failed sync returns before any source is touched.
  ErrorNumber error = Files::SyncVolume(fFolder);
  for (const OpenFile& folder : fInnerVolumes)
    if (!error) error = Files::SyncVolume(folder.descriptor());
  if (error) return TranslatePOSIXError(error, source.PathAsCStr());
  ReachedItem item;
  if (const int32_t status = source.Reach(item)) return status;
  ItemRemover remover(&fItems);
  const int32_t status = remover.RemoveTree(
      item.place(), {.clearLocks = locked == Locked::Remove, .forceUnlink = true});
  // Items left out keep their folders from being deleted, which yields kStatusNotDeleted without a
  // real error. An item that was already gone does no harm either.
  const bool areOnlyLeftOut = remover.FirstError() == kNoError || remover.FirstError() == kENOENT;
  if (status == kStatusOK || (status == kStatusNotDeleted && areOnlyLeftOut)) return kStatusOK;
  return kStatusNotDeleted;
}
