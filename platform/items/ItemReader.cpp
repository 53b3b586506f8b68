/*
 * Fills an ItemFacts group by group and notes in `known` which groups it holds, so that a later
 * read fetches only what is lacking. A read widens the wanted groups to those they depend on, then
 * takes status, attributes, rights and access list in this order, because later steps use the kind
 * and flags that earlier ones left. All reads of one reader share its user and its mount table,
 * which is replaced when a status has no mount in it. Facts about the surrounding folder come by a
 * call of their own.
 */
#include "platform/items/ItemReader.h"

#include <unistd.h>

#include <limits>

#include "platform/files/FileDates.h"
#include "platform/files/FileRights.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/RawAttributes.h"
#include "platform/items/ResourceValues.h"

namespace {

// Spreads a number over all bits, and never gives another one the same.
uint64_t Mixed(uint64_t number) {
  // Both steps can be undone, the multiplication because its factor is odd and it works modulo
  // 2^64. So different numbers stay different. Zero stays zero.
  number = (number ^ number >> 32) * 0x9E3779B97F4A7C15;
  return number ^ number >> 29;
}

// Clears the flag as well as setting it, so a flag from an earlier reading does not linger.
void SetFlag(ItemFacts& facts, uint32_t flag, bool value) {
  facts.flags = value ? facts.flags | flag : facts.flags & ~flag;
}

// Needs the status facts first: it looks at `kind`, and `created` must already hold the birth time
// that a mark may replace.
void TakeAttributes(const ItemAttributes& attributes, ItemFacts& facts) {
  const ItemMarks& marks = attributes.marks;
  const uint16_t wayfenFlags = WayfenFlags(attributes.wayfenInfo);
  // A creation date in the marks wins over the birth time. Without one, the birth time or NaN from
  // the status stays.
  if (marks.created) facts.created = *marks.created;
  facts.wayfenInfo = attributes.wayfenInfo;
  facts.forkSize = attributes.forkSize;
  SetFlag(facts, kItemIsMarkedHidden,
          marks.has(ItemMarks::kHidden) || wayfenFlags & kWayfenIsInvisible);
  SetFlag(facts, kResourceHasHiddenExtension, marks.has(ItemMarks::kHiddenExtension));
  SetFlag(facts, kResourceIsUserImmutable, marks.has(ItemMarks::kUserLocked));
  SetFlag(facts, kItemIsUserAppendOnly, marks.has(ItemMarks::kUserAppendOnly));
  // The flag counts for files only; a folder that carries it is not an alias.
  SetFlag(facts, kResourceIsAliasFile,
          facts.kind == ItemKind::File && wayfenFlags & kWayfenIsAlias);
  SetFlag(facts, kItemHasAccessList, attributes.hasAccessList);
  SetFlag(facts, kItemHasAttributes, attributes.hasOthers);
  SetFlag(facts, kItemIsDataless, attributes.isDataless);
}

// A folder where the machine mounts something as soon as somebody looks inside.
bool IsMountTrigger(const FileStatus& status, const Mount& mount) {
  // A direct autofs mount is itself the trigger: mount point true, "indirect" false. In an
  // indirect one the folders below are: mount point false, "indirect" true. When both are true or
  // both false, looking inside mounts nothing.
  if (mount.type != "autofs" || status.kind != ItemKind::Folder) return false;
  return status.isMountPoint != mount.hasOption("indirect");
}

// Rights pull in security, and that pulls in attributes, so the two tests must stay in this order.
// With 4 wanted and 1 known, 4 becomes 12, then 14, and 14 is missing.
uint8_t MissingGroups(uint8_t wanted, const ItemFacts& facts) {
  // Owner, mode and access list are kept with the rights that follow from them, so that they can
  // still be told when the item has moved. Only an item with a list costs another call.
  if (wanted & kRightsFacts) wanted |= kSecurityFacts;
  // Whether there is a list to read is told by a flag that comes with the attributes.
  if (wanted & kSecurityFacts) wanted |= kAttributeFacts;
  // The folder's group is taken out because only readFolder can supply it. Asked for alone, it
  // leaves 0 here.
  return static_cast<uint8_t>(wanted & ~kParentFacts & ~facts.known);
}

}  // namespace

uint64_t ItemIdentifier(const FileStatus& status, const Mount& mount) {
  // Without a birth time the inode stands alone, and a new item that gets it looks like the old
  // one.
  uint64_t identifier = status.inode;
  if (status.born) {
    // 2 seconds and 5 nanoseconds give 2000000005. Times before 1970 wrap around, which does no
    // harm, as the number is only compared for equality.
    const uint64_t nanoseconds =
        static_cast<uint64_t>(status.born->seconds) * 1'000'000'000 + status.born->nanoseconds;
    identifier ^= Mixed(nanoseconds);
  }
  // Each device of a volume counts its inodes for itself, so the same inode on two of them must
  // give two identifiers.
  if (status.device != mount.device) identifier ^= Mixed(~status.device);
  return identifier;
}

