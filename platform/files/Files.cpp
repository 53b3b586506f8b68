/*
 * Opens files and folders and reads, writes, locks and syncs them through their descriptors.
 * Options become Linux flags, the kernel opens the item, and the checks that need a descriptor
 * follow, so that they judge what was really opened and not what a name led to earlier. The
 * caller's OpenFile is assigned last, so a failed opening leaves it unchanged. Folders can be
 * opened for listing or merely held as a starting point for further names.
 */
#include "platform/files/Files.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>

#include "platform/files/FileCalls.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/UserLocks.h"
#include "platform/objects/String.h"
#include "platform/volumes/Mounts.h"

namespace Files {
namespace {

constexpr int kFirstOwnDescriptor = 3;

// Text that holds a NUL would lead to another item, the one named by its front.
const char* WholeText(std::string_view text) {
  // The result points into the text and does not copy it. The empty path makes the kernel answer
  // ENOENT.
  return text.find('\0') == std::string_view::npos ? text.data() : "";
}

int MachineFlags(const OpenHow& how) {
  // Programs started later do not inherit the descriptor, and opening a terminal does not make it
  // the controlling one.
  int flags = O_CLOEXEC | O_NOCTTY;
  switch (how.access) {
    case Access::Read:
      flags |= O_RDONLY;
      break;
    case Access::Write:
      flags |= O_WRONLY;
      break;
    case Access::ReadWrite:
      flags |= O_RDWR;
      break;
    case Access::Watch:
      flags |= O_PATH;
      break;
  }
  // O_EXCL makes an existing item an error, even if it is a link that leads nowhere.
  if (how.creation != Creation::Existing) flags |= O_CREAT | O_EXCL;
  if (how.links != Links::Follow) flags |= O_NOFOLLOW;
  return flags;
}

int OpenRaw(const Place& place, int flags, mode_t permissions, Links links) {
  // O_NOFOLLOW looks at the last name only. Refusing links in the folders before it as well takes
  // openat2.
  if (links != Links::RefuseAny) return openat(place.folder(), place.path(), flags, permissions);
  open_how how = {};
  how.flags = static_cast<unsigned>(flags);
  // openat2 rejects a mode without O_CREAT, where openat ignores it.
  how.mode = flags & O_CREAT ? permissions : 0;
  how.resolve = RESOLVE_NO_SYMLINKS;
  return static_cast<int>(syscall(SYS_openat2, place.folder(), place.path(), &how, sizeof how));
}

ErrorNumber OpenWith(const Place& place, int flags, mode_t permissions, Links links,
                     OpenFile& file) {
  const int descriptor = Repeated([&] { return OpenRaw(place, flags, permissions, links); });
  if (descriptor < 0) return LastErrorNumber();
  OpenFile opened(descriptor);
  // If standard input was closed, the kernel hands out 0, and code that uses the standard streams
  // would then reach this file. The duplicate gets the lowest free number from 3 upwards.
  if (descriptor < kFirstOwnDescriptor) {
    const int moved = fcntl(descriptor, F_DUPFD_CLOEXEC, kFirstOwnDescriptor);
    if (moved < 0) return LastErrorNumber();
    opened = OpenFile(moved);
  }
  file = std::move(opened);
  return kNoError;
}

ErrorNumber CheckIsRegular(const FileStatus& status) {
  if (status.kind == ItemKind::File) return kNoError;
  return status.kind == ItemKind::Folder ? kEISDIR : kEINVAL;
}

// O_NONBLOCK also refuses to wait until a file server such as Samba has given up its lease. That
// wait has an end, so it is made here, on a file that can no longer be swapped.
ErrorNumber OpenLeasedFile(const Place& place, Access access, Links links, OpenFile& file,
                           FileStatus& status) {
  // Watching pins the file without running into the lease. Its kind is checked on that descriptor,
  // and the path in /proc then opens the very same file.
  OpenFile found;
  if (const ErrorNumber error = Open(place, {.access = Access::Watch, .links = links}, found))
    return error;
  if (const ErrorNumber error = Status(found.descriptor(), status)) return error;
  if (const ErrorNumber error = CheckIsRegular(status)) return error;
  // Links must be followed here, because the path in /proc is itself a link, whatever the caller
  // chose for the place.
  const ErrorNumber error =
      Open(DescriptorPath(found.descriptor()), {.access = access, .links = Links::Follow}, file);
  return error == kENOENT ? kEIO : error;  // the file is there, /proc is not
}

// A pipe that has taken the place does not hold up the caller.
ErrorNumber OpenWithoutWaiting(const Place& place, Access access, Links links, OpenFile& file,
                               FileStatus& status) {
  OpenFile opened;
  const int flags = MachineFlags({.access = access, .links = links});
  ErrorNumber error = OpenWith(place, flags | O_NONBLOCK, 0, links, opened);
  // For an ordinary file this means a lease held by somebody else.
  if (error == kEAGAIN) return OpenLeasedFile(place, access, links, file, status);
  if (error == kNoError) error = Status(opened.descriptor(), status);
  if (error == kNoError) error = CheckIsRegular(status);
  if (error) return error;
  fcntl(opened.descriptor(), F_SETFL, flags);  // FUSE would hand O_NONBLOCK on to its server
  file = std::move(opened);
  return kNoError;
}

}  // namespace

// -- Places

static_assert(AT_FDCWD == -100);

Place::Place(const std::string& path) : fPath(WholeText(path)) {}
Place::Place(const QkString& path) : fPath(WholeText(path.utf8())) {}
// Beside a folder only a single name is accepted. "a/b" and ".." become the empty path, so they
// cannot lead out of that folder.
Place::Place(int folder, const char* name)
    : fFolder(folder), fPath(name && IsItemName(name) ? name : "") {}
Place::Place(int folder, const std::string& name)
    : fFolder(folder), fPath(IsItemName(name) ? name.c_str() : "") {}

bool IsItemName(std::string_view name) {
  // The length of 2 is given because a plain literal would end at its NUL, and only the slash
  // would be looked for.
  return !name.empty() && name != "." && name != ".." &&
         name.find_first_of(std::string_view("/\0", 2)) == std::string_view::npos;
}

// -- Opening

ErrorNumber Open(const Place& place, const OpenHow& how, OpenFile& file) {
  const bool isNew = how.creation != Creation::Existing;
  if (how.creation == Creation::New) {
    if (const ErrorNumber error = CheckMayAdd(place)) return error;
  }
  const bool givesSecurity = how.security && isNew;
  // A new file starts as 0600, so others cannot open it in the time before its security is
  // applied.
  const mode_t permissions = givesSecurity ? S_IRUSR | S_IWUSR : how.permissions;
  OpenFile opened;
  if (const ErrorNumber error = OpenWith(place, MachineFlags(how), permissions, how.links, opened))
    return error;
  if (!isNew && (how.access == Access::Write || how.access == Access::ReadWrite)) {
    // Asked after opening, about the descriptor, so the answer concerns the file that will be
    // written.
    if (const ErrorNumber error = CheckMayChange(opened.descriptor())) return error;
  }
  if (givesSecurity) ApplySecurity(opened.descriptor(), *how.security);
  if (const ErrorNumber error = TryLock(opened.descriptor(), how.lock)) return error;
  file = std::move(opened);
  return kNoError;
}

ErrorNumber OpenRegularFile(const Place& place, Access access, Links links, OpenFile& file) {
  // A look first, because opening alone may do something to a device.
  OpenFile opened;
  FileStatus status;
  // The look has to treat a final link as the opening will, or it would judge a different item.
  ErrorNumber error = links == Links::Follow ? TargetStatus(place, status) : Status(place, status);
  if (error == kNoError) error = CheckIsRegular(status);
  // Checks the kind again on the descriptor, since the item may have been replaced after the look.
  if (error == kNoError) error = OpenWithoutWaiting(place, access, links, opened, status);
  if (error == kNoError && (access == Access::Write || access == Access::ReadWrite))
    error = CheckMayChange(opened.descriptor());
  if (error == kNoError) file = std::move(opened);
  return error;
}

ErrorNumber OpenListedFile(const Place& place, OpenFile& file, FileStatus& status) {
  // Skips the look that OpenRegularFile takes and hands back the status read from the open file.
  return OpenWithoutWaiting(place, Access::Read, Links::RefuseLast, file, status);
}

ErrorNumber OpenFolder(const Place& place, Links links, OpenFile& folder) {
  const int noFollow = links == Links::Follow ? 0 : O_NOFOLLOW;
  return OpenWith(place, O_RDONLY | O_DIRECTORY | O_CLOEXEC | noFollow, 0, links, folder);
}

ErrorNumber HoldFolder(const Place& place, Links links, OpenFile& folder) {
  const int noFollow = links == Links::Follow ? 0 : O_NOFOLLOW;
  // O_PATH needs no right to read the folder. The result serves as a start for other calls but
  // cannot be listed.
  return OpenWith(place, O_PATH | O_DIRECTORY | O_CLOEXEC | noFollow, 0, links, folder);
}

ErrorNumber HoldFolderBelow(int start, const std::string& path, OpenFile& folder) {
  Place below(path);
  // Set afterwards because the constructor that takes a folder refuses a path with slashes.
  below.fFolder = start;
  ErrorNumber error = HoldFolder(below, Links::RefuseAny, folder);
  // ENOSYS means that the kernel lacks the call, EPERM that it may be forbidden. Other errors are
  // real answers about the path.
  if (error != ErrorNumberFromMachine(ENOSYS) && error != kEPERM) return error;

  // Some sandboxes forbid openat2. Name by name is the same, only slower.
  const size_t slash = path.find('/');
  OpenFile next;
  error = HoldFolder({start, path.substr(0, slash)}, Links::RefuseLast, next);
  if (error) return error;
  // "a/b/c" opens "a", then goes on with "b/c" from there, then with "c". Each folder stays open
  // while the next is looked up in it.
  if (slash != std::string::npos)
    return HoldFolderBelow(next.descriptor(), path.substr(slash + 1), folder);
  folder = std::move(next);
  return kNoError;
}

namespace {

ErrorNumber OpenDots(int folder, const char* dots, OpenFile& found) {
  // Calls openat directly, since a Place with a folder turns "." and ".." into the empty path.
  const int descriptor = Repeated([&] { return openat(folder, dots, O_PATH | O_CLOEXEC); });
  if (descriptor < 0) return LastErrorNumber();
  found = OpenFile(descriptor);
  return kNoError;
}

}  // namespace

ErrorNumber Reopen(int folder, OpenFile& again) {
  return OpenDots(folder, ".", again);
}

ErrorNumber HoldFolderAround(int folder, OpenFile& around) {
  // At the root, ".." is the root again, so a caller that climbs needs another sign to stop.
  return OpenDots(folder, "..", around);
}

// "/proc/self" is the main thread, which shows no descriptors once it has ended.
std::string DescriptorPath(int descriptor) {
  return "/proc/thread-self/fd/" + std::to_string(descriptor);
}

ErrorNumber Close(int descriptor) {
  // Not repeated after an interruption: Linux has freed the number by then, and another thread may
  // already have it.
  return close(descriptor) == 0 ? kNoError : LastErrorNumber();
}

// -- Open files

ErrorNumber Read(int descriptor, uint64_t offset, std::span<uint8_t> buffer, size_t& count) {
  size_t done = 0;
  // Reads until the buffer is full or the file ends. For a buffer of 100 and a file of 60 bytes,
  // the second round gets 0 and count becomes 60. On an error count is not set.
  while (done < buffer.size()) {
    const ssize_t read = Repeated([&] {
      return pread(descriptor, buffer.data() + done, buffer.size() - done,
                   static_cast<off_t>(offset + done));
    });
    if (read < 0) return LastErrorNumber();
    if (read == 0) break;
    done += static_cast<size_t>(read);
  }
  count = done;
  return kNoError;
}

ErrorNumber Write(int descriptor, uint64_t offset, std::span<const uint8_t> bytes) {
  // The kernel may take only a part, so offset and bytes move on together. After an error the
  // earlier parts remain written.
  while (!bytes.empty()) {
    const ssize_t written = Repeated(
        [&] { return pwrite(descriptor, bytes.data(), bytes.size(), static_cast<off_t>(offset)); });
    if (written < 0) return LastErrorNumber();
    // Without this, a call that takes nothing would be repeated forever.
    if (written == 0) return kEIO;
    offset += static_cast<size_t>(written);
    bytes = bytes.subspan(static_cast<size_t>(written));
  }
  return kNoError;
}

ErrorNumber SetSize(int descriptor, uint64_t size) {
  // Growing the file adds zeros at its end.
  return Done([&] { return ftruncate(descriptor, static_cast<off_t>(size)); });
}

ErrorNumber TryLock(int descriptor, Lock lock) {
  if (lock == Lock::None) return kNoError;
  const int kind = lock == Lock::Shared ? LOCK_SH : LOCK_EX;
  // Returns at once with an error if the lock is held. It belongs to this opening of the file, so
  // a second opening in the same process conflicts too.
  return Done([&] { return flock(descriptor, kind | LOCK_NB); });
}

ErrorNumber Sync(int descriptor) {
  return Done([&] { return fsync(descriptor); });
}

ErrorNumber SyncVolume(int descriptor) {
  return Done([&] { return syncfs(descriptor); });
}

bool IsSyncedAsWhole(const FileStatus& item) {
  // Held in a variable so that the table outlives the pointer to the mount below.
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(item);
  return mount && mount->isLocal() && !mount->isInUserSpace();
}

ErrorNumber AvoidCaching(int descriptor) {
  // posix_fadvise returns its error instead of setting errno. The length 0 means up to the end of
  // the file.
  return ErrorNumberFromMachine(posix_fadvise(descriptor, 0, 0, POSIX_FADV_NOREUSE));
}

}  // namespace Files

ErrorNumber OpenFile::close() {
  // A negative descriptor means that nothing is open, which is no error.
  return fDescriptor < 0 ? kNoError : Files::Close(release());
}
