/*
 * Answers questions about a volume given by number. Each call takes the current mount table and
 * looks the number up there; details of the disks come from Disks. The table pointer is held in a
 * local variable while a Mount is in use, because the Mount belongs to the table.
 */
#include "platform/volumes/VolumeCalls.h"

#include <algorithm>

#include "platform/volumes/Disks.h"
#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeValues.h"

int32_t FSGetVolumeInfo(int16_t volume, FSVolumeInfo& info) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->volume(volume);
  if (!mount) return kNoSuchVolume;
  const FileSystemKind kind = KindOfFileSystem(*mount);
  info = {kind.signature, kind.identifier, std::string(kind.name), mount->source,
          VolumeURLOf(*mount)};
  return 0;
}

int16_t YjGetBootDrive() {
  return MountTable::current()->root().volume;
}

int32_t _FSGetVolumePermissions(int16_t volume, bool& areInUse) {
  if (!MountTable::current()->volume(volume)) return kNoSuchVolume;
  areInUse = true;
  return 0;
}

// Switching on what is on already succeeds and changes nothing.
int32_t _FSSetVolumePermissions(int16_t volume, bool areInUse) {
  constexpr int32_t kCannotBeSwitched = -50;
  if (!MountTable::current()->volume(volume)) return kNoSuchVolume;
  return areInUse ? 0 : kCannotBeSwitched;
}

// An unknown number gives false too, so false does not prove that the volume can be written to.
bool IsVolumeReadOnly(int16_t volume) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->volume(volume);
  return mount && mount->hasOption("ro");
}

bool IsVolumeOnSolidState(int16_t volume) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->volume(volume);
  if (!mount) return false;
  const std::vector<Disk> disks = Disks().of(*mount);
  // all_of is true for an empty list, so a volume without a disk has to be ruled out first.
  return !disks.empty() && std::ranges::all_of(disks, &Disk::isSolidState);
}

// Both numbers are looked up in the same table, so the answer holds for one moment. False if
// either is unknown.
bool AreVolumesOnOneDisk(int16_t a, int16_t b) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const first = mounts->volume(a);
  const Mount* const second = mounts->volume(b);
  return first && second && Disks().areShared(*first, *second);
}
