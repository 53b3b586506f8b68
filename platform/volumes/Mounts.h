// The volumes that are mounted, and which one an item lies on.
//
// A table never changes; any thread may keep one. current() is always up to date, waits for no disk
// or server, and costs one system call while nothing was mounted or unmounted.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "platform/volumes/MountList.h"

class DispatchQueue;
struct FileStatus;

class MountTable {
 public:
  using Ptr = std::shared_ptr<const MountTable>;
  static Ptr current();
  // The kernel does not announce that a folder above a mount point was renamed. Whoever notices it
  // calls this, and the followers get a table with the new paths.
  static void readAgain();

  // Hands the current table to a serial queue, and then each later one in order, also those that
  // other threads have caused to be read. Tables that are on their way still arrive after the end.
  using Follower = uint64_t;
  static Follower follow(DispatchQueue* queue, std::function<void(const Ptr&)> handler);
  static void stopFollowing(Follower follower);

  // The mount that an item lies on; a single mounted file lies on the one around it. Null when it
  // was mounted after the table was read.
  const Mount* mountOf(const FileStatus& item) const;
  // Null when no volume has that number now.
  const Mount* volume(int16_t number) const;
  // Also of a volume that is gone.
  uint64_t deviceOf(int16_t volume) const;
  // Whether a volume is mounted on one of the folder's children.
  bool holdsMountPoints(std::string_view folder) const;
  const Mount& root() const { return *find(fRoot); }
  const Mount* find(uint64_t id) const { return FindMount(fMounts, id); }
  const std::vector<Mount>& mounts() const { return fMounts; }

  // A volume that went has no `after`, one that came no `before`, and one that moved has both.
  // Those that went stand first. The mounts belong to the two tables.
  struct Change {
    const Mount* before;
    const Mount* after;
  };
  std::vector<Change> changesSince(const MountTable& earlier) const;

 private:
  friend class MountReader;

  std::vector<Mount> fMounts;      // by identifier
  std::vector<uint64_t> fDevices;  // by the number of the volume
  uint64_t fRoot = 0;
};
