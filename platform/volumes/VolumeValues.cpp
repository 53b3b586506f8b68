/*
 * Answers questions about a mounted volume from its entry in the mount table, its disks, the kind
 * of its file system and the lists kept for desktops. VolumeFlagsOf collects the cheap facts at
 * once and the costly ones when the mask asks for them; the test for ejectable volumes and the
 * values of resource keys build on it. For notices, the volume's numbers are stored in the URL
 * beforehand and read back from there, so the volume itself is left alone.
 */
#include "platform/volumes/VolumeValues.h"

#include <sys/sysmacros.h>

#include <algorithm>
#include <sstream>

#include "platform/files/MachineText.h"
#include "platform/items/ResourceKeys.h"
#include "platform/objects/Values.h"
#include "platform/volumes/Disks.h"
#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeLabels.h"
#include "platform/volumes/VolumeSpace.h"

namespace {

// A volume may lie on several disks. One that is removable, or one that is an image, decides for
// the whole volume, but it is internal only if all of them are.
uint64_t FlagsOfDisks(const Mount& volume) {
  const std::vector<Disk> disks = Disks().of(volume);
  uint64_t flags = 0;
  if (std::ranges::any_of(disks, &Disk::isRemovable)) flags |= kVolumeIsRemovable;
  if (std::ranges::any_of(disks, &Disk::isImage)) flags |= kVolumeIsDiskImage;
  // all_of is true of an empty list, so without the first test a volume with no known disk would
  // count as internal.
  if (!disks.empty() && std::ranges::all_of(disks, &Disk::isInternal)) flags |= kVolumeIsInternal;
  return flags;
}

// The kernel does not keep the options that are meant for desktops. These two lists do; each names
// the mount's folder as the second word of a line, or behind "TARGET=".
bool IsMarkedHidden(const Mount& volume) {
  std::istringstream lines(Files::ReadMachineText("/etc/fstab") + "\n" +
                           Files::ReadMachineText("/run/mount/utab"));
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with('#') || line.find("x-gvfs-hide") == std::string::npos) continue;
    std::istringstream words(line);
    std::string word;
    for (int index = 0; words >> word; ++index) {
      // The lists write a space in a path as \040. So a line is split first and each word
      // unescaped afterwards; the other way round, "/media/my disk" would fall into two words.
      if (Unescaped(word) == "TARGET=" + volume.path) return true;
      // In "/dev/sdb1 /media/stick vfat x-gvfs-hide 0 0" the word with index 1 is "/media/stick".
      if (index == 1 && Unescaped(word) == volume.path) return true;
    }
  }
  return false;
}

bool IsHiddenByDesktops(const Mount& volume) {
  if (volume.path == "/") return false;
  // Software packages are mounted as images of these types. The type alone does not settle it,
  // since a real disk may carry such a file system too.
  const bool isPackage = (volume.type == "squashfs" || volume.type == "erofs") &&
                         FlagsOfDisks(volume) & kVolumeIsDiskImage;
  // The two lists are read last, when neither path nor type has decided.
  return IsInFolder(volume.path, "/boot") || volume.path == "/efi" || isPackage ||
         IsMarkedHidden(volume);
}

// Programs that play a disk need not know, and memory may have no limit. Servers are not asked.
bool TellsItsSizes(const Mount& volume) {
  VolumeSpace space;
  // Major number 0 belongs to file systems without a block device. Only local ones among them are
  // asked, and the answer is no just when the call succeeds with a total of zero, as for a tmpfs
  // without a limit.
  return major(volume.device) != 0 || !volume.isLocal() ||
         Files::ReadSpace(volume.path, space) != kNoError || space.total != 0;
}

TRef<ZvObject*> Number(uint64_t number) {
  return ZvNumber::with(static_cast<int64_t>(number));
}

// Empty text becomes null, so a volume without an identifier yields no value and still no error.
TRef<ZvObject*> Text(std::string_view text) {
  return text.empty() ? nullptr : ZvString::withFileName(text);
}

}  // namespace

