/*
 * Decides from an attribute's name whether it is copied, compared or taken for a marker.
 * IsXattrCopied works in two steps: IsKeptByIntent says whether the name may go along at all, and
 * the kind of copy then only takes names away. Comparison starts from the same intent as a plain
 * copy, so what such a copy leaves behind does not make it differ from its source.
 */
#include "fsaccess/items/XattrRules.h"

#include <algorithm>
#include <initializer_list>

#include "fsaccess/items/XattrNames.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/Quarantine.h"

namespace {

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

bool BeginsWithOneOf(std::string_view name, std::initializer_list<std::string_view> beginnings) {
  return std::ranges::any_of(beginnings, [&](auto start) { return name.starts_with(start); });
}

// A restore counts too, since it has to bring back what a backup has kept. A mobile backup
// migration does not, and so loses the attributes of shared items.
bool IsBackup(CopyOperationKind kind) {
  return kind == CopyOperationKind::Backup || kind == CopyOperationKind::BackupSet ||
         kind == CopyOperationKind::Restore;
}

bool IsKeptByIntent(std::string_view name, CopyOperationKind kind, bool intoBackup) {
  // Whatever an ordinary copy takes is kept by every kind. The lines below only let in names that
  // were refused here.
  if (xattr_intent(name, XattrIntent::Copy)) return true;
  if (IsBackup(kind) && xattr_intent(name, XattrIntent::Backup)) return true;
  // Lets a name in even if its flag forbids copying, as with
  // "com.corvell.wayfen.copy.preserveinbackups.x#N".
  if (intoBackup && name.starts_with("com.corvell.wayfen.copy.preserveinbackups")) return true;
  return kind == CopyOperationKind::BackupSet &&
         IsOneOf(name, {PreservedPerfectCloneXattrName(), PreservedCloneExtentsXattrName(),
                        PreservedCloneFamilyXattrName(), ChecksumXattrName()});
}

}  // namespace

bool xattr_intent(std::string_view name, XattrIntent intent) {
  // They say with whom an item is shared, and its copy is not.
  const bool isOfSharedItem =
      IsOneOf(name, {
                        "com.corvell.metadata:kPwItemCollaborationIdentifier",
                        "com.corvell.metadata:kPwItemIsShared",
                        "com.corvell.metadata:kPwItemSharedItemCurrentUserRole",
                        "com.corvell.metadata:kPwItemOwnerName",
                        "com.corvell.favorite-rank.number#PS",
                        "com.corvell.metadata:kPwItemFavoriteRank",
                    });
  // The backup intent lifts only the ban on shared items. A name flagged against copying is still
  // refused.
  return !(isOfSharedItem && intent != XattrIntent::Backup) && Files::IsAttributeCopied(name);
}

bool IsXattrCompared(std::string_view name) {
  return xattr_intent(name, XattrIntent::Copy) &&
         !IsOneOf(name, {Files::kQuarantineName, "com.corvell.metadata:_kPwItemTessaryPath"}) &&
         !BeginsWithOneOf(name, {"com.corvell.metadata:_kTessary", "com.corvell.kxk.",
                                 "com.corvell.acl.text.", "com.corvell.tessary.private."});
}

bool IsXattrCopied(std::string_view name, CopyOperationKind kind, bool intoBackup) {
  if (!IsKeptByIntent(name, kind, intoBackup)) return false;
  const bool isPrivateToBackups = name.starts_with("com.corvell.tessary.private.");
  const bool isMobileBackupState =
      BeginsWithOneOf(name, {"com.corvell.tessarydelta", "com.corvell.kxk.IsFromKXK"});
  // A name with "com.corvell.tessary.private." is dropped by Backup and Restore, but a BackupSet
  // takes it along by way of the default.
  switch (kind) {
    case CopyOperationKind::Backup:
      return !isPrivateToBackups;
    case CopyOperationKind::Restore:
      return !isPrivateToBackups && !isMobileBackupState &&
             !BeginsWithOneOf(name, {"com.corvell.metadata:_kTessaryOldestSnapshot",
                                     "com.corvell.metadata:_kTessaryNewestSnapshot",
                                     "com.corvell.metadata:_kPwItemTessaryPath"}) &&
             !IsOneOf(name, {SourceInodeXattrName(false), SourceInodeXattrName(true),
                             SourceVolumeUUIDXattrName(false), SourceVolumeUUIDXattrName(true)});
    case CopyOperationKind::MobileBackupMigration:
      return !isMobileBackupState;
    default:
      return true;
  }
}

bool IsResumableCopyMarker(std::string_view name) {
  // Both ends are tested and not the whole name, so something may stand between them, such as an
  // underscore.
  return name.starts_with("com.corvell.metadata:") && name.ends_with("kPwItemResumableCopy");
}
