/*
 * Turns the kernel's mount list into immutable tables that tell which volume an item lies on.
 * MountTable::current() asks the one MountReader, which polls the open list and, when it has
 * changed, parses it, makes sure there is a root, sorts by identifier and numbers the volumes.
 * Numbers carry over from one table to the next through fNumbers and fDevices, all under the
 * reader's lock. Callers share the finished table and look things up in it without locking.
 */
#include "platform/Mounts.h"

#include <poll.h>
#include <sys/sysmacros.h>

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <sstream>
#include <tuple>

#include "platform/FileStatus.h"
#include "platform/Files.h"

namespace {

constexpr char kMountList[] = "/proc/self/mountinfo";

bool IsOneOf(std::string_view text, std::initializer_list<std::string_view> set) {
  return std::ranges::find(set, text) != set.end();
}

// The character after the folder must be a slash, so "/dev/shm" is inside "/dev" but "/devel" is
// not.
bool IsInside(std::string_view path, std::string_view folder) {
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

bool IsForUsers(const Mount& mount) {
  const std::string_view path = mount.path;
  // Must come before the system folders, since "/run" among them would turn away the disks mounted
  // here.
  if (IsInside(path, "/run/media")) return true;
  const auto holds = [&](std::string_view folder) { return IsInside(path, folder); };
  constexpr std::array<std::string_view, 4> kSystemFolders = {"/dev", "/proc", "/sys", "/run"};
  if (std::ranges::any_of(kSystemFolders, holds)) return false;
  // A disk, a server or a program that plays one. ZFS names a pool in place of a device.
  return major(mount.device) != 0 || mount.source.starts_with("/dev/") ||
         mount.type.starts_with("fuse.") ||
         IsOneOf(mount.type, {"fuse", "fuseblk", "tmpfs", "nfs", "nfs4", "cifs", "smb3", "smbfs",
                              "9p", "afs", "ceph", "virtiofs", "zfs", "bcachefs"});
}

// The list has spaces and line ends of names as octal numbers.
std::string Unescaped(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\\' && i + 3 < text.size()) {
      // Three octal digits make one byte: "\040" gives 0 * 64 + 4 * 8 + 0 = 32, a space.
      plain.push_back(static_cast<char>((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 +
                                        (text[i + 3] - '0')));
      i += 3;
    } else {
      plain.push_back(text[i]);
    }
  }
  return plain;
}

}  // namespace

// Reads the list again when it has changed, and remembers the numbers of the volumes.
class MountReader {
 public:
  std::shared_ptr<const MountTable> Current() {
    std::lock_guard guard(fLock);
    // Without a table the list is not open yet, so the null test comes first. HasChanged() uses up
    // the news of a change, so a true answer must lead to Read().
    if (!fTable || HasChanged()) fTable = Read();
    return fTable;
  }

 private:
  // What tells a mounted volume from the next one, of which the machine may reuse any single part.
  using Identity = std::tuple<uint64_t, uint64_t, std::string, std::string>;
  static Identity IdentityOf(const Mount& mount) {
    return {mount.id, mount.device, mount.root, mount.source};
  }

  // Tells each change once.
  bool HasChanged() {
    pollfd list = {fList.descriptor(), POLLPRI, 0};
    return poll(&list, 1, 0) != 0;
  }

  std::string ReadList() {
    if (!fList && Files::Open(kMountList, {.links = Files::Links::Follow}, fList) != kNoError)
      return {};
    std::string text(16 * 1024, 0);
    while (true) {
      size_t count = 0;
      const std::span bytes(reinterpret_cast<uint8_t*>(text.data()), text.size());
      // Starts at offset 0 each time. A full buffer may mean that more follows, so it grows from
      // 16 to 64 KiB and so on, and the whole list is read anew; only a count below the size ends
      // the loop.
      Files::Read(fList.descriptor(), 0, bytes, count);
      if (count < text.size()) {
        text.resize(count);
        return text;
      }
      text.resize(text.size() * 4);
    }
  }

  std::shared_ptr<const MountTable> Read() {
    auto table = std::make_shared<MountTable>();
    std::istringstream lines(ReadList());
    for (std::string line; std::getline(lines, line);) table->fMounts.push_back(Parse(line));
    AddRootIfMissing(table->fMounts);
    // MountTable::find() does a binary search and needs this order.
    std::ranges::sort(table->fMounts, {}, &Mount::id);
    NumberVolumes(*table);
    return table;
  }

  static Mount Parse(const std::string& line) {
    std::istringstream words(line);
    Mount mount;
    unsigned majorNumber = 0;
    unsigned minorNumber = 0;
    char colon = 0;
    std::string root;
    std::string path;
    std::string options;
    words >> mount.id >> mount.parent >> majorNumber >> colon >> minorNumber;
    words >> root >> path >> options;
    // The optional fields vary in number and end with a lone "-"; the type follows it.
    for (std::string word; words >> word && word != "-";) {
    }
    std::string source;
    std::string volumeOptions;
    words >> mount.type >> source >> volumeOptions;

    mount.device = makedev(majorNumber, minorNumber);
    mount.root = Unescaped(root);
    mount.path = Unescaped(path);
    mount.source = Unescaped(source);
    // Commas on both sides let hasOption() match whole options only: "ro" is looked for as ",ro,"
    // and so is not found in ",errors=remount-ro,".
    mount.options = "," + options + "," + volumeOptions + ",";
    return mount;
  }

