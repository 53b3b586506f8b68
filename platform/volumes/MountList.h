// The machine's list of mounts, and which of them count as volumes.
//
// Not every mount is a volume: what the system mounts for itself (/proc, a single file, the parts
// of a container) is an ordinary folder or file of the volume around it. So is a mount that lies
// under another one, since its path leads elsewhere.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct Mount {
  uint64_t id = 0;      // what FileStatus::mount tells; the machine uses it again after an unmount
  uint64_t serial = 0;  // never used again; 0 before Linux 6.8
  uint64_t parent = 0;
  uint64_t device = 0;
  std::string root;  // the folder of the file system that is mounted; mostly "/"
  std::string path;
  std::string type;
  std::string source;
  std::string options;  // of the mount and of the file system, each with a comma on both sides

  // The volume's number, or that of the volume around this mount. It is never 0, and another volume
  // gets it only after 32,766 more have come.
  int16_t volume = 0;
  bool isVolume = false;
  bool isAutomounted = false;  // because somebody looked into its folder

  bool hasOption(std::string_view option) const;  // "ro"
  bool isLocal() const;                           // not on a server
  bool isInUserSpace() const;                     // a program answers for it, or fails to
  bool keepsIdentities() const;                   // an item keeps its inode number and birth time
};

// The mounts of a text in the form of /proc/self/mountinfo, by identifier and without numbers.
// `root` is the mount that "/" leads to; it is added when the text lacks it, as in a changed root.
std::vector<Mount> ParseMountList(const std::string& text, const Mount& root);

// Null when there is none.
const Mount* FindMount(const std::vector<Mount>& mounts, uint64_t id);

// Whether a path is that of the folder or lies below it.
bool IsInFolder(std::string_view path, std::string_view folder);
// Whether the mount point is a child of the folder, whose path may end in "/".
bool IsMountedIn(const Mount& mount, std::string_view folder);
