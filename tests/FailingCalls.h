// Makes any disk call of the code under test fail, on whichever thread it is made.
//
// The functions stand in front of the C library's for the whole test program, and hand every call
// on unless a test has set a plan.
#pragma once

#include <dlfcn.h>
#include <fcntl.h>
#include <linux/stat.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <functional>

namespace FailingCalls {

// Gets the call's name and the error that it would fail with on a bad or full disk. Returns the one
// that it is to fail with, or 0. Runs on the thread of the call, perhaps on several at once.
using Plan = std::function<int(const char* call, int error)>;
// Null while no plan is set. It points into the StPlan that set it, so it may be followed only
// while gUsers holds that object's destructor back.
inline std::atomic<const Plan*> gPlan = nullptr;
// How many threads are inside ErrorOf, and so may be using the plan.
inline std::atomic<int> gUsers = 0;

inline int ErrorOf(const char* call, int error) {
  // Counted before gPlan is read: either this thread then finds null, or ~StPlan sees the count
  // and waits. The other way round, the plan could be destroyed between reading the pointer and
  // calling it.
  ++gUsers;
  const Plan* const plan = gPlan;
  // An empty std::function counts as no plan. A plan that itself makes one of the intercepted
  // calls is asked about that one too, so it has to let it through somewhere or it recurses
  // without end.
  const int result = plan && *plan ? (*plan)(call, error) : 0;
  --gUsers;
  return result;
}

// Sets the plan for the time of a scope. Plans don't nest: a second one replaces the first, and
// the end of either leaves none set.
class StPlan {
 public:
  explicit StPlan(Plan plan) : fPlan(std::move(plan)) { gPlan = &fPlan; }
  ~StPlan() {
    // Null first, so that later calls find no plan; then the wait for those already inside. fPlan
    // is destroyed only after that. A plan must not end its own StPlan, since the wait would then
    // be for itself.
    gPlan = nullptr;
    while (gUsers > 0) usleep(10);
  }

