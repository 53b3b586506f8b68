/*
 * Gives a copy what it has beside its data. GiveMetadata works on the open copy in a fixed order:
 * extended attributes, a folder's default access list, dates, marks, and at last owner, access
 * list and mode in GiveSecurity. GiveMetadataOfUnfinished gives only attributes and security and
 * drops their errors, and GiveMetadataOfLink serves links. GiveLocks has to come after these,
 * since a locked item takes no further changes. The rules tell what is kept, and FolderGifts what
 * the new item already has from its folder.
 */
#include "copyengine/CopiedMetadata.h"

#include <sys/stat.h>

#include "copyengine/CopyRecord.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/SpecialDates.h"
#include "platform/files/FileDates.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/MachineLocks.h"
#include "platform/files/SetIDBits.h"

namespace {

// The copy of a whole backup does so by itself, but leaves the machine's locks (GiveLocks).
bool KeepsOwners(const CopyRules& rules) {
  return rules.keepsOwners || rules.kind == CopyOperationKind::BackupSet;
}

// What a volume has no room for is lost with the source of a move.
bool IsLossOfList(ErrorNumber error, const CopyRules& rules) {
  // A volume without access lists does not make even a move fail, and outside a move no error
  // counts.
  return rules.moved && error != kNoError && error != kENOTSUP;
}

int32_t GiveAttributes(const SourceItem& source, int copy, const CopyRules& rules) {
  for (const auto& [name, value] : source.carried.attributes) {
    const ErrorNumber error = Files::WriteAttribute(copy, name, value);
    // A resource fork that cannot be written ends the copy whatever the error and the rules. Any
    // other attribute does so only in a move, and not with ENOTSUP. Otherwise the loop goes on to
    // the next attribute.
    const bool isLoss = name == Files::kResourceForkName || (rules.moved && error != kENOTSUP);
    if (error && isLoss) return TranslateXAttrError(error);
  }
  return 0;
}

// Sets owner and group only where the owners are kept and the copy does not have both already. Of
// the errors, only that of the access list can be returned, and only in a move.
int32_t GiveSecurity(const SourceItem& source, int copy, const CopyRules& rules,
                     const FolderGifts& gifts, mode_t atLeast) {
  const bool keepsOwners = KeepsOwners(rules);
  const bool hasOwners = source.status.owner == gifts.owner && source.status.group == gifts.group;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->mode = source.status.permissions | atLeast;
  if (!source.carried.accessList.empty()) {
    security->accessList = source.carried.accessList;
  } else if (keepsOwners && gifts.hasAccessList) {
    // The source has no list, but the copy took one over from its folder. An explicit plain list
    // replaces it; without this, the folder's list would still apply to the copy.
    security->accessList = PosixAccessList();
  }
  if (!Files::MayPassOnSetIDBits(source.status)) security->clearSetIDBits();
  if (!keepsOwners) {
    // The source may lie on a volume where they mean nothing.
    security->clearSetIDBits();
    // Has to follow the clearing, which also took away the set-group-ID bit that a new folder
    // needs to pass on the group of its parent.
    if (source.isFolder() && gifts.passesGroup) *security->mode |= S_ISGID;
  } else if (!hasOwners) {
    security->owner = source.status.owner;
    security->group = source.status.group;
  }
  const ErrorNumber error = Files::ApplyEachOfSecurity(copy, *security).accessList;
  return IsLossOfList(error, rules) ? TranslatePOSIXError(error, nullptr) : 0;
}

// Somebody may have put another file under the name by now, which must not go to the source's
// owner.
void GiveOwnersOfLink(const SourceItem& source, const Files::Place& copy) {
  OpenFile link;
  FileStatus made;
  // The kind is checked on the open descriptor and the owner is set through the same one, so it
  // does not matter if the name changes in between. On failure the owner stays as it is, and
  // nobody is told.
  if (Files::Open(copy, {.access = Files::Access::Watch}, link) ||
      Files::Status(link.descriptor(), made) || made.kind != ItemKind::Link)
    return;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->owner = source.status.owner;
  security->group = source.status.group;
  Files::ApplySecurity(link.descriptor(), made, *security);
}

// The creation date is the carried one, else the source's time of birth, else kZeroCreationDate.
ItemMarks MarksOf(const SourceItem& source, bool keepsAttributes) {
  ItemMarks marks = source.carried.marks;
  if (!keepsAttributes) {
    marks.created.reset();  // it would take memory for each item
  } else if (!marks.created) {
    marks.created = source.status.born ? AbsoluteTimeOf(*source.status.born)
                                       : QkAbsoluteTime(kZeroCreationDate);
  }
  return marks;
}

// GiveMetadata takes these out of the marks it writes, and GiveLocks puts them in at the end.
constexpr ItemMarks::Flag kLocks[] = {ItemMarks::kUserLocked, ItemMarks::kUserAppendOnly};

}  // namespace

