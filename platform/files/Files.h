// The one place where the system calls the machine for its files.
//
// A call returns its error at once; what it found goes into its last argument, which keeps its
// value when the call fails. Interrupted calls are repeated. A symbolic link is an item of its own:
// only opening and TargetStatus can follow one that stands at the place itself. Any thread may
// call. What a user has locked is not changed (EPERM), see UserLocks.h.
//
// Beside this header: FileStatus.h, FolderReader.h, FolderChanges.h (making, renaming, removing),
// FileData.h (extents, space, data), FileCopy.h (whole items), FileAttributes.h, FileSecurity.h.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/files/OpenFile.h"
#include "platform/objects/ErrorNumbers.h"

class QkFileSecurity;
class QkString;
struct FileStatus;
struct FileTime;

namespace Files {

// Where an item is or will be: a path, or a name inside an open folder. Text is turned into the
// bytes that the disk holds. It points into its argument, so it lives no longer than a call.
class Place {
 public:
  Place(const char* path) : fPath(path ? path : "") {}
  Place(const std::string& path);
  Place(const QkString& path);
  // A name that is none (see IsItemName) leads nowhere, never to another folder.
  Place(int folder, const char* name);
  Place(int folder, const std::string& name);

  int folder() const { return fFolder; }
  bool isInFolder() const { return fFolder != kWorkingFolder; }
  const char* path() const { return fPath; }

 private:
  friend ErrorNumber HoldFolderBelow(int start, const std::string& path, OpenFile& folder);

  static constexpr int kWorkingFolder = -100;

  int fFolder = kWorkingFolder;
  const char* fPath;  // empty when no item can be there
};

// Whether an item may bear the name: not empty, ".", "..", nor holding "/" or NUL.
bool IsItemName(std::string_view name);

// -- Opening

enum class Access : uint8_t {
  Read,
  Write,
  ReadWrite,
  Watch,  // for events and the status; the item itself is not opened, a link at the place neither
};

enum class Creation : uint8_t {
  Existing,  // the file must be there
  New,       // it must not: EEXIST
  // The same, by a caller who knows that no lock keeps the folder from gaining items.
  NewInUnlockedFolder,
};

enum class Links : uint8_t {
  Follow,
  RefuseLast,  // ELOOP when the place itself is a link
  RefuseAny,   // ELOOP when any part of the path is one
};

enum class Lock : uint8_t {
  None,
  Exclusive,  // advisory, held until closed; EAGAIN at once when somebody else has one
  Shared,     // the same, but only an exclusive one is in its way
};

struct OpenHow {
  Access access = Access::Read;
  Creation creation = Creation::Existing;
  Links links = Links::RefuseLast;
  Lock lock = Lock::None;
  mode_t permissions = 0600;  // of a new file, before the process's creation mask
  // What a new file gets instead, before anybody else can open it. What the user may not give, or
  // the volume not keep, is left out.
  const QkFileSecurity* security = nullptr;
};

// The descriptor is never 0, 1 or 2, so that what the host prints cannot end up in a file of ours.
ErrorNumber Open(const Place& place, const OpenHow& how, OpenFile& file);
// For a place where anything may stand: Open would wait there for the other end of a pipe. EISDIR
// for a folder, EINVAL for whatever else is no regular file, a symlink that is not followed too.
ErrorNumber OpenRegularFile(const Place& place, Access access, Links links, OpenFile& file);
// The same to read a file that a listing has just shown there, in fewer calls. Also tells what it
// is now.
ErrorNumber OpenListedFile(const Place& place, OpenFile& file, FileStatus& status);
ErrorNumber OpenFolder(const Place& place, Links links, OpenFile& folder);
// A folder only to reach what is in it, which takes no right to read it.
ErrorNumber HoldFolder(const Place& place, Links links, OpenFile& folder);
// The same at a relative path without any symlink in it (ELOOP or ENOTDIR).
ErrorNumber HoldFolderBelow(int start, const std::string& path, OpenFile& folder);
// Another descriptor of an open folder, which shares nothing with the first.
ErrorNumber Reopen(int folder, OpenFile& again);
// The folder around an open one. That of "/" is itself.
ErrorNumber HoldFolderAround(int folder, OpenFile& around);

// A path that leads to an open item, for the calls that take no descriptor. It goes through /proc
// and holds on the calling thread only. ENOENT from it says that /proc is not mounted, never that
// the item is gone.
std::string DescriptorPath(int descriptor);

// Closes for good, whatever it returns: a number that is closed twice may be another thread's file.
ErrorNumber Close(int descriptor);

// -- Open files

// Reads up to the end of the buffer or of the file.
ErrorNumber Read(int descriptor, uint64_t offset, std::span<uint8_t> buffer, size_t& count);
// Writes everything or fails.
ErrorNumber Write(int descriptor, uint64_t offset, std::span<const uint8_t> bytes);
ErrorNumber SetSize(int descriptor, uint64_t size);

// The lock (flock) that opening can take, taken later.
ErrorNumber TryLock(int descriptor, Lock lock);

// Waits until the file's data, or everything written to its volume, is on the disk.
ErrorNumber Sync(int descriptor);
ErrorNumber SyncVolume(int descriptor);
// The kernel passes SyncVolume on neither to a FUSE server nor to every network server.
bool IsSyncedAsWhole(const FileStatus& item);

// Asks the machine not to keep the file's data in memory in place of what others use.
ErrorNumber AvoidCaching(int descriptor);

// -- Status

ErrorNumber Status(const Place& place, FileStatus& status);
ErrorNumber Status(int descriptor, FileStatus& status);
// Of the item that a symbolic link leads to.
ErrorNumber TargetStatus(const Place& place, FileStatus& status);
// Whether an open item still has its place, or has been moved and maybe replaced.
bool IsStillAt(const Place& place, int descriptor);

ErrorNumber SetTimes(const Place& place, const FileTime& accessed, const FileTime& modified);
ErrorNumber SetTimes(int descriptor, const FileTime& accessed, const FileTime& modified);

}  // namespace Files
