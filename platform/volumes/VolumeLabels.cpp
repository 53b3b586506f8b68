/*
 * Finds the UUID and the name of a mounted volume. Both searches ask the kernel through the
 * volume's root folder first, then look for a link to its device, and last probe the device
 * itself. An empty optional means that a source could not tell and the next one is tried, whereas
 * an empty string ends the search. A volume without a label is named after its mount point.
 */
#include "platform/volumes/VolumeLabels.h"

#include <blkid/blkid.h>
#include <linux/fs.h>
#include <sys/ioctl.h>

#include <filesystem>
#include <memory>
#include <optional>

#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/MachineText.h"
#include "platform/objects/String.h"
#include "platform/objects/Values.h"
#include "platform/volumes/Disks.h"

// There are three sources, because none serves everybody: the kernel answers for few types, the
// links in /dev/disk need the device manager, and only the administrator may read a disk itself.
namespace {

// Not open when the path leads to another volume by now.
OpenFile OpenRoot(const Mount& volume) {
  // Volumes with a server are left out before anything is opened, since opening could wait for the
  // server. The mount is compared on the open descriptor, so the path cannot come to mean another
  // volume between check and use.
  OpenFile root;
  FileStatus status;
  if (!volume.isLocal() || volume.isInUserSpace() ||
      Files::OpenFolder(volume.path, Files::Links::RefuseLast, root) != kNoError ||
      Files::Status(root.descriptor(), status) != kNoError || status.mount != volume.id)
    return {};
  return root;
}

std::optional<std::string> UUIDFromKernel(const Mount& volume) {
  struct Answer {
    uint8_t length;
    QkUUID::Bytes bytes;
  } answer{};
  // The size of Answer is part of the request number, so a changed struct would make it a
  // different request.
  constexpr unsigned long kGetUUID = _IOR(0x15, 0, Answer);  // since Linux 6.9
  // A reply of another length, or with blank bytes, counts as none, and the search goes on to the
  // device.
  if (ioctl(OpenRoot(volume).descriptor(), kGetUUID, &answer) != 0 ||
      answer.length != answer.bytes.size() || answer.bytes == QkUUID::Bytes())
    return std::nullopt;
  return QkUUID::with(answer.bytes)->text()->description();
}

std::optional<std::string> LabelFromKernel(const Mount& volume) {
  // The extra zeroed byte ends the text even when a label fills all of FSLABEL_MAX.
  char label[FSLABEL_MAX + 1] = {};
  if (ioctl(OpenRoot(volume).descriptor(), FS_IOC_GETFSLABEL, label) != 0) return std::nullopt;
  return label;
}

std::optional<std::string> NameOfLinkTo(const std::string& device, const char* folder) {
  OpenFile links;
  std::vector<FolderEntry> entries;
  if (Files::OpenFolder(folder, Files::Links::Follow, links) == kNoError)
    Files::ReadFolder(links.descriptor(), entries);
  for (const FolderEntry& entry : entries) {
    std::string target;
    Files::ReadLink({links.descriptor(), entry.name}, target);
    // The slash makes the whole last part count: for "sda1", "../../sda1" fits but "../../xsda1"
    // does not. The link's name is the value sought, with special characters escaped, so a space
    // stands there as \x20.
    if (target.ends_with("/" + device)) return Unescaped(entry.name);
  }
  return std::nullopt;
}

std::string ValueOnDisk(const std::string& device, const char* key) {
  const std::unique_ptr<blkid_struct_probe, decltype(&blkid_free_probe)> probe(
      blkid_new_probe_from_filename(("/dev/" + device).c_str()), blkid_free_probe);
  const char* value = nullptr;
  if (!probe || blkid_do_safeprobe(probe.get()) != 0 ||
      blkid_probe_lookup_value(probe.get(), key, &value, nullptr) != 0)
    return {};
  // The text belongs to the probe, and is copied into the result before the probe is freed.
  return value;
}

std::string ValueOfDevice(const std::string& device, const char* links, const char* key) {
  if (device.empty()) return {};
  const std::optional<std::string> linked = NameOfLinkTo(device, links);
  return linked ? *linked : ValueOnDisk(device, key);
}

}  // namespace

std::string VolumeUUIDOf(const Mount& volume) {
  if (const std::optional<std::string> uuid = UUIDFromKernel(volume)) return *uuid;
  std::string uuid = ValueOfDevice(Disks().deviceOf(volume), "/dev/disk/by-uuid", "UUID");
  // Links and probe may give small letters: "1a2b-3c4d" becomes "1A2B-3C4D". An empty value stays
  // empty.
  for (char& digit : uuid) {
    if (digit >= 'a' && digit <= 'z') digit = static_cast<char>(digit - 'a' + 'A');
  }
  return uuid;
}

std::string VolumeNameOf(const Mount& volume) {
  const std::string device = Disks().deviceOf(volume);
  // Without a device the label is empty rather than missing, which skips the search below and
  // leads straight to the mount point's name.
  std::optional<std::string> label = device.empty() ? "" : LabelFromKernel(volume);
  if (!label) label = ValueOfDevice(device, "/dev/disk/by-label", "LABEL");
  if (!label->empty()) return *label;
  // "/media/backup" gives "backup". The root needs its own case, as the last part of "/" is empty.
  return volume.path == "/" ? "/" : std::filesystem::path(volume.path).filename();
}
