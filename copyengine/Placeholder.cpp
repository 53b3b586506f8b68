/*
 * Makes the item with a mode for its owner alone, then reaches it to learn its status. Either step
 * may fail, and a failure of the second leaves an item behind that has to be deleted.
 */
#include "copyengine/Placeholder.h"

#include <sys/stat.h>

#include "tamsket/Status.h"

int32_t CreatePlaceholder(const TQkURLInfo& folder, const TQkURLInfo::Ptr& source,
                          const TString& name, bool canGoOnLater, TQkURLInfo::Ptr& made,
                          FileStatus& status) {
  const bool isFolder = source->IsDirectory();
  const TRef<QkFileSecurityRef> forOwnerAlone = QkFileSecurity::make();
  // 0700 for a folder and 0600 for a file, as a folder cannot be entered without the execute bit.
  forOwnerAlone->mode = isFolder ? S_IRWXU : S_IRUSR | S_IWUSR;
  int32_t result = isFolder ? folder.CreateLockDirectory(source, &name, forOwnerAlone.get(),
                                                         /*withSecurity=*/true, made,
                                                         /*checkCloud=*/true, canGoOnLater)
                            : folder.CreateLockFile(source, &name, forOwnerAlone.get(),
                                                    /*withSecurity=*/true, made,
                                                    /*checkCloud=*/true);
  ReachedItem placeholder;
  if (result == kStatusOK) result = made->Reach(placeholder);
  if (result == kStatusOK) {
    status = placeholder.status;
  } else if (made) {
    // Reached also when the item was made but its status could not be read, so that the caller
    // gets both or neither.
    made->Delete(/*clearLocks=*/false, /*forceUnlink=*/true);
    made = nullptr;
  }
  return result;
}
