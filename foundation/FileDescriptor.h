// An owned file descriptor with the system's opening rules. It belongs to one owner at a time.
#pragma once

#include <cstdint>

#include "platform/files/FileSecurity.h"

enum class OpenFlags : int32_t {
  Read = 1,
  Create = 2,  // for writing; fails when the item exists
  Write = 3,   // an existing file
};

enum class Symlinks : int32_t {
  Follow = 0,
  RefuseAny = 1,  // anywhere in the path
  RefuseLast = 2,
};

class TFileDescriptor {
 public:
  TFileDescriptor() = default;
  ~TFileDescriptor();
  TFileDescriptor(const TFileDescriptor&) = delete;
  TFileDescriptor& operator=(const TFileDescriptor&) = delete;

  // A new file has the permissions 0644, or with `applySecurity` those of the security object, its
  // owner and access list, but the group that its folder gives. Nothing is open after a failure.
  // -54 when something is open already, or when another holder has the lock.
  int32_t Open(const char* path, OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security,
               bool noCache, bool exclusiveLock, bool applySecurity);
  int32_t Open(const Files::Place& place, OpenFlags flags, Symlinks symlinks,
               QkFileSecurityRef security, bool noCache, bool exclusiveLock, bool applySecurity);
  int32_t Close();  // -54 when nothing is open

  bool IsOpen() const { return fDescriptor > 0; }

  int64_t fPosition = 0;    // for the owner's use
  int32_t fDescriptor = 0;  // positive while a file is open
};