// Owner and group are read from the new item and not from the folder, since the folder's
// set-group-ID bit can decide which group it gets.
FolderGifts FolderGifts::Of(int folder, int item) {
  FileStatus status;
  Files::Status(item, status);
  FileStatus around;
  const bool passesGroup =
      Files::Status(folder, around) == kNoError && around.permissions & S_ISGID;
  return {status.owner, status.group, Files::HasDefaultAccessList(folder), passesGroup};
}

// The order matters. Attributes and marks can be written only while the mode allows writing, and
// every change of the data touches the dates.
int32_t GiveMetadata(const SourceItem& source, int copy, const CopyRules& rules,
                     const FolderGifts& gifts, bool keepsAttributes) {
  if (const int32_t status = GiveAttributes(source, copy, rules)) return status;
  // Where owners are kept, an empty list is written too, so that a folder does not keep a default
  // list from its new parent.
  if (source.isFolder() && (!source.carried.defaultAccessList.empty() || KeepsOwners(rules))) {
    const ErrorNumber error = Files::WriteDefaultAccessList(copy, source.carried.defaultAccessList);
    if (IsLossOfList(error, rules)) return TranslatePOSIXError(error, nullptr);
  }
  Files::SetTimes(copy, source.status.accessed, source.status.modified);
  ItemMarks marks = MarksOf(source, keepsAttributes);
  // GiveSecurity still has to change the copy, which a lock would prevent.
  for (const ItemMarks::Flag lock : kLocks) marks.set(lock, false);
  // They take the place of the mark of an unfinished item.
  if (const ErrorNumber error = Files::WriteItemMarks(copy, marks))
    return TranslatePOSIXError(error, nullptr);
  return GiveSecurity(source, copy, rules, gifts, /*atLeast=*/0);
}

void GiveMetadataOfUnfinished(const SourceItem& source, int copy, const CopyRules& rules,
                              const FolderGifts& gifts) {
  GiveAttributes(source, copy, rules);
  // The owner gets full access, so that the copy can go on inside: a source folder with mode 0555
  // gives 0755 here. Dates and marks are not touched.
  GiveSecurity(source, copy, rules, gifts, /*atLeast=*/S_IRWXU);
}

void GiveMetadataOfLink(const SourceItem& source, const Files::Place& copy,
                        const CopyRules& rules) {
  // A restore gives links their owners even where KeepsOwners says no.
  if (KeepsOwners(rules) || rules.kind == CopyOperationKind::Restore)
    GiveOwnersOfLink(source, copy);
  Files::SetTimes(copy, source.status.accessed, source.status.modified);
}

void GiveLocks(const SourceItem& source, const Files::Place& copy, const CopyRules& rules,
               bool keepsAttributes) {
  const ItemMarks& marks = source.carried.marks;
  FileStatus status;
  // The marks are written as a whole, so keepsAttributes must be the same as in GiveMetadata, or
  // the creation date would change here.
  if ((marks.has(ItemMarks::kUserLocked) || marks.has(ItemMarks::kUserAppendOnly)) &&
      Files::Status(copy, status) == kNoError)
    Files::WriteItemMarks(copy, status, MarksOf(source, keepsAttributes));
  // Asks for rules.keepsOwners itself, because KeepsOwners would include the copy of a backup set.
  // Immutable goes along under either rule, append-only just with allFileFlags.
  if (rules.keepsOwners || rules.allFileFlags) {
    const MachineLocks locks{source.status.isImmutable,
                             rules.allFileFlags && source.status.isAppendOnly};
    if (locks.isImmutable || locks.isAppendOnly) Files::SetMachineLocks(copy, locks);
  }
}