ItemReader::ItemReader() : fMounts(MountTable::current()), fUser(geteuid()) {}

// Something may have been mounted since the table was taken, so a miss fetches a new one and tries
// once more. After that the root mount stands in. Use the result before the next call, which may
// replace the table.
const Mount& ItemReader::mountOf(const FileStatus& status) {
  const Mount* mount = fMounts->mountOf(status);
  if (!mount) {
    fMounts = MountTable::current();
    mount = fMounts->mountOf(status);
  }
  return mount ? *mount : fMounts->root();
}

void ItemReader::takeStatus(const FileStatus& status, const Mount& mount, ItemFacts& facts) const {
  facts.kind = status.kind;
  facts.created =
      status.born ? AbsoluteTimeOf(*status.born) : std::numeric_limits<QkAbsoluteTime>::quiet_NaN();
  facts.modified = AbsoluteTimeOf(status.modified);
  facts.changed = AbsoluteTimeOf(status.changed);
  facts.size = status.size;
  facts.allocatedSize = status.allocatedSize;
  facts.inode = status.inode;
  facts.identifier = ItemIdentifier(status, mount);
  // Each folder inside a folder counts as a link of it, which nobody made.
  facts.links = status.kind == ItemKind::Folder ? 1 : status.links;
  facts.owner = status.owner;
  facts.group = status.group;
  facts.permissions = static_cast<uint16_t>(status.permissions);
  facts.volume = mount.volume;
  SetFlag(facts, kResourceIsRegularFile, status.kind == ItemKind::File);
  SetFlag(facts, kResourceIsDirectory, status.kind == ItemKind::Folder);
  SetFlag(facts, kResourceIsSymbolicLink, status.kind == ItemKind::Link);
  // A mount point that is a file, or a mount that is no volume, does not get this flag.
  SetFlag(facts, kResourceIsVolume,
          status.isMountPoint && status.kind == ItemKind::Folder && mount.isVolume);
  SetFlag(facts, kResourceIsSystemImmutable, status.isImmutable);
  SetFlag(facts, kItemIsSystemAppendOnly, status.isAppendOnly);
  SetFlag(facts, kResourceIsMountTrigger, IsMountTrigger(status, mount));
  SetFlag(facts, kItemIsOnLocalVolume, mount.isLocal());
}

ErrorNumber ItemReader::read(const Files::Place& place, uint8_t groups, ItemFacts& facts) {
  // Nothing lacking means no call to the disk at all.
  if (!MissingGroups(groups, facts)) return kNoError;
  // Again for the other groups: marks are found by what the status says now.
  FileStatus status;
  const ErrorNumber error = Files::Status(place, status);
  return error ? error : read(place, status, groups, facts);
}

ErrorNumber ItemReader::read(const Files::Place& place, const FileStatus& status, uint8_t groups,
                             ItemFacts& facts) {
  const uint8_t missing = MissingGroups(groups, facts);
  const Mount& mount = mountOf(status);
  // Status facts are taken even when nobody asked for them, since the steps below need them. Those
  // already known are kept, although the status given here may be newer.
  if (!(facts.known & kStatusFacts)) takeStatus(status, mount, facts);
  if (missing & kAttributeFacts) TakeAttributes(Files::ReadItemAttributes(place, status), facts);
  if (missing & kRightsFacts) {
    const bool hasAccessList = facts.flags & kItemHasAccessList;
    // Rights that follow from the status, the mount and the user cost no call; only when they
    // cannot be told that way is the machine asked.
    const std::optional<ItemRights> known = Files::KnownRights(status, hasAccessList, mount, fUser);
    const ItemRights rights = known ? *known : Files::AskRights(place);
    SetFlag(facts, kResourceIsReadable, rights.read);
    SetFlag(facts, kResourceIsWritable, rights.write);
    SetFlag(facts, kResourceIsExecutable, rights.execute);
  }
  if (missing & kSecurityFacts && facts.flags & kItemHasAccessList) {
    const ErrorNumber error =
        Files::ReadRawAttribute(place, Files::kAccessListName, facts.accessList);
    // The list may have been removed since the attributes were read. That is no failure.
    if (error != kNoError && error != kENOATTR) return error;
  }
  // Set only at the end, so a failed read does not mark its groups as known. Fresh facts asked for
  // 4 end with 14 | 1 = 15.
  facts.known |= missing | kStatusFacts;
  return kNoError;
}

// The place is that of the surrounding folder, while the facts are those of the item in it.
ErrorNumber ItemReader::readFolder(const Files::Place& folder, ItemFacts& facts) {
  FileStatus status;
  if (const ErrorNumber error = Files::Status(folder, status)) return error;
  SetFlag(facts, kItemIsInVolumeRoot, status.isMountPoint && mountOf(status).isVolume);
  facts.known |= kParentFacts;
  return kNoError;
}
