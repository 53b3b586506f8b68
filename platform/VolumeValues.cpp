/*
 * Answers questions about a mounted volume, mostly from its entry in the mount table. The type of
 * the file system decides most answers, and VolumeFlagsOf and ReadVolumeValue both sort types with
 * IsSimple, so flags and values agree. The two capacities are the exception: they are read when
 * asked for, and that read can fail.
 */
#include "platform/VolumeValues.h"

#include "platform/Mounts.h"
#include "platform/ResourceKeys.h"
#include "platform/Values.h"
#include "platform/VolumeSpace.h"

namespace {

// FAT keeps a file's size in 32 bits, so the limit is 4 GiB less one byte.
constexpr uint64_t kLargestFileOnFAT = 0xFFFFFFFF;
// The largest signed 64-bit number, so it is still positive after the cast in Number.
constexpr uint64_t kLargestFile = 0x7FFFFFFFFFFFFFFF;

bool IsFAT(const Mount& volume) {
  return volume.type == "vfat" || volume.type == "msdos";
}

// Without owners, permissions and attributes.
bool IsSimple(const Mount& volume) {
  return IsFAT(volume) || volume.type == "exfat";
}

TRef<ZvObject*> Number(uint64_t number) {
  return ZvNumber::with(static_cast<int64_t>(number));
}

}  // namespace

uint64_t VolumeFlagsOf(const Mount& volume) {
  uint64_t flags =
      kVolumeFindsPathsOfIdentifiers | kVolumeTellsItsSizes | kVolumeSupportsHiddenFiles;
  const auto add = [&](uint64_t flag, bool isSet) {
    if (isSet) flags |= flag;
  };
  // The network types ignore case but are not simple: "cifs" goes without the case flag and still
  // gets both link flags.
  const bool ignoresCase = IsSimple(volume) || volume.type == "cifs" || volume.type == "smb3";
  add(kVolumeIsLocal, volume.isLocal());
  add(kVolumeIsAutomounted, volume.type == "autofs");
  add(kVolumeIsReadOnly, volume.hasOption("ro"));
  add(kVolumeIsCaseSensitive, !ignoresCase);
  add(kVolumeSupportsSymbolicLinks | kVolumeSupportsHardLinks, !IsSimple(volume));
  add(kVolumeIsJournaled, volume.type == "ext4" || volume.type == "xfs" || volume.type == "btrfs");
  return flags;
}

ErrorNumber ReadVolumeValue(ResourceKey key, const Mount& volume, TRef<ZvObject*>& value) {
  switch (key) {
    case ResourceKey::VolumeURL:
      value = ZvURL::fileURL(ZvString::withFileName(volume.path).get(), true);
      return kNoError;
    case ResourceKey::VolumeMountPointString:
      value = ZvString::withFileName(volume.path);
      return kNoError;
    case ResourceKey::VolumeMaximumFileSize:
      value = Number(IsFAT(volume) ? kLargestFileOnFAT : kLargestFile);
      return kNoError;
    case ResourceKey::VolumeSupportsImmutableFiles:
    case ResourceKey::VolumeSupportsAccessPermissions:
      value = QkBooleanWith(!IsSimple(volume));
      return kNoError;
    case ResourceKey::VolumeTotalCapacity:
    case ResourceKey::VolumeAvailableCapacity: {
      VolumeSpace space;
      // On an error `value` is left as it was.
      if (const ErrorNumber error = Files::ReadSpace(volume.path, space)) return error;
      value = Number(key == ResourceKey::VolumeTotalCapacity ? space.total : space.available);
      return kNoError;
    }
    // Any other key is no error either, and `value` keeps what the caller had in it.
    default:
      return kNoError;
  }
}
