#include "platform/volumes/MountList.h"

#include <sys/sysmacros.h>

#include <algorithm>
#include <set>
#include <sstream>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/MachineText.h"

namespace {

Mount Parse(const std::string& line) {
  std::istringstream words(line);
  // Single spaces divide the words, and the source may be an empty one.
  const auto next = [&] {
    std::string word;
    std::getline(words, word, ' ');
    return word;
  };
  Mount mount;
  unsigned majorNumber = 0;
  unsigned minorNumber = 0;
  char colon = 0;
  words >> mount.id >> mount.parent >> majorNumber >> colon >> minorNumber >> std::ws;
  mount.device = makedev(majorNumber, minorNumber);
  mount.root = Unescaped(next());
  mount.path = Unescaped(next());
  mount.options = "," + next() + ",";
  while (words && next() != "-") {
  }
  mount.type = next();
  mount.source = Unescaped(next());
  mount.options += next() + ",";
  return mount;
}

bool IsPlaceOfTheSystem(std::string_view path) {
  if (IsInFolder(path, "/run/media")) return false;
  constexpr std::string_view kFolders[] = {"/dev", "/proc", "/sys", "/run"};
  constexpr std::string_view kContainers[] = {"/var/lib/containerd/", "/var/lib/containers/",
                                              "/var/lib/docker/", "/var/lib/kubelet/"};
  return std::ranges::any_of(kFolders, [&](auto folder) { return IsInFolder(path, folder); }) ||
         std::ranges::any_of(kContainers, [&](auto folder) { return path.starts_with(folder); });
}

// A disk, a server or a program that plays one. ZFS names a pool in place of a device.
bool HoldsFilesOfUsers(const Mount& mount) {
  constexpr std::string_view kTypes[] = {"tmpfs", "btrfs", "bcachefs", "zfs", "9p", "virtiofs"};
  return major(mount.device) != 0 || !mount.isLocal() || mount.isInUserSpace() ||
         std::ranges::find(kTypes, mount.type) != std::end(kTypes);
}

class VolumeFinder {
 public:
  explicit VolumeFinder(const std::vector<Mount>& mounts) : fMounts(mounts) {
    for (const Mount& mount : mounts) fPlaces.emplace(mount.parent, mount.path);
  }

  bool isVolume(const Mount& mount) const {
    return mount.path != "/" && !IsPlaceOfTheSystem(mount.path) && HoldsFilesOfUsers(mount) &&
           !isCovered(mount) && !isSingleFile(mount);
  }

 private:
  // Of the mount itself and each one around it. Not more steps than there are mounts: the list is
  // the machine's, not ours.
  template <class Test>
  bool anyOnTheWayUp(const Mount& mount, Test test) const {
    const Mount* step = &mount;
    for (size_t i = 0; step && i < fMounts.size(); ++i) {
      if (test(*step)) return true;
      step = FindMount(fMounts, step->parent);
    }
    return false;
  }

  bool isCovered(const Mount& mount) const {
    return fPlaces.contains({mount.id, mount.path}) || anyOnTheWayUp(mount, [&](const Mount& step) {
             const std::string_view path = step.path;
             for (size_t end = path.find('/', 1); end != path.npos; end = path.find('/', end + 1)) {
               if (fPlaces.contains({step.parent, path.substr(0, end)})) return true;
             }
             return false;
           });
  }

  // The list does not tell. The machine has the answer in memory, unless a server is on the way;
  // that one is not asked, because everybody would wait for it.
  bool isSingleFile(const Mount& mount) const {
    const auto mayNotAnswer = [](const Mount& step) {
      return !step.isLocal() || step.isInUserSpace();
    };
    FileStatus status;
    return mount.root != "/" && !anyOnTheWayUp(mount, mayNotAnswer) &&
           Files::Status(mount.path, status) == kNoError && status.kind != ItemKind::Folder;
  }

  const std::vector<Mount>& fMounts;
  std::set<std::pair<uint64_t, std::string_view>> fPlaces;  // in which mount, at which path
};

}  // namespace

std::vector<Mount> ParseMountList(const std::string& text, const Mount& root) {
  std::vector<Mount> mounts;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) mounts.push_back(Parse(line));
  if (std::ranges::find(mounts, root.id, &Mount::id) == mounts.end()) mounts.push_back(root);
  std::ranges::sort(mounts, {}, &Mount::id);

  const VolumeFinder finder(mounts);
  for (Mount& mount : mounts) {
    mount.isVolume = mount.id == root.id || finder.isVolume(mount);
    const Mount* const parent = FindMount(mounts, mount.parent);
    mount.isAutomounted = parent && parent->type == "autofs";
  }
  return mounts;
}

const Mount* FindMount(const std::vector<Mount>& mounts, uint64_t id) {
  const auto found = std::ranges::lower_bound(mounts, id, {}, &Mount::id);
  return found != mounts.end() && found->id == id ? &*found : nullptr;
}

bool IsInFolder(std::string_view path, std::string_view folder) {
  if (!path.starts_with(folder)) return false;
  return path.size() == folder.size() || folder.ends_with('/') || path[folder.size()] == '/';
}

bool IsMountedIn(const Mount& mount, std::string_view folder) {
  if (folder.ends_with('/')) folder.remove_suffix(1);
  const std::string_view path = mount.path;
  return path != "/" && path.substr(0, path.rfind('/')) == folder;
}

bool Mount::hasOption(std::string_view option) const {
  return options.find("," + std::string(option) + ",") != std::string::npos;
}

bool Mount::isLocal() const {
  constexpr std::string_view kServers[] = {
      "nfs",  "nfs4",       "cifs",      "smb3",        "smbfs",      "afs",
      "ceph", "fuse.sshfs", "fuse.ceph", "fuse.rclone", "fuse.davfs", "fuse.glusterfs"};
  return std::ranges::find(kServers, type) == std::end(kServers);
}

// FAT numbers an item anew whenever the machine had forgotten it, programs that serve a volume may
// do so too, and an overlay gives an item another birth time when it is first changed.
bool Mount::keepsIdentities() const {
  constexpr std::string_view kTypes[] = {"vfat", "msdos", "exfat", "fuse", "overlay"};
  return std::ranges::none_of(kTypes, [&](auto start) { return type.starts_with(start); });
}

bool Mount::isInUserSpace() const {
  return type == "fuse" || type.starts_with("fuse.") || type.starts_with("fuseblk");
}
