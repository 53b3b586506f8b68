/*
 * Derives a copy's security from a clone of its source's, which stays unchanged. The lists are
 * dropped or adapted first, then the mode is widened for writing, and last a plain copy loses its
 * group and perhaps its owner.
 */
#include "fsaccess/items/CopySecurity.h"

#include <sys/stat.h>

#include "fsaccess/items/CopyAccessEntries.h"
#include "fsaccess/items/SystemState.h"

namespace {

bool GoesIntoBackup(CopyOperationKind kind) {
  return kind == CopyOperationKind::Backup || kind == CopyOperationKind::MobileBackupMigration;
}

bool StaysWithSource(const AccessEntry& entry, const CopySecurityRules& rules) {
  if (entry.isInherited) return true;
  if (rules.kind == CopyOperationKind::Plain)
    return rules.isProtectedFolder && CopyAccessEntries::IsSpecialFolderGuardACE(entry);
  // A restore leaves the backup guard behind; with it, nobody could change the restored item.
  return rules.kind == CopyOperationKind::Restore &&
         CopyAccessEntries::IsBackupGuardACE(entry, rules.isFolder);
}

void AdaptList(const QkFileSecurity& source, const CopySecurityRules& rules, AccessList& list) {
  // Tested before entries are taken out: a list emptied by the next step can still get the guard
  // and the copy entry.
  if (list.entries.empty()) return;
  std::erase_if(list.entries, [&](const auto& entry) { return StaysWithSource(entry, rules); });
  if (GoesIntoBackup(rules.kind)) CopyAccessEntries::AddBackupGuardACE(list, rules.isFolder);
  // Added last, so it stands before the guard: entries count in order, and the denial would
  // otherwise stop the copy from being filled. The source is asked, since the guard now hides what
  // came first in this list.
  if (rules.forWriting && !CopyAccessEntries::ContainsCopyACE(&source, rules.isFolder))
    CopyAccessEntries::AddCopyACE(list, rules.isFolder);
}

}  // namespace

TRef<QkFileSecurityRef> SecurityForCopy(const QkFileSecurity& source,
                                        const CopySecurityRules& rules) {
  const TRef<QkFileSecurityRef> copy = source.clone();
  if (copy->accessList && !rules.keepACL) copy->dropAccessList();
  if (copy->orderedList) {
    if (!rules.keepACL) copy->orderedList->entries.clear();
    AdaptList(source, rules, *copy->orderedList);
  } else if (!rules.forWriting && rules.addBackupGuard && GoesIntoBackup(rules.kind)) {
    CopyAccessEntries::AddBackupGuardACE(copy->orderedList.emplace(), rules.isFolder);
  }
  // Also beside the copy entry, which the disk never sees.
  if (rules.forWriting)
    copy->mode = copy->mode.value_or(0) | (rules.isFolder ? S_IRWXU : S_IRUSR | S_IWUSR);

  if (rules.kind == CopyOperationKind::Plain) {
    copy->clearGroup();
    // Only user 0 keeps the source's owner on a plain copy.
    if (SystemState::GetuidToUse() != 0) copy->clearOwner();
  }
  return copy;
}
