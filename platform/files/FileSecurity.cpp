/*
 * Carries owner, group, mode and POSIX access list between a QkFileSecurity and an item on disk.
 * Reading takes a status and one raw attribute; applying sets group, owner, list and mode in that
 * order, because the earlier steps can alter the mode. Wherever a list is dropped or cannot be
 * stored, the mode is cut down first, so that mask bits do not turn into rights for the group. The
 * ordered list is cloned and compared but takes no part in reading or applying.
 */
#include "platform/files/FileSecurity.h"

#include <fcntl.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <string>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/RawAttributes.h"

namespace {

// The mode of an item that loses its list. The bits for the group were the list's mask.
mode_t ModeWithoutList(mode_t mode, const PosixAccessList& list) {
  // A header comes first, then entries of equal size. A list too short for a whole entry, such as
  // an empty one, leaves the mode as it is.
  for (size_t at = sizeof(posix_acl_xattr_header);
       at + sizeof(posix_acl_xattr_entry) <= list.size(); at += sizeof(posix_acl_xattr_entry)) {
    posix_acl_xattr_entry entry;
    // Copied out because the bytes need not be aligned for the struct.
    std::memcpy(&entry, &list[at], sizeof entry);
    // Only takes bits away. With mode 0760 and a group entry of 4, 4 << 3 is 040, the bits to
    // clear are 030, and 0740 remains.
    if (entry.e_tag == ACL_GROUP_OBJ) return mode & ~(S_IRWXG & ~(entry.e_perm << 3));
  }
  return mode;
}

}  // namespace

TRef<QkFileSecurity*> QkFileSecurity::make() {
  return TAutoRef<QkFileSecurity*>(new QkFileSecurity);
}

void QkFileSecurity::clearOwner() {
  owner.reset();
  clearSetIDBits();
}

void QkFileSecurity::clearGroup() {
  group.reset();
  clearSetIDBits();
}

void QkFileSecurity::clearSetIDBits() {
  if (mode) *mode &= ~(S_ISUID | S_ISGID);
}

void QkFileSecurity::dropAccessList() {
  // Must come before the next line, since the group's own rights are read from the list that is
  // about to go.
  if (mode && accessList) mode = ModeWithoutList(*mode, *accessList);
  // Empty, not unset: an unset list would leave the item's list in place when this is applied.
  accessList = PosixAccessList();
}

QkTypeID QkFileSecurity::typeID() const {
  return kTypeID;
}

bool QkFileSecurity::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& security = *static_cast<const QkFileSecurity*>(other);
  return owner == security.owner && group == security.group && mode == security.mode &&
         accessList == security.accessList && orderedList == security.orderedList;
}

// Mutable, so a hash of the contents would change while the object sits in a set. Equal objects
// must have equal hashes all the same.
size_t QkFileSecurity::hash() const {
  return static_cast<size_t>(kTypeID);
}

TRef<ZvObject*> QkFileSecurity::copy() const {
  return clone();
}

// A new field has to be added here and in isEqual, or copies lose it and still compare as equal.
TRef<QkFileSecurity*> QkFileSecurity::clone() const {
  const TRef<QkFileSecurity*> made = make();
  made->owner = owner;
  made->group = group;
  made->mode = mode;
  made->accessList = accessList;
  made->orderedList = orderedList;
  return made;
}

TRef<QkFileSecurity*> _FSFileSecurityCreateForFileFromDirectory(const QkFileSecurity& folder) {
  const TRef<QkFileSecurity*> file = folder.clone();
  // On a folder the set-group-ID bit hands its group on to new items; on a file it would make a
  // program run as that group.
  file->clearSetIDBits();
  if (file->orderedList) {
    for (AccessEntry& entry : file->orderedList->entries) entry.rights &= ~kMayDeleteChild;
  }
  return file;
}

