/*
 * Fills a FileStatus from a single statx call and sets an item's times. The ways in differ only in
 * what they look at: the item at a place, the target of a link there, or an open descriptor. A
 * failed call leaves the caller's status as it was, because the fields are assigned after it.
 */
#include "platform/files/FileStatus.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include "platform/files/FileCalls.h"
#include "platform/files/Files.h"

namespace Files {
namespace {

ItemKind KindOf(mode_t mode) {
  switch (mode & S_IFMT) {
    case S_IFDIR:
      return ItemKind::Folder;
    case S_IFLNK:
      return ItemKind::Link;
    case S_IFIFO:
      return ItemKind::Pipe;
    case S_IFSOCK:
      return ItemKind::Socket;
    case S_IFBLK:
      return ItemKind::BlockDevice;
    case S_IFCHR:
      return ItemKind::CharacterDevice;
    default:
      return ItemKind::File;
  }
}

FileTime TimeOf(const statx_timestamp& time) {
  return {time.tv_sec, time.tv_nsec};
}

timespec MachineTime(const FileTime& time) {
  return {static_cast<time_t>(time.seconds), static_cast<long>(time.nanoseconds)};
}

ErrorNumber Read(int folder, const char* path, int flags, FileStatus& status) {
  struct statx found;
  constexpr unsigned kWanted = STATX_BASIC_STATS | STATX_BTIME | STATX_MNT_ID;
  // Asking about a place must not mount anything there.
  flags |= AT_NO_AUTOMOUNT;
  if (Repeated([&] { return statx(folder, path, flags, kWanted, &found); }) != 0)
    return LastErrorNumber();

  status.kind = KindOf(found.stx_mode);
  status.isImmutable = found.stx_attributes & STATX_ATTR_IMMUTABLE;
  status.isAppendOnly = found.stx_attributes & STATX_ATTR_APPEND;
  status.isMountPoint = found.stx_attributes & STATX_ATTR_MOUNT_ROOT;
  status.permissions = found.stx_mode & 07777;
  status.links = found.stx_nlink;
  status.owner = found.stx_uid;
  status.group = found.stx_gid;
  status.size = found.stx_size;
  // statx counts in units of 512 bytes whatever the volume's block size: 8 blocks are 4096 bytes.
  // A sparse file can have fewer than its size suggests.
  status.allocatedSize = found.stx_blocks * 512;
  status.inode = found.stx_ino;
  status.device = makedev(found.stx_dev_major, found.stx_dev_minor);
  status.mount = found.stx_mnt_id;
  // Cleared first, since a reused status could keep the birth of another item.
  status.born.reset();
  if (found.stx_mask & STATX_BTIME) status.born = TimeOf(found.stx_btime);
  status.modified = TimeOf(found.stx_mtime);
  status.changed = TimeOf(found.stx_ctime);
  status.accessed = TimeOf(found.stx_atime);
  return kNoError;
}

}  // namespace

ErrorNumber Status(const Place& place, FileStatus& status) {
  return Read(place.folder(), place.path(), AT_SYMLINK_NOFOLLOW, status);
}

ErrorNumber Status(int descriptor, FileStatus& status) {
  // Describes the open item itself, even after it was renamed or deleted.
  return Read(descriptor, "", AT_EMPTY_PATH, status);
}

ErrorNumber TargetStatus(const Place& place, FileStatus& status) {
  // Without AT_SYMLINK_NOFOLLOW a link that leads nowhere is an error, while Status would describe
  // the link.
  return Read(place.folder(), place.path(), 0, status);
}

// False also when either status cannot be read. The birth time is compared too, which tells apart
// a new item that was given the inode number of a deleted one. The answer holds only for the
// moment of asking.
bool IsStillAt(const Place& place, int descriptor) {
  FileStatus atPlace;
  FileStatus open;
  return Status(place, atPlace) == kNoError && Status(descriptor, open) == kNoError &&
         atPlace.IsSameItem(open);
}

ErrorNumber SetTimes(const Place& place, const FileTime& accessed, const FileTime& modified) {
  // The kernel takes the access time first and the modification time second.
  const timespec times[] = {MachineTime(accessed), MachineTime(modified)};
  return Done([&] { return utimensat(place.folder(), place.path(), times, AT_SYMLINK_NOFOLLOW); });
}

ErrorNumber SetTimes(int descriptor, const FileTime& accessed, const FileTime& modified) {
  const timespec times[] = {MachineTime(accessed), MachineTime(modified)};
  return Done([&] { return futimens(descriptor, times); });
}

}  // namespace Files
