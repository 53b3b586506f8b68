#include "platform/files/MachineLocks.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"

namespace Files {

ErrorNumber SetMachineLocks(const Place& place, const MachineLocks& locks) {
  FileStatus status;
  if (const ErrorNumber error = Status(place, status)) return error;
  if (status.isImmutable == locks.isImmutable && status.isAppendOnly == locks.isAppendOnly)
    return kNoError;
  if (status.kind != ItemKind::File && status.kind != ItemKind::Folder) return kENOTSUP;

  // Not waiting for the other end of a pipe that has taken the place.
  const OpenFile file(Repeated([&] {
    return openat(place.folder(), place.path(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  }));
  if (!file) return LastErrorNumber();
  int flags = 0;
  if (const ErrorNumber error =
          Done([&] { return ioctl(file.descriptor(), FS_IOC_GETFLAGS, &flags); }))
    return error;
  flags &= ~(FS_IMMUTABLE_FL | FS_APPEND_FL);
  if (locks.isImmutable) flags |= FS_IMMUTABLE_FL;
  if (locks.isAppendOnly) flags |= FS_APPEND_FL;
  return Done([&] { return ioctl(file.descriptor(), FS_IOC_SETFLAGS, &flags); });
}

}  // namespace Files
