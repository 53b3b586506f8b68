/*
 * Finds, opens and repairs the trash of a volume: .Trash in the home folder for the volume that
 * holds it, a folder per user in .Trashes for others. Reach goes there from one open folder to the
 * next and collects path, descriptor and status in a Trash; ReachUsable also demands that it is
 * closed to others. Finding and opening need a usable trash, while repairing uses Reach alone,
 * since wrong permissions are what it mends.
 */
#include "platform/system/TrashFolder.h"

#include <string>

#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/RealPath.h"
#include "platform/system/HomeDirectory.h"
#include "platform/system/UserActedFor.h"
#include "platform/volumes/Mounts.h"

namespace {

constexpr mode_t kOwnerOnly = 0700;
// Everybody may make a folder there, and remove only their own.
constexpr mode_t kForEverybody = 01777;

// Goes from an open folder into the one of that name, without following a link.
ErrorNumber Enter(OpenFile& folder, const std::string& name, IfMissing ifMissing,
                  mode_t permissions, FileStatus& status) {
  // The name is looked up in the open folder, so renaming or replacing a folder above cannot
  // divert this step.
  const Files::Place place(folder.descriptor(), name);
  const Files::OpenHow how = {.access = Files::Access::Watch};
  OpenFile next;
  ErrorNumber error = Files::Open(place, how, next);
  if (error == kENOENT && ifMissing == IfMissing::Make) {
    // mkdir reduces a mode by the umask: with 022, 01777 would become 01755. The security states
    // the full mode.
    const TRef<QkFileSecurity*> security = QkFileSecurity::make();
    security->mode = permissions;
    error = Files::MakeFolder(place, permissions, security.get());
    if (!error || error == kEEXIST) error = Files::Open(place, how, next);
  }
  if (!error) error = Files::Status(next.descriptor(), status);
  if (error) return error;
  folder = std::move(next);
  return status.kind == ItemKind::Folder ? kNoError : kEACCES;
}

// What stands in the place of the trash, whether it counts or not.
struct Trash {
  std::string path;
  OpenFile folder;  // as with Access::Watch
  FileStatus status;

  // Only the nine permission bits count, and they must match exactly: 01700 passes, 0750 and 0500
  // do not.
  bool isClosedToOthers() const { return (status.permissions & 0777) == kOwnerOnly; }
};

ErrorNumber Reach(int16_t volume, IfMissing ifMissing, Trash& trash) {
  // Kept until the end, because `mount` points into this table.
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const mount = mounts->volume(volume);
  if (!mount) return kENODEV;

  const bool isInHome = volume == HomeVolume();
  std::string& path = trash.path = mount->path;
  // $HOME may lead through a symlink, and the trash's path is compared with those of its items.
  if (isInHome) {
    if (const ErrorNumber error = Files::RealPath(std::string(ZvHomeDirectory()->utf8()), path))
      return error;
  }
  ErrorNumber error = Files::Open(
      path, {.access = Files::Access::Watch, .links = Files::Links::Follow}, trash.folder);
  // After an error, further calls only extend the path, so the first error is the one that is
  // returned.
  const auto enter = [&](const std::string& name, mode_t permissions) {
    if (!error) error = Enter(trash.folder, name, ifMissing, permissions, trash.status);
    path += "/" + name;
  };
  if (isInHome) {
    enter(".Trash", kOwnerOnly);
  } else {
    enter(".Trashes", kForEverybody);
    enter(std::to_string(UserActedFor()), kOwnerOnly);
  }
  if (error == kENOENT && mount->hasOption("ro")) return kEROFS;
  if (error) return error;
  // The status is that of the folder entered last, which is the user's own trash and not the
  // shared .Trashes.
  return trash.status.owner == UserActedFor() ? kNoError : kEACCES;
}

ErrorNumber ReachUsable(int16_t volume, IfMissing ifMissing, Trash& trash) {
  const ErrorNumber error = Reach(volume, ifMissing, trash);
  return error || trash.isClosedToOthers() ? error : kEACCES;
}

}  // namespace

ErrorNumber FindTrashFolder(int16_t volume, IfMissing ifMissing, TRef<ZvURL*>& trash) {
  Trash found;
  if (const ErrorNumber error = ReachUsable(volume, ifMissing, found)) return error;
  trash = ZvURL::fileURL(ZvString::withFileName(found.path).get(), true);
  return kNoError;
}

ErrorNumber OpenTrashFolder(int16_t volume, const std::string& path, OpenFile& folder) {
  Trash trash;
  if (const ErrorNumber error = ReachUsable(volume, IfMissing::Fail, trash)) return error;
  // The caller's path may be older than this lookup. If the trash found now is not the item at
  // that path, nothing is opened.
  if (!Files::IsStillAt(path, trash.folder.descriptor())) return kENOENT;
  // Goes through the descriptor instead of the path, so the folder that is opened is the one that
  // was checked.
  return Files::OpenFolder(Files::DescriptorPath(trash.folder.descriptor()) + "/.",
                           Files::Links::Follow, folder);
}

ErrorNumber RepairTrashFolder(int16_t volume, const std::string& path) {
  Trash trash;
  // Reach still refuses a trash of another owner, so permissions change only on a folder of the
  // user acted for.
  if (const ErrorNumber error = Reach(volume, IfMissing::Fail, trash)) return error;
  if (!Files::IsStillAt(path, trash.folder.descriptor())) return kENOENT;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->mode = kOwnerOnly;
  return Files::ApplySecurity(trash.folder.descriptor(), *security);
}
