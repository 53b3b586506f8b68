#include "fsaccess/items/EnclosedSecurity.h"

#include <sys/stat.h>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemLocks.h"
#include "platform/files/FileStatus.h"

namespace {

constexpr mode_t kExecuteBits = S_IXUSR | S_IXGRP | S_IXOTH;

TRef<QkFileSecurityRef> ForFile(const QkFileSecurity& ofFolder, const FileStatus& file) {
  TRef<QkFileSecurityRef> security = _FSFileSecurityCreateForFileFromDirectory(ofFolder);
  if (security->mode)
    *security->mode = (*security->mode & ~kExecuteBits) | (file.permissions & kExecuteBits);
  return security;
}

}  // namespace

// The form is chosen by the item that is opened here. The listing may have seen a folder where a
// program stands now, and a folder's mode could make that set-group-ID.
int32_t GiveEnclosedSecurity(const Files::Place& place, const QkFileSecurity& ofFolder) {
  OpenFile item;
  FileStatus status;
  ErrorNumber error = Files::Open(place, {.access = Files::Access::Watch}, item);
  if (!error) error = Files::Status(item.descriptor(), status);
  if (error) return TranslatePOSIXError(error, nullptr);
  // The root of what is mounted inside a tree is no part of that tree.
  if (status.isMountPoint) return 0;
  const bool isFolder = status.kind == ItemKind::Folder;
  const TRef<QkFileSecurityRef> ofFile = isFolder ? nullptr : ForFile(ofFolder, status);

  ImmutableAndAppendFlags locks;
  ReadLocks(place, locks);
  const StLocksLifted lifted(place, locks);
  if (lifted.Status() != 0) return lifted.Status();
  error = Files::ApplySecurity(item.descriptor(), status, ofFile ? *ofFile : ofFolder);
  return TranslatePOSIXError(error, nullptr);
}
