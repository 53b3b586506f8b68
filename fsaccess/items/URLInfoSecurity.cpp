// Giving items their owner, permissions and access lists.
#include <sys/stat.h>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/CopySecurity.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/walking/RecursiveIterator.h"
#include "platform/files/FileStatus.h"
#include "tamsket/Status.h"

namespace {

constexpr mode_t kExecuteBits = S_IXUSR | S_IXGRP | S_IXOTH;

// From the disk: what a URL knows may be older than the last write.
TRef<QkFileSecurityRef> CurrentSecurity(const ReachedItem& item) {
  const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
  return Files::ReadSecurity(item.place(), *security) == kNoError ? security : nullptr;
}

// The form is chosen by the item that is opened here. The listing may have seen a folder where a
// program stands now, and a folder's mode could make that set-group-ID.
int32_t GiveSecurityOfFolder(const Files::Place& place, const QkFileSecurity& ofFolder) {
  OpenFile item;
  FileStatus status;
  ErrorNumber error = Files::Open(place, {.access = Files::Access::Watch}, item);
  if (!error) error = Files::Status(item.descriptor(), status);
  if (error) return TranslatePOSIXError(error, nullptr);
  // The root of what is mounted inside a tree is no part of that tree.
  if (status.isMountPoint) return 0;
  TRef<QkFileSecurityRef> ofFile;
  if (status.kind != ItemKind::Folder) {
    ofFile = _FSFileSecurityCreateForFileFromDirectory(ofFolder);
    ofFile->mode = (*ofFile->mode & ~kExecuteBits) | (status.permissions & kExecuteBits);
  }

  ImmutableAndAppendFlags locks;
  ReadLocks(place, locks);
  const StLocksLifted lifted(place, locks);
  if (lifted.Status() != 0) return lifted.Status();
  error = Files::ApplySecurity(item.descriptor(), status, ofFile ? *ofFile : ofFolder);
  return TranslatePOSIXError(error, nullptr);
}

}  // namespace

// -- For copies

int32_t TQkURLInfo::CopySecurityForCopy(CopyOperationKind kind, TRef<QkFileSecurityRef>& out,
                                        bool forWriting, bool keepACL, bool addBackupGuard) {
  const TRef<QkFileSecurityRef> source = CopySecurity();
  if (!source) {
    out = QkFileSecurity::make();
    out->mode = IsDirectory() ? S_IRWXU : S_IRUSR | S_IWUSR;
    return kStatusNoItem;
  }
  const bool isProtected = source->orderedList && IsDirectory() && IsFolderProtected();
  out = SecurityForCopy(*source,
                        {kind, forWriting, keepACL, addBackupGuard, IsDirectory(), isProtected});
  return 0;
}

int32_t TQkURLInfo::SetFileSecurityRef(QkFileSecurityRef security, bool preserveOwnership,
                                       QkMutableDictionaryRef pending) {
  if (!fURL) return kStatusNoItem;
  if (!security) return kStatusNoValue;
  if (!preserveOwnership && GetUserID() == 0 && GetuidToUse() != 0 &&
      security->owner != GetuidToUse()) {
    security->clearOwner();
    security->owner = GetuidToUse();
  }
  if (pending) {
    pending->setObject(security, kQkURLFileSecurityKey);
    return 0;
  }
  const int32_t status = WriteValue(kQkURLFileSecurityKey, security);
  return status == kStatusAccessDenied ? 0 : status;
}

int32_t TQkURLInfo::SetPermissions(QkFileSecurityRef security) {
  if (!fURL || !security) return kStatusNoValue;
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  if (QkEqual(CurrentSecurity(item).get(), security)) return 0;
  return WriteValue(kQkURLFileSecurityKey, security);
}

// -- For a whole tree

void TQkURLInfo::StripACL(AccessList& list) {
  const bool isSpecial = IsAnyUserSpecialFolder();
  std::erase_if(list.entries, [&](const AccessEntry& entry) {
    return entry.isInherited || (isSpecial && entry.tag == AccessTag::Deny &&
                                 entry.identity == kEveryone && entry.hasAll(kMayDelete));
  });
}

TRef<QkFileSecurityRef> TQkURLInfo::CreateStrippedFileSecurityRef(const QkFileSecurity* security) {
  if (!security) return nullptr;
  const TRef<QkFileSecurityRef> stripped = security->clone();
  if (stripped->orderedList) StripACL(*stripped->orderedList);
  return stripped;
}

int32_t TQkURLInfo::CopyPermissionsDeep() {
  if (const int32_t status = CheckPath()) return status;
  if (!IsDirectory()) return fPrefetchState == kNothing ? kStatusNoItem : 0;
  ReachedItem root;
  if (Reach(root) != 0) return kStatusNoItem;
  const TRef<QkFileSecurityRef> security =
      CreateStrippedFileSecurityRef(CurrentSecurity(root).get());
  if (!security) return kStatusNoItem;
  if (!security->accessList) security->dropAccessList();

  TFSRecursiveIterator walk(*this, GetCopyItemRequestedPropertyKeys(), false);
  const Ptr item = std::make_shared<TQkURLInfo>();
  while (true) {
    int32_t status = walk.Next(item);
    if (status == kStatusEndOfWalk) return 0;
    if (status == kStatusFolderFinished) continue;
    if (status != 0) return status;
    if (walk.IsInsidePackage() && item->IsApplication()) continue;

    // Special folders get what the others get: their guard would not reach the disk.
    status = GiveSecurityOfFolder(walk.PlaceOfItem(), *security);
    if (status != 0) return status;
  }
}