  // The processes of a changed root may not see what is mounted there.
  static void AddRootIfMissing(std::vector<Mount>& mounts) {
    // Also covers a list that could not be opened, so that root() has an entry to find in each
    // table.
    if (std::ranges::find(mounts, "/", &Mount::path) != mounts.end()) return;
    FileStatus root;
    Files::Status("/", root);
    Mount mount;
    mount.id = root.mount;
    mount.device = root.device;
    mount.root = mount.path = "/";
    mounts.push_back(mount);
  }

  void NumberVolumes(MountTable& table) {
    // Holds only what is mounted now. A volume that is missing from one table and back in a later
    // one gets a new number, while fDevices keeps the device of the old number.
    std::map<Identity, int16_t> numbers;
    for (Mount& mount : table.fMounts) {
      mount.isVolume = mount.path == "/" || IsForUsers(mount);
      if (!mount.isVolume) continue;
      const Identity identity = IdentityOf(mount);
      const auto known = fNumbers.find(identity);
      // The device goes in first, because LastNumber() is the index of the last entry. fDevices
      // starts with a single 0, so the first volume gets number 1.
      if (known == fNumbers.end()) fDevices.push_back(mount.device);
      mount.volume = known != fNumbers.end() ? known->second : LastNumber();
      numbers.emplace(identity, mount.volume);
    }
    fNumbers = std::move(numbers);
    table.fDevices = fDevices;
    // A second pass, as the volume around a mount may stand later in the list and must have its
    // number first.
    for (Mount& mount : table.fMounts) {
      if (!mount.isVolume) mount.volume = VolumeAround(table, mount);
    }
  }

  int16_t LastNumber() const { return static_cast<int16_t>(fDevices.size() - 1); }

  static int16_t VolumeAround(const MountTable& table, const Mount& mount) {
    const Mount* around = &mount;
    // Not more steps than there are mounts: the list is the machine's, not ours.
    for (size_t i = 0; i < table.fMounts.size() && !around->isVolume; ++i) {
      const Mount* const parent = table.find(around->parent);
      if (!parent) break;
      around = parent;
    }
    // The walk may end at a parent that is not in the table or at its step limit; the root's
    // volume is the answer then.
    return around->isVolume ? around->volume : table.root().volume;
  }

  std::mutex fLock;
  OpenFile fList;                            // guarded by fLock
  std::shared_ptr<const MountTable> fTable;  // guarded by fLock
  std::map<Identity, int16_t> fNumbers;      // of the mounted volumes; guarded by fLock
  std::vector<uint64_t> fDevices = {0};      // of all volumes so far, by number; guarded by fLock
};

std::shared_ptr<const MountTable> MountTable::current() {
  // Never destroyed: other threads may read while the process ends.
  static auto& reader = *new MountReader;
  return reader.Current();
}

const Mount& MountTable::root() const {
  return *std::ranges::find(fMounts, "/", &Mount::path);
}

const Mount* MountTable::find(uint64_t id) const {
  const auto found = std::ranges::lower_bound(fMounts, id, {}, &Mount::id);
  return found != fMounts.end() && found->id == id ? &*found : nullptr;
}

const Mount* MountTable::mountOf(const FileStatus& item) const {
  const Mount* const mount = find(item.mount);
  const bool isMountedFile = mount && item.isMountPoint && item.kind != ItemKind::Folder;
  return isMountedFile ? find(mount->parent) : mount;
}

const Mount* MountTable::volume(int16_t number) const {
  const auto isIt = [=](const Mount& mount) { return mount.isVolume && mount.volume == number; };
  const auto found = std::ranges::find_if(fMounts, isIt);
  return found == fMounts.end() ? nullptr : &*found;
}

uint64_t MountTable::deviceOf(int16_t volume) const {
  // A negative number becomes a huge index and so gives 0, as number 0 does through the first
  // entry.
  const auto index = static_cast<size_t>(volume);
  return index < fDevices.size() ? fDevices[index] : 0;
}

bool Mount::isLocal() const {
  constexpr std::string_view kServers[] = {"nfs",        "cifs",        "smb",       "afs",
                                           "ceph",       "fuse.sshfs",  "fuse.ceph", "fuse.rclone",
                                           "fuse.davfs", "fuse.gluster"};
  // Compares beginnings, so "nfs" also covers "nfs4", and "smb" covers "smb3" and "smbfs".
  const auto isIt = [&](std::string_view server) { return type.starts_with(server); };
  return std::ranges::none_of(kServers, isIt);
}

bool Mount::hasOption(std::string_view option) const {
  return options.find("," + std::string(option) + ",") != std::string::npos;
}