uint64_t VolumeFlagsOf(const Mount& volume, uint64_t mask) {
  uint64_t flags =
      KindOfFileSystem(volume).flags | kVolumeFindsPathsOfIdentifiers | kVolumeSupportsHiddenFiles;
  if (volume.isLocal()) flags |= kVolumeIsLocal;
  if (volume.isAutomounted) flags |= kVolumeIsAutomounted;
  if (volume.hasOption("ro")) flags |= kVolumeIsReadOnly;
  if (mask & (kVolumeIsRemovable | kVolumeIsInternal | kVolumeIsDiskImage))
    flags |= FlagsOfDisks(volume);
  if (mask & kVolumeIsNotBrowsed && IsHiddenByDesktops(volume)) flags |= kVolumeIsNotBrowsed;
  if (mask & kVolumeTellsItsSizes && TellsItsSizes(volume)) flags |= kVolumeTellsItsSizes;
  // Drops what came along unasked: FlagsOfDisks finds three flags even if the mask names one.
  return flags & mask;
}

bool IsVolumeEjectable(const Mount& volume) {
  const uint64_t flags = VolumeFlagsOf(
      volume, kVolumeIsRemovable | kVolumeIsInternal | kVolumeIsDiskImage | kVolumeIsAutomounted);
  // A disk that is both internal and removable, such as a card in a built-in reader, passes this
  // test.
  if (flags & kVolumeIsAutomounted || (flags & kVolumeIsInternal && !(flags & kVolumeIsRemovable)))
    return false;
  // An image counts before the disks are compared, so it may go even if its file lies on the
  // system's disk.
  return flags & kVolumeIsDiskImage || !Disks().areShared(volume, MountTable::current()->root());
}

TRef<ZvURL*> VolumeURLOf(const Mount& volume) {
  return ZvURL::fileURL(ZvString::withFileName(volume.path).get(), true);
}

TRef<ZvURL*> VolumeNoticeURLOf(const Mount& volume) {
  const TRef<ZvURL*> url = VolumeURLOf(volume);
  const auto keep = [&](ResourceKey key, const TRef<ZvObject*>& value) {
    // The lookup is made for the moment that it fills in, which keepObject is then given. What it
    // finds is dropped.
    TRef<ZvObject*> none;
    uint32_t moment = 0;
    url->knownValues().getObject(key, none, moment);
    url->knownValues().keepObject(key, value, moment);
  };
  keep(ResourceKey::VolumeRefNum, ZvNumber::with(volume.volume));
  keep(ResourceKey::DeviceRefNum, Number(volume.device));
  keep(ResourceKey::IsVolume, kQkBooleanTrue);
  return url;
}

bool IsToldByVolumeNotice(ResourceKey key, QkURLRef url, TRef<ZvObject*>& value) {
  uint32_t moment = 0;
  // The key is tested first, so other values that the URL happens to know are not passed off as
  // told by a notice.
  return (key == ResourceKey::VolumeRefNum || key == ResourceKey::DeviceRefNum ||
          key == ResourceKey::IsVolume) &&
         url->knownValues().getObject(key, value, moment);
}

ErrorNumber ReadVolumeValue(ResourceKey key, const Mount& volume, TRef<ZvObject*>& value) {
  switch (key) {
    case ResourceKey::VolumeURL:
      value = VolumeURLOf(volume);
      break;
    case ResourceKey::VolumeMountPointString:
      value = Text(volume.path);
      break;
    case ResourceKey::VolumeUUIDString:
      value = Text(VolumeUUIDOf(volume));
      break;
    case ResourceKey::VolumeLocalizedName:
      value = Text(VolumeNameOf(volume));
      break;
    case ResourceKey::VolumeLocalizedFormatDescription:
      value = Text(KindOfFileSystem(volume).description);
      break;
    case ResourceKey::VolumeMaximumFileSize:
      value = Number(KindOfFileSystem(volume).largestFile);
      break;
    case ResourceKey::VolumeIsDiskImage:
      value = QkBooleanWith(VolumeFlagsOf(volume, kVolumeIsDiskImage) != 0);
      break;
    case ResourceKey::VolumeSupportsImmutableFiles:
    case ResourceKey::VolumeSupportsAccessPermissions:
      value = QkBooleanWith(KindOfFileSystem(volume).hasPermissions);
      break;
    case ResourceKey::VolumeTotalCapacity:
    case ResourceKey::VolumeAvailableCapacity: {
      VolumeSpace space;
      // The one case here that can return an error; the value is then left as it was.
      if (const ErrorNumber error = Files::ReadSpace(volume.path, space)) return error;
      value = Number(key == ResourceKey::VolumeTotalCapacity ? space.total : space.available);
      break;
    }
    // Other keys leave the value untouched and count as success.
    default:
      break;
  }
  return kNoError;
}
