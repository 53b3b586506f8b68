/*
 * Merges the devices that are present with a list file that holds only their order and three
 * choices for each. Reading puts a device in the place of its note and then drops the notes of
 * absent ones. Changing merges without dropping, runs the edit, and turns the devices back into
 * notes before the file is written. Identifiers tie devices to notes, so they must come out the
 * same from one call to the next.
 */
#include "platform/lists/DeviceList.h"

#include <algorithm>
#include <set>

#include "platform/lists/ListItemKeys.h"
#include "platform/system/ComputerName.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeLabels.h"
#include "platform/volumes/VolumeValues.h"

namespace {

// The only properties of a device that an edit may change; ReplaceDevicesByNotes refuses all
// others.
ZvString* const kChoiceKeys[] = {kXjSharedFileListItemHidden, kXjSharedFileListItemLocked,
                                 kXjSharedFileListItemDontShowOnReappearance};

ListEntry ComputerEntry() {
  ListEntry entry = ListEntry::derived("computer", nullptr);
  entry.name = VhDynamicStoreCopyComputerName();
  entry.properties.set(kXjSharedFileListSpecialItemIdentifier, kXjSharedFileListItemIsComputer);
  return entry;
}

ListEntry VolumeEntry(const Mount& volume, std::string_view key) {
  ListEntry entry = ListEntry::derived(key, VolumeURLOf(volume).get());
  entry.properties.set(kXjSharedFileListItemTargetName,
                       ZvString::withFileName(VolumeNameOf(volume)));
  entry.properties.set(kXjSharedFileListItemTargetIsVolume, kQkBooleanTrue);
  entry.properties.set(kXjSharedFileListItemIsEjectableVolume,
                       QkBooleanWith(IsVolumeEjectable(volume)));
  return entry;
}

// How the file remembers a device, whether it is there or not.
bool IsNoteOfDevice(const ListEntry& entry) {
  // AddDevices turns the notes of present devices into derived entries, so the notes left after it
  // are those of absent ones.
  return !entry.isDerived && !entry.bookmark;
}

ListEntry WithChoicesOf(const ListEntry& chosen, ListEntry entry) {
  for (ZvString* const key : kChoiceKeys) entry.properties.set(key, chosen.properties.get(key));
  return entry;
}

// Puts the devices where their notes stand, and those that have none behind all else.
void AddDevices(const std::vector<ListEntry>& devices, ListContents& contents) {
  for (const ListEntry& device : devices) {
    const auto note = contents.find(device.id);
    if (note == contents.entries.end()) {
      contents.entries.push_back(device);
    } else {
      *note = WithChoicesOf(*note, device);
    }
  }
}

// The way back. It fails when more of a device was changed than a note can hold.
ErrorNumber ReplaceDevicesByNotes(const std::vector<ListEntry>& devices, ListContents& contents) {
  for (const ListEntry& device : devices) {
    const auto entry = contents.find(device.id);
    // The entry must equal the device plus its own choices: hiding it passes, while removing it or
    // setting another property fails.
    if (entry == contents.entries.end() || *entry != WithChoicesOf(*entry, device)) return kENOTSUP;
    *entry = WithChoicesOf(*entry, {.id = device.id});
  }
  return kNoError;
}

}  // namespace

std::vector<ListEntry> PresentDevices() {
  const MountTable::Ptr mounts = MountTable::current();
  std::vector<const Mount*> volumes;
  for (const Mount& mount : mounts->mounts()) {
    const bool isShown =
        mount.isVolume && mount.isLocal() && !VolumeFlagsOf(mount, kVolumeIsNotBrowsed);
    if (isShown || &mount == &mounts->root()) volumes.push_back(&mount);
  }
  std::ranges::sort(volumes, {}, &Mount::path);

  std::vector<ListEntry> devices = {ComputerEntry()};
  std::set<uint32_t> identifiers = {devices.front().id};
  for (const Mount* const volume : volumes) {
    // Not every volume has a UUID, and subvolumes and clones of a disk share one.
    const std::string uuid = VolumeUUIDOf(*volume);
    // With "/" and "/home" on one disk of UUID U, "/" sorts first and keeps the key U, and "/home"
    // gets U/home.
    std::string key = uuid.empty() ? volume->path : uuid;
    ListEntry entry = VolumeEntry(*volume, key);
    while (!identifiers.insert(entry.id).second) entry = VolumeEntry(*volume, key += volume->path);
    devices.push_back(std::move(entry));
  }
  return devices;
}

ErrorNumber DeviceList::read(ListContents& contents) {
  if (const ErrorNumber error = fFile.read(contents)) return error;
  AddDevices(fDevices(), contents);
  // Must follow AddDevices: erased earlier, the notes could no longer give present devices their
  // places and choices.
  std::erase_if(contents.entries, IsNoteOfDevice);
  return kNoError;
}

ErrorNumber DeviceList::change(const Edit& edit) {
  // Asked once, as the same devices must be added and replaced; one mounted in between would be
  // missing in the contents and fail the change.
  const std::vector<ListEntry> devices = fDevices();
  return fFile.change([&](ListContents& contents) {
    // The notes of absent volumes stay among the entries, and so keep their places.
    AddDevices(devices, contents);
    // An error here or below keeps ListFile from writing, so half-replaced contents are never
    // saved.
    if (const ErrorNumber error = edit(contents)) return error;
    return ReplaceDevicesByNotes(devices, contents);
  });
}

ListSource::Watch DeviceList::watch(DispatchQueue* queue, Block changed) {
  const MountTable::Follower follower =
      MountTable::follow(queue, [changed](const MountTable::Ptr&) { changed(); });
  // The deleter owns the watch of the file, so both watches end together.
  return Watch(nullptr, [follower, file = fFile.watch(queue, changed)](void*) {
    MountTable::stopFollowing(follower);
  });
}
