/*
 * Translates folder types and directory numbers into the user's folders and finds where those are.
 * FSFindFolder and ZvURLForDirectory share FindUserFolder, which can make a missing folder; the
 * trash is left to FindTrashFolder. _QkURLIsProtectedDirectory goes the other way and compares an
 * item with the user's folders by identity, so it does not matter by which path the item was
 * reached.
 */
#include "platform/system/SpecialFolders.h"

#include <optional>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/FolderChanges.h"
#include "platform/system/HomeDirectory.h"
#include "platform/system/UserFolders.h"
#include "platform/volumes/Mounts.h"

namespace {

std::optional<UserFolder> FolderOfType(uint32_t type) {
  switch (type) {
    case kHomeFolderType:
      return UserFolder::Home;
    case kDesktopFolderType:
      return UserFolder::Desktop;
    case kDownloadsFolderType:
      return UserFolder::Downloads;
    case kMoviesFolderType:
      return UserFolder::Movies;
    case kMusicFolderType:
      return UserFolder::Music;
    case kPicturesFolderType:
      return UserFolder::Pictures;
  }
  return std::nullopt;
}

std::optional<UserFolder> FolderOfDirectory(ZvSearchPathDirectory directory) {
  switch (directory) {
    case ZvSearchPathDirectory::Library:
      return UserFolder::Library;
    case ZvSearchPathDirectory::Downloads:
      return UserFolder::Downloads;
    case ZvSearchPathDirectory::Movies:
      return UserFolder::Movies;
    case ZvSearchPathDirectory::Music:
      return UserFolder::Music;
    case ZvSearchPathDirectory::Pictures:
      return UserFolder::Pictures;
    case ZvSearchPathDirectory::Applications:
      break;
  }
  return std::nullopt;
}

// The folder that is at the place of a user folder, or at the end of a link there.
ErrorNumber FindUserFolder(UserFolder which, IfMissing ifMissing, TRef<ZvURL*>& folder,
                           FileStatus& status) {
  const TRef<ZvString*> path = UserFolders().path(which);
  if (!path) return kENOENT;
  ErrorNumber error = Files::TargetStatus(*path, status);
  if (error == kENOENT && ifMissing == IfMissing::Make) {
    error = Files::MakeFolder(*path, 0755);
    // EEXIST can mean that another process was faster, so the place is looked at again. A link
    // that leads nowhere also ends up here, and the second look gives ENOENT once more.
    if (!error || error == kEEXIST) error = Files::TargetStatus(*path, status);
  }
  if (error) return error;
  if (status.kind != ItemKind::Folder) return kENOTDIR;
  folder = ZvURL::fileURL(path.get(), true);
  return kNoError;
}

int16_t VolumeOf(const FileStatus& status) {
  const Mount* const mount = MountTable::current()->mountOf(status);
  return mount ? mount->volume : int16_t{0};
}

}  // namespace

ErrorNumber FSFindFolder(int16_t volume, uint32_t type, IfMissing ifMissing, TRef<ZvURL*>& folder) {
  const int16_t home = HomeVolume();
  // Each volume has a trash of its own, so kUserDomain must first become the number of a real
  // volume.
  if (type == kTrashFolderType)
    return FindTrashFolder(volume == kUserDomain ? home : volume, ifMissing, folder);

  const std::optional<UserFolder> which = FolderOfType(type);
  if (!which) return kENOENT;
  if (volume != kUserDomain && volume != home) ifMissing = IfMissing::Fail;  // it is made at home
  FileStatus status;
  TRef<ZvURL*> found;
  if (const ErrorNumber error = FindUserFolder(*which, ifMissing, found, status)) return error;
  // A link can lead to another volume. With home on volume 1 and Music linked to a folder on
  // volume 2, asking for 2 finds it and asking for 1 gives ENOENT.
  if (volume != kUserDomain && volume != VolumeOf(status)) return kENOENT;
  folder = std::move(found);
  return kNoError;
}

TRef<ZvURL*> ZvURLForDirectory(ZvSearchPathDirectory directory, unsigned long domainMask,
                               IfMissing ifMissing) {
  if (!(domainMask & (ZvUserDomainMask | ZvUserLibraryDomainMask))) return nullptr;
  const std::optional<UserFolder> which = FolderOfDirectory(directory);
  FileStatus status;
  TRef<ZvURL*> folder;
  // The error can be dropped, as FindUserFolder sets the folder only when it succeeds; otherwise
  // it stays null.
  if (which) FindUserFolder(*which, ifMissing, folder, status);
  return folder;
}

bool _QkURLIsProtectedDirectory(QkURLRef url) {
  FileStatus item;
  // Looks at the item itself, not at what it links to. A link in the place of Music is therefore
  // not protected, but the folder at its end is.
  if (!url || !url->isFileURL() || Files::Status(*url->path(), item) != kNoError ||
      item.kind != ItemKind::Folder)
    return false;
  const UserFolders folders;
  for (int i = 0; i <= static_cast<int>(kLastUserFolder); ++i) {
    const TRef<ZvString*> path = folders.path(static_cast<UserFolder>(i));
    FileStatus status;
    if (path && Files::TargetStatus(*path, status) == kNoError && status.IsSameItem(item))
      return true;
  }
  return false;
}
