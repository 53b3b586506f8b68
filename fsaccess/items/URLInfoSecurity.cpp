// Giving items their owner, permissions and access lists.
#include <sys/stat.h>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/CopySecurity.h"
#include "fsaccess/items/EnclosedSecurity.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/walking/RecursiveIterator.h"
#include "platform/files/FileStatus.h"
#include "tamsket/Status.h"

namespace {

// From the disk: what a URL knows may be older than the last write.
TRef<QkFileSecurityRef> CurrentSecurity(const ReachedItem& item) {
  const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
  // Null stands for a failed read, so callers cannot mistake an empty security for the item's own.
  return Files::ReadSecurity(item.place(), *security) == kNoError ? security : nullptr;
}

}  // namespace

// -- For copies

int32_t TQkURLInfo::CopySecurityForCopy(CopyOperationKind kind, TRef<QkFileSecurityRef>& out,
                                        bool forWriting, bool keepACL, bool addBackupGuard) {
  const TRef<QkFileSecurityRef> source = CopySecurity();
  if (!source) {
    // `out` is usable even on this failure: it gets a mode that admits only the owner, 0700 for a
    // folder and 0600 for a file.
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
    // This changes the caller's own object, so the new owner is also there if the same object is
    // used for another item.
    security->clearOwner();
    security->owner = GetuidToUse();
  }
  if (pending) {
    // Nothing is written here. The value reaches the disk only when the caller applies the
    // collected properties.
    pending->setObject(security, kQkURLFileSecurityKey);
    return 0;
  }
  const int32_t status = WriteValue(kQkURLFileSecurityKey, security);
  // A denied write counts as success, so 0 does not prove that the item has the new security.
  return status == kStatusAccessDenied ? 0 : status;
}

int32_t TQkURLInfo::SetPermissions(QkFileSecurityRef security) {
  if (!fURL || !security) return kStatusNoValue;
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  // An item that already has this security needs no write, and so succeeds even where a write
  // would be refused.
  if (QkEqual(CurrentSecurity(item).get(), security)) return 0;
  return WriteValue(kQkURLFileSecurityKey, security);
}

// -- For a whole tree

void TQkURLInfo::StripACL(AccessList& list) {
  const bool isSpecial = IsAnyUserSpecialFolder();
  // Inherited entries always go. In a special folder an explicit entry goes too, if it denies
  // everyone all the rights in kMayDelete; denying only some of them is not enough. The remaining
  // entries keep their order.
  std::erase_if(list.entries, [&](const AccessEntry& entry) {
    return entry.isInherited || (isSpecial && entry.tag == AccessTag::Deny &&
                                 entry.identity == kEveryone && entry.hasAll(kMayDelete));
  });
}

TRef<QkFileSecurityRef> TQkURLInfo::CreateStrippedFileSecurityRef(const QkFileSecurity* security) {
  if (!security) return nullptr;
  // The entries are removed from a clone, so the caller's object keeps its full list.
  const TRef<QkFileSecurityRef> stripped = security->clone();
  if (stripped->orderedList) StripACL(*stripped->orderedList);
  return stripped;
}

// Gives everything below this folder the folder's own security, without the entries that StripACL
// removes. The first failure ends the walk, and items already reached keep what they were given.
int32_t TQkURLInfo::CopyPermissionsDeep() {
  if (const int32_t status = CheckPath()) return status;
  // Nothing lies below a file, so it succeeds unchanged, unless nothing is known about the item at
  // all.
  if (!IsDirectory()) return fPrefetchState == kNothing ? kStatusNoItem : 0;
  ReachedItem root;
  if (Reach(root) != 0) return kStatusNoItem;
  const TRef<QkFileSecurityRef> security =
      CreateStrippedFileSecurityRef(CurrentSecurity(root).get());
  if (!security) return kStatusNoItem;
  if (!security->accessList) security->dropAccessList();

  TFSRecursiveIterator walk(*this, GetCopyItemRequestedPropertyKeys(), false);
  // The walk fills this one object anew at each step, so nothing may hold on to it as a particular
  // item.
  const Ptr item = std::make_shared<TQkURLInfo>();
  while (true) {
    int32_t status = walk.Next(item);
    if (status == kStatusEndOfWalk) return 0;
    if (status == kStatusFolderFinished) continue;
    if (status != 0) return status;
    // Applications inside a package keep the security that they have.
    if (walk.IsInsidePackage() && item->IsApplication()) continue;

    // Special folders get what the others get: their guard would not reach the disk.
    status = GiveEnclosedSecurity(walk.PlaceOfItem(), *security);
    if (status != 0) return status;
  }
}
