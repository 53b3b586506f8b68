/*
 * Finds the whole disks below a volume by following links and folders in /sys. The volume's device
 * number, or for a few types its source, gives a block device; from there the search climbs from a
 * partition to its disk and descends through "slaves" until nothing lies lower. Volumes are then
 * compared by the names of the disks found.
 */
#include "platform/volumes/Disks.h"

#include <sys/sysmacros.h>

#include <algorithm>
#include <filesystem>

#include "platform/files/FolderReader.h"
#include "platform/files/MachineText.h"

namespace {

using Path = std::filesystem::path;

// Empty when there is no such item.
Path Resolved(const Path& path) {
  std::error_code ignored;
  return std::filesystem::canonical(path, ignored);
}

bool Exists(const Path& path) {
  return !Resolved(path).empty();
}

Disk Describe(const Path& folder) {
  // Searches the resolved path, which names the buses on the way: "/sys/devices/pci/usb2/sdb"
  // contains "/usb".
  const auto isOn = [&](std::string_view bus) {
    return folder.native().find(bus) != std::string::npos;
  };
  Disk disk;
  disk.name = folder.filename();
  disk.isImage = Exists(folder / "loop");
  disk.isRemovable = Files::ReadMachineText(folder / "removable") == "1\n";
  disk.isSolidState = !disk.isImage && Files::ReadMachineText(folder / "queue/rotational") == "0\n";
  disk.isInternal = !disk.isImage && !disk.isRemovable && !isOn("/usb") && !isOn("/fw");
  return disk;
}

}  // namespace

std::string Disks::deviceOf(const Mount& volume) const {
  // Major number 0 marks a file system without a block device of its own number.
  if (major(volume.device) != 0) {
    const std::string number =
        std::to_string(major(volume.device)) + ":" + std::to_string(minor(volume.device));
    return Resolved(fSystem + "/dev/block/" + number).filename();
  }
  // These number their volumes themselves. Other types take any text as their source.
  const bool namesItsDevice = volume.type == "btrfs" || volume.type == "bcachefs";
  return namesItsDevice ? Resolved(volume.source).filename() : Path();
}

std::vector<Disk> Disks::of(const Mount& volume) const {
  std::vector<Disk> disks;
  if (const std::string device = deviceOf(volume); !device.empty()) addDisksUnder(device, disks);
  return disks;
}

void Disks::addDisksUnder(const std::string& device, std::vector<Disk>& disks) const {
  Path folder = Resolved(fSystem + "/class/block/" + device);
  if (folder.empty()) return;
  // The kernel puts a partition's folder inside that of its disk, so ".../sdb/sdb1" leads to
  // ".../sdb".
  if (Exists(folder / "partition")) folder = folder.parent_path();

  OpenFile list;
  std::vector<FolderEntry> lower;
  if (Files::OpenFolder((folder / "slaves").native(), Files::Links::Follow, list) == kNoError)
    Files::ReadFolder(list.descriptor(), lower);
  for (const FolderEntry& entry : lower) addDisksUnder(entry.name, disks);
  // Only a device with nothing below it is a disk. Two members of an array may be partitions of
  // one disk, which is then listed once.
  if (lower.empty() && std::ranges::count(disks, folder.filename().native(), &Disk::name) == 0)
    disks.push_back(Describe(folder));
}

std::string Disks::imageOf(const Disk& disk) const {
  std::string path =
      Files::ReadMachineText(fSystem + "/class/block/" + disk.name + "/loop/backing_file");
  // Only the newline that the kernel adds is cut, as a file's name may itself end in one.
  if (path.ends_with('\n')) path.pop_back();
  return path;
}

bool Disks::areShared(const Mount& a, const Mount& b) const {
  // This also settles volumes that have no disk, whose lists would be empty and share nothing.
  if (a.device == b.device) return true;
  const std::vector<Disk> disks = of(a);
  return std::ranges::any_of(of(b), [&](const Disk& disk) {
    return std::ranges::count(disks, disk.name, &Disk::name) > 0;
  });
}
