/*
 * Builds the marker entries from one set of rights and recognises them by the same set, so a
 * change to RightsToChange alters both at once. Entries already on disk with the former rights may
 * then no longer match. New markers go to the front of a list, and the tests on whole objects look
 * only there.
 */
#include "fsaccess/items/CopyAccessEntries.h"

#include "fsaccess/items/SystemState.h"

namespace {

// Every way to change an item.
uint32_t RightsToChange(bool isFolder) {
  // The braces make both branches uint32_t. Folders add the right to delete children, so isFolder
  // must be the same when adding and when recognising.
  return kMayDelete | kMayWriteData | kMayAppendData | kMayWriteAttributes |
         kMayWriteExtendedAttributes | kMayChangeOwner | (isFolder ? uint32_t{kMayDeleteChild} : 0);
}

Identity ActingUser() {
  return UserIdentity(SystemState::GetuidToUse());
}

bool DeniesEveryone(const AccessEntry& entry) {
  return entry.tag == AccessTag::Deny && entry.identity == kEveryone;
}

bool BeginsWithCopyEntry(const QkFileSecurity* security, bool exact, bool isFolder) {
  // A copy entry further down is not found, for instance once a guard has been put before it.
  return security && security->orderedList && !security->orderedList->entries.empty() &&
         CopyAccessEntries::IsCopyOperationACE(security->orderedList->entries[0], exact, isFolder);
}

}  // namespace

bool CopyAccessEntries::IsCopyOperationACE(const AccessEntry& entry, bool exact, bool isFolder) {
  const uint32_t rights = RightsToChange(isFolder);
  // An inherited entry does not match, whatever it allows. With a right beyond the set, an entry
  // passes only the inexact test.
  return entry.tag == AccessTag::Allow && !entry.isInherited && entry.identity == ActingUser() &&
         (exact ? entry.rights == rights : entry.hasAll(rights));
}

bool CopyAccessEntries::IsBackupGuardACE(const AccessEntry& entry, bool isFolder) {
  return DeniesEveryone(entry) && entry.hasAll(RightsToChange(isFolder));
}

bool CopyAccessEntries::IsSpecialFolderGuardACE(const AccessEntry& entry) {
  // Of the rights to change, deleting must be the only one denied; others, outside that set, may
  // be denied too. A backup guard denies more of the set and so fails here.
  return DeniesEveryone(entry) && (entry.rights & RightsToChange(true)) == kMayDelete;
}

void CopyAccessEntries::AddCopyACE(AccessList& list, bool isFolder) {
  list.insertFirst({AccessTag::Allow, ActingUser(), RightsToChange(isFolder)});
}

void CopyAccessEntries::AddBackupGuardACE(AccessList& list, bool isFolder) {
  list.insertFirst({AccessTag::Deny, kEveryone, RightsToChange(isFolder)});
}

bool CopyAccessEntries::MatchesCopyACE(const QkFileSecurity* security, bool isFolder) {
  return BeginsWithCopyEntry(security, true, isFolder);
}

bool CopyAccessEntries::ContainsCopyACE(const QkFileSecurity* security, bool isFolder) {
  return BeginsWithCopyEntry(security, false, isFolder);
}

TRef<QkFileSecurityRef> CopyAccessEntries::CreateStrippedSpecialFolderSecurityRef(
    const QkFileSecurity* security) {
  if (!security) return nullptr;
  const TRef<QkFileSecurityRef> guarded = security->clone();
  // An object without a list gets an empty one to carry the guard.
  if (!guarded->orderedList) guarded->orderedList.emplace();
  guarded->orderedList->insertFirst({AccessTag::Deny, kEveryone, kMayDelete});
  return guarded;
}
