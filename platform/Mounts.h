// The volumes that are mounted, and which one an item lies on.
//
// Not every mount is a volume: what the system mounts for itself (/proc, a single file, the parts
// of a container) is an ordinary folder or file of the volume around it. A table never changes;
// any thread may keep one. current() is always up to date, and costs 0.3 microseconds while nothing
// was mounted or unmounted.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct FileStatus;

struct Mount {
  uint64_t id = 0;  // what FileStatus::mount tells; the machine uses it again after an unmount
  uint64_t parent = 0;
  uint64_t device = 0;
  std::string root;  // the folder of the file system that is mounted; mostly "/"
  std::string path;
  std::string type;
  std::string source;
  std::string options;  // of the mount and of the file system, each with a comma on both sides

  // The volume's number, or that of the volume around this mount. It is never 0 and goes to no
  // other volume later.
  int16_t volume = 0;
  bool isVolume = false;

  bool hasOption(std::string_view option) const;  // "ro"
  bool isLocal() const;                           // not on a server
};

class MountTable {
 public:
  static std::shared_ptr<const MountTable> current();

  // The mount that an item lies on; a single mounted file lies on the one around it. Null when it
  // was mounted after the table was read.
  const Mount* mountOf(const FileStatus& item) const;
  // Null when no volume has that number now.
  const Mount* volume(int16_t number) const;
  // Also of a volume that is gone.
  uint64_t deviceOf(int16_t volume) const;
  const Mount& root() const;
  const Mount* find(uint64_t id) const;  // null when there is none now
  const std::vector<Mount>& mounts() const { return fMounts; }

 private:
  friend class MountReader;

  std::vector<Mount> fMounts;      // by identifier; there is always one at "/"
  std::vector<uint64_t> fDevices;  // by the number of the volume
};
