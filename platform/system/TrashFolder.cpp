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
  const Files::Place place(folder.descriptor(), name);
  const Files::OpenHow how = {.access = Files::Access::Watch};
  OpenFile next;
  ErrorNumber error = Files::Open(place, how, next);
  if (error == kENOENT && ifMissing == IfMissing::Make) {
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

}  // namespace

ErrorNumber FindTrashFolder(int16_t volume, IfMissing ifMissing, TRef<ZvURL*>& trash) {
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const mount = mounts->volume(volume);
  if (!mount) return kENODEV;

  const bool isInHome = volume == HomeVolume();
  std::string path = mount->path;
  // $HOME may lead through a symlink, and the trash's path is compared with those of its items.
  if (isInHome) {
    if (const ErrorNumber error = Files::RealPath(std::string(ZvHomeDirectory()->utf8()), path))
      return error;
  }
  OpenFile folder;
  FileStatus status;
  ErrorNumber error =
      Files::Open(path, {.access = Files::Access::Watch, .links = Files::Links::Follow}, folder);
  const auto enter = [&](const std::string& name, mode_t permissions) {
    if (!error) error = Enter(folder, name, ifMissing, permissions, status);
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
  if (status.owner != UserActedFor() || (status.permissions & 0777) != kOwnerOnly) return kEACCES;
  trash = ZvURL::fileURL(ZvString::withFileName(path).get(), true);
  return kNoError;
}
