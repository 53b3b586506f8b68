// Removing a file only while nobody has it open.
//
// The machine has no call for this. But it grants a write lease only on a file that nobody else has
// open, and whoever opens the file afterwards waits until the lease is gone, and the name with it.
// Where no lease can be had (another user's file, an unreadable one, network volumes) the open
// files of all processes are looked through (OpenFileList.h).

#include <fcntl.h>
#include <linux/magic.h>
#include <signal.h>
#include <sys/vfs.h>
#include <unistd.h>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/OpenFileList.h"
#include "platform/files/Processes.h"

namespace Files {
namespace {

constexpr unsigned kCifsMagic = 0xFF534D42;
constexpr unsigned kSmb2Magic = 0xFE534D42;

// Network volumes refuse leases for reasons of their own.
bool RefusesLeases(int descriptor) {
  struct statfs volume;
  if (fstatfs(descriptor, &volume) != 0) return true;
  const auto magic = static_cast<unsigned>(volume.f_type);
  return magic == NFS_SUPER_MAGIC || magic == SMB_SUPER_MAGIC || magic == kCifsMagic ||
         magic == kSmb2Magic;
}

ErrorNumber RemoveAfterLookingAround(const Place& place, UserLock lock, OpenFileList& openFiles) {
  std::string path;
  if (const ErrorNumber error = ReadRealPath(place, path)) return error;
  return openFiles.has(path) ? kEBUSY : Remove(place, lock);
}

}  // namespace

ErrorNumber RemoveUnlessOpen(const Place& place, UserLock lock, OpenFileList& openFiles) {
  FileStatus status;
  if (const ErrorNumber error = Status(place, status)) return error;
  if (status.kind != ItemKind::File) return Remove(place, lock);

  // Not waiting: neither for the end of another's lease nor for a pipe that has taken the place.
  OpenFile file(Repeated([&] {
    return openat(place.folder(), place.path(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  }));
  if (!file) {
    const ErrorNumber error = LastErrorNumber();
    if (error == kEAGAIN) return kEBUSY;
    return error == kEACCES || error == kEPERM ? RemoveAfterLookingAround(place, lock, openFiles)
                                               : error;
  }
  if (RefusesLeases(file.descriptor())) {
    file.close();
    return RemoveAfterLookingAround(place, lock, openFiles);
  }

  // Who opens the file while we hold the lease makes the machine send a signal. The usual one ends
  // the process; this one is ignored unless the host asks for it.
  fcntl(file.descriptor(), F_SETSIG, SIGURG);
  if (fcntl(file.descriptor(), F_SETLEASE, F_WRLCK) != 0) {
    if (LastErrorNumber() == kEAGAIN) return kEBUSY;
    file.close();
    return RemoveAfterLookingAround(place, lock, openFiles);
  }
  return IsStillAt(place, file.descriptor()) ? Remove(place, lock) : kEBUSY;
}

ErrorNumber RemoveUnlessOpen(const Place& place, UserLock lock) {
  OpenFileList openFiles;
  return RemoveUnlessOpen(place, lock, openFiles);
}

}  // namespace Files