 private:
  const Plan fPlan;
};

// RTLD_NEXT looks behind the object that holds this code in the search order, and so finds the C
// library's function. Calling it by its plain name would end up in the replacement again.
template <class Function>
Function* Next(const char* name) {
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace FailingCalls

// The parameter list comes in parentheses so that its commas don't split it into several macro
// arguments; the names to hand on follow it. If the plan answers EIO for fsync, say, the caller
// gets -1 with errno EIO, and the real fsync is not run. The real function is looked up once, at
// the first call.
#define DISK_CALL(result, name, error, parameters, ...)                     \
  extern "C" result name parameters {                                       \
    static auto* const next = FailingCalls::Next<result parameters>(#name); \
    if (const int failure = FailingCalls::ErrorOf(#name, error)) {          \
      errno = failure;                                                      \
      return -1;                                                            \
    }                                                                       \
    return next(__VA_ARGS__);                                               \
  }

// The error offered is ENOSPC for calls that add data, names or attributes, and EIO for those that
// read, remove or alter. It is only an offer: the plan may return another errno, which is used as
// it is.
DISK_CALL(ssize_t, pread, EIO, (int file, void* to, size_t size, off_t at), file, to, size, at)
DISK_CALL(ssize_t, pwrite, ENOSPC, (int file, const void* from, size_t size, off_t at), file, from,
          size, at)
DISK_CALL(int, mkdirat, ENOSPC, (int folder, const char* path, mode_t mode), folder, path, mode)
DISK_CALL(int, unlinkat, EIO, (int folder, const char* path, int flags), folder, path, flags)
DISK_CALL(int, renameat2, ENOSPC,
          (int folder, const char* path, int newFolder, const char* newPath, unsigned flags),
          folder, path, newFolder, newPath, flags)
DISK_CALL(int, linkat, ENOSPC,
          (int folder, const char* path, int newFolder, const char* newPath, int flags), folder,
          path, newFolder, newPath, flags)
DISK_CALL(int, symlinkat, ENOSPC, (const char* target, int folder, const char* path), target,
          folder, path)
DISK_CALL(ssize_t, readlinkat, EIO, (int folder, const char* path, char* to, size_t size), folder,
          path, to, size)
DISK_CALL(int, statx, EIO,
          (int folder, const char* path, int flags, unsigned mask, struct statx* status), folder,
          path, flags, mask, status)
DISK_CALL(int, fchmod, EIO, (int file, mode_t mode), file, mode)
DISK_CALL(int, chmod, EIO, (const char* path, mode_t mode), path, mode)
DISK_CALL(int, fchownat, EIO, (int folder, const char* path, uid_t owner, gid_t group, int flags),
          folder, path, owner, group, flags)
DISK_CALL(int, utimensat, EIO, (int folder, const char* path, const timespec times[2], int flags),
          folder, path, times, flags)
DISK_CALL(int, futimens, EIO, (int file, const timespec times[2]), file, times)
DISK_CALL(int, ftruncate, EIO, (int file, off_t size), file, size)
DISK_CALL(int, fallocate, ENOSPC, (int file, int mode, off_t at, off_t size), file, mode, at, size)
DISK_CALL(ssize_t, copy_file_range, ENOSPC,
          (int from, off_t* fromAt, int to, off_t* toAt, size_t size, unsigned flags), from, fromAt,
          to, toAt, size, flags)
DISK_CALL(int, fsync, EIO, (int file), file)
DISK_CALL(int, syncfs, EIO, (int file), file)
DISK_CALL(ssize_t, fgetxattr, EIO, (int file, const char* name, void* to, size_t size), file, name,
          to, size)
DISK_CALL(ssize_t, getxattr, EIO, (const char* path, const char* name, void* to, size_t size), path,
          name, to, size)
DISK_CALL(ssize_t, lgetxattr, EIO, (const char* path, const char* name, void* to, size_t size),
          path, name, to, size)
DISK_CALL(ssize_t, flistxattr, EIO, (int file, char* to, size_t size), file, to, size)
DISK_CALL(ssize_t, listxattr, EIO, (const char* path, char* to, size_t size), path, to, size)
DISK_CALL(ssize_t, llistxattr, EIO, (const char* path, char* to, size_t size), path, to, size)
DISK_CALL(int, fsetxattr, ENOSPC,
          (int file, const char* name, const void* from, size_t size, int flags), file, name, from,
          size, flags)
DISK_CALL(int, setxattr, ENOSPC,
          (const char* path, const char* name, const void* from, size_t size, int flags), path,
          name, from, size, flags)
DISK_CALL(int, lsetxattr, ENOSPC,
          (const char* path, const char* name, const void* from, size_t size, int flags), path,
          name, from, size, flags)
DISK_CALL(int, fremovexattr, EIO, (int file, const char* name), file, name)
DISK_CALL(int, removexattr, EIO, (const char* path, const char* name), path, name)
DISK_CALL(int, lremovexattr, EIO, (const char* path, const char* name), path, name)

#undef DISK_CALL

extern "C" int openat(int folder, const char* path, int flags, ...) {
  static auto* const next = FailingCalls::Next<int(int, const char*, int, ...)>("openat");
  va_list more;
  va_start(more, flags);
  // The mode is passed only when a file may be created; otherwise there is no argument to read.
  // The test uses __O_TMPFILE because O_TMPFILE also contains O_DIRECTORY, and would match
  // whenever a folder is opened.
  const mode_t mode = flags & (O_CREAT | __O_TMPFILE) ? va_arg(more, mode_t) : 0;
  va_end(more);
  if (const int failure = FailingCalls::ErrorOf("openat", flags & O_CREAT ? ENOSPC : EIO)) {
    errno = failure;
    return -1;
  }
  return next(folder, path, flags, mode);
}

// Folders are read by a call that the C library has no function for.
extern "C" long syscall(long number, ...) {
  static auto* const next = FailingCalls::Next<long(long, ...)>("syscall");
  va_list more;
  va_start(more, number);
  long given[6];
  for (long& argument : given) argument = va_arg(more, long);
  va_end(more);
  // Other numbers go on without the plan being asked. A SYS_fsync made this way, for instance,
  // doesn't fail, although a call to fsync() can.
  if (number == SYS_getdents64 || number == SYS_openat2) {
    if (const int failure =
            FailingCalls::ErrorOf(number == SYS_openat2 ? "openat2" : "getdents64", EIO)) {
      errno = failure;
      return -1;
    }
  }
  return next(number, given[0], given[1], given[2], given[3], given[4], given[5]);
}

extern "C" int ioctl(int file, unsigned long request, ...) {
  static auto* const next = FailingCalls::Next<int(int, unsigned long, ...)>("ioctl");
  va_list more;
  va_start(more, request);
  void* const argument = va_arg(more, void*);
  va_end(more);
  // The plan gets only the name, so it can't tell one request from another, nor a disk from a
  // terminal or a socket.
  if (const int failure = FailingCalls::ErrorOf("ioctl", EIO)) {
    errno = failure;
    return -1;
  }
  return next(file, request, argument);
}

// The descriptor is closed all the same.
extern "C" int close(int file) {
  static auto* const next = FailingCalls::Next<int(int)>("close");
  const int failure = FailingCalls::ErrorOf("close", EIO);
  const int result = next(file);
  // Set after the real close, which could otherwise overwrite errno. Without a planned failure,
  // the result and errno of the real call stand.
  if (failure) errno = failure;
  return failure ? -1 : result;
}
