/*
 * Finds what a user may do with an item, either by asking the kernel or by working it out from a
 * status and mount that were already read. The second way gives up with nullopt once something
 * beyond the permission bits could decide, so its caller needs the first to fall back on.
 */
#include "platform/files/FileRights.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"
#include "platform/volumes/Mounts.h"

namespace Files {
namespace {

ItemRights RightsFromBits(mode_t bits) {
  return {.read = (bits & 4) != 0, .write = (bits & 2) != 0, .execute = (bits & 1) != 0};
}

// Where somebody else decides: a server, a program, or a system of locks of its own.
bool DecidesElsewhere(const Mount& mount) {
  constexpr std::string_view kTypes[] = {"nfs",  "cifs", "smb",      "9p",      "afs",
                                         "ceph", "fuse", "virtiofs", "ecryptfs"};
  for (const std::string_view type : kTypes) {
    if (mount.type.starts_with(type)) return true;
  }
  return false;
}

}  // namespace

ItemRights AskRights(const Place& place) {
  const auto may = [&](int right) {
    // A failure of any kind counts as no right, so an item that does not exist yields three times
    // false.
    return Repeated([&] {
             return faccessat(place.folder(), place.path(), right,
                              AT_EACCESS | AT_SYMLINK_NOFOLLOW);
           }) == 0;
  };
  return {may(R_OK), may(W_OK), may(X_OK)};
}

bool IsKeptForOwner(const FileStatus& folder, const FileStatus& item, uid_t user) {
  return folder.permissions & S_ISVTX && user != 0 && user != item.owner && user != folder.owner;
}

std::optional<ItemRights> KnownRights(const FileStatus& item, bool hasAccessList,
                                      const Mount& mount, uid_t user) {
  const bool isPlain =
      item.kind == ItemKind::File || item.kind == ItemKind::Folder || item.kind == ItemKind::Link;
  if (!isPlain || item.isImmutable || DecidesElsewhere(mount)) return std::nullopt;

  const mode_t ownerBits = item.permissions >> 6 & 7;
  const mode_t groupBits = item.permissions >> 3 & 7;
  const mode_t otherBits = item.permissions & 7;
  ItemRights rights;
  // The owner's bits alone count for the owner: with 0077 the owner gets nothing, though everybody
  // else gets all.
  if (item.owner == user) {
    rights = RightsFromBits(ownerBits);
  } else if (!hasAccessList && groupBits == otherBits) {
    // Whatever groups the user belongs to.
    rights = RightsFromBits(otherBits);
  } else {
    return std::nullopt;
  }
  // An administrator has more rights than the bits say, unless they were taken from the process.
  const bool isLimited =
      !rights.read || !rights.write || (!rights.execute && item.permissions & 0111);
  // Root's own 0644 file passes, as nobody may execute it; 0400 lacks write, so the machine is
  // asked.
  if (user == 0 && isLimited) return std::nullopt;

  if (mount.hasOption("ro")) rights.write = false;
  // For a folder the bit means search, which noexec leaves alone.
  if (mount.hasOption("noexec") && item.kind == ItemKind::File) rights.execute = false;
  return rights;
}

}  // namespace Files
