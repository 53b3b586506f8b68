/*
 * Puts a marker into a folder and takes it away again, but only if the path still leads to the
 * file that was opened here.
 */
#include "fsinfo/sync/SyncBarrier.h"

#include "fsinfo/sync/ChildrenFetcher.h"
#include "platform/files/FolderChanges.h"

TSyncBarrierLock::TSyncBarrierLock(const char* folder)
    : fPath(std::string(folder) + '/' + TFSInfoSynchronizer::SyncBarrierFileName().Str()) {
  // The path must be shorter than the limit.
  if (fPath.size() >= kQkPathLimit) return;
  Files::Open(
      fPath,
      {.access = Files::Access::Write, .creation = Files::Creation::New, .permissions = 0644},
      fMarker);
}

TSyncBarrierLock::~TSyncBarrierLock() {
  // Somebody may have removed this marker and made their own.
  if (fMarker && Files::IsStillAt(fPath, fMarker.descriptor())) Files::Remove(fPath);
}