namespace Files {
namespace {

template <class Item>
ErrorNumber ReadSecurityOf(const Item& item, QkFileSecurity& security) {
  FileStatus status;
  if (const ErrorNumber error = Status(item, status)) return error;
  PosixAccessList list;
  const ErrorNumber error = ReadRawAttribute(item, kAccessListName, list);
  // No list on the item, or no lists on the volume, is a normal answer. Other errors return before
  // security is touched, so the caller never sees half of a reading.
  if (error != kNoError && error != kENOATTR && error != kENOTSUP) return error;

  security.owner = status.owner;
  security.group = status.group;
  security.mode = status.permissions;
  // The object may be in use for a second reading and still hold the list of another item.
  security.accessList.reset();
  if (error == kNoError) security.accessList = std::move(list);
  return kNoError;
}

// fgetxattr and fchmod refuse an item that is only watched (O_PATH); its descriptor's path serves.
template <class Call>
ErrorNumber WithItem(int descriptor, Call call) {
  // The call can run twice, the second time by path, so it must not move out of what it captures.
  const ErrorNumber error = call(AttributeItem(descriptor));
  return error == kEBADF ? call(AttributeItem::AtEndOfLink(DescriptorPath(descriptor))) : error;
}

ErrorNumber SetMode(int descriptor, mode_t mode) {
  const ErrorNumber error = Done([&] { return fchmod(descriptor, mode); });
  if (error != kEBADF) return error;
  return Done([&] { return chmod(DescriptorPath(descriptor).c_str(), mode); });
}

// Leaves the call out when there is nothing to change: it would clear set-ID bits and capabilities.
ErrorNumber SetOwner(int descriptor, uid_t owner, gid_t group, const FileStatus& now) {
  constexpr auto kKeep = static_cast<uid_t>(-1);
  // An ID of -1 tells the kernel to keep the present one, so it counts as already right.
  const bool hasOwner = owner == kKeep || owner == now.owner;
  const bool hasGroup = group == static_cast<gid_t>(kKeep) || group == now.group;
  if (hasOwner && hasGroup) return kNoError;
  // The empty path with AT_EMPTY_PATH means the descriptor's own item, which also works for one
  // opened with O_PATH.
  return Done([&] { return fchownat(descriptor, "", owner, group, AT_EMPTY_PATH); });
}

ErrorNumber RemoveAccessList(int descriptor) {
  PosixAccessList list;
  const ErrorNumber error = WithItem(descriptor, [&](const AttributeItem& item) {
    return ReadRawAttribute(item, kAccessListName, list);
  });
  // Nothing to remove counts as success, and the mode then stays untouched.
  if (error == kENOATTR || error == kENOTSUP) return kNoError;
  if (error) return error;
  FileStatus status;
  if (const ErrorNumber failure = Status(descriptor, status)) return failure;
  // The mode first: without the list, its group bits would give the group all that the mask allows.
  if (const ErrorNumber failure = SetMode(descriptor, ModeWithoutList(status.permissions, list)))
    return failure;
  // Should this fail, the list remains with a narrower mask, which may take rights away but grants
  // none.
  return WithItem(descriptor, [](const AttributeItem& item) {
    return RemoveRawAttribute(item, kAccessListName);
  });
}

// Without the rights to act as an owner or a group that the item should have and does not.
mode_t ModeForActualOwner(int descriptor, const QkFileSecurity& security, mode_t mode) {
  // Set-ID bits survive only if the item's real owner and group are the wanted ones; an unset one
  // matches by itself. A status that cannot be read counts as a mismatch, so the bits go.
  if (!(mode & (S_ISUID | S_ISGID))) return mode;
  FileStatus status;
  const bool hasBoth = Status(descriptor, status) == kNoError &&
                       security.owner.value_or(status.owner) == status.owner &&
                       security.group.value_or(status.group) == status.group;
  return hasBoth ? mode : mode & ~(S_ISUID | S_ISGID);
}

}  // namespace

ErrorNumber ReadSecurity(const Place& place, QkFileSecurity& security) {
  return ReadSecurityOf(place, security);
}

ErrorNumber ReadSecurity(int descriptor, QkFileSecurity& security) {
  return ReadSecurityOf(descriptor, security);
}

SecurityErrors ApplyEachOfSecurity(int descriptor, const QkFileSecurity& security) {
  SecurityErrors errors;
  constexpr uid_t kKeep = static_cast<uid_t>(-1);
  FileStatus now;
  // With -1 in both fields no real ID looks already set, so SetOwner makes its call instead of
  // leaving it out.
  if ((security.group || security.owner) && Status(descriptor, now) != kNoError)
    now.owner = now.group = kKeep;
  // Group and owner go in separate calls, so that a refused owner does not keep the group from
  // being set.
  if (security.group) errors.group = SetOwner(descriptor, kKeep, *security.group, now);
  if (security.owner) errors.owner = SetOwner(descriptor, *security.owner, kKeep, now);

  std::optional<mode_t> mode = security.mode;
  if (security.accessList && security.accessList->empty()) {
    errors.accessList = RemoveAccessList(descriptor);
  } else if (security.accessList) {
    errors.accessList = WithItem(descriptor, [&](const AttributeItem& item) {
      return WriteRawAttribute(item, kAccessListName, *security.accessList);
    });
    // The mode must now stand without the list that explained its group bits.
    if (errors.accessList && mode) mode = ModeWithoutList(*mode, *security.accessList);
  }
  // Last, because a change of owner or list also changes the mode.
  if (mode) errors.mode = SetMode(descriptor, ModeForActualOwner(descriptor, security, *mode));
  return errors;
}

// All steps run even when an early one fails; the error returned is the first in the order group,
// owner, list, mode, and it hides the others.
ErrorNumber ApplySecurity(int descriptor, const QkFileSecurity& security) {
  const SecurityErrors errors = ApplyEachOfSecurity(descriptor, security);
  for (const ErrorNumber error : {errors.group, errors.owner, errors.accessList, errors.mode}) {
    if (error) return error;
  }
  return kNoError;
}

ErrorNumber ApplySecurity(const Place& place, const QkFileSecurity& security) {
  OpenFile item;
  // Watching needs no right to read or write the item itself, and it opens a link rather than its
  // target.
  if (const ErrorNumber error = Open(place, {.access = Access::Watch}, item)) return error;
  FileStatus status;
  if (const ErrorNumber error = Status(item.descriptor(), status)) return error;
  return ApplySecurity(item.descriptor(), status, security);
}

ErrorNumber ApplySecurity(int item, const FileStatus& status, const QkFileSecurity& security) {
  // For a link, a mode or list in security is passed over without an error. Owner and group go in
  // one call here, so they succeed or fail together.
  if (status.kind != ItemKind::Link) return ApplySecurity(item, security);
  const uid_t owner = security.owner.value_or(status.owner);
  const gid_t group = security.group.value_or(status.group);
  if (owner == status.owner && group == status.group) return kNoError;
  return SetOwner(item, owner, group, status);
}

}  // namespace Files
