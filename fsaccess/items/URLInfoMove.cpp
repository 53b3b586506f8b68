// Moving and renaming.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/CopiedItems.h"
#include "platform/files/FileCopy.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"

namespace {

// A path to the folder around a place. The dot makes it the folder itself, not a symlink to it.
std::string FolderOf(const Files::Place& place) {
  if (place.isInFolder()) return Files::DescriptorPath(place.folder()) + "/.";
  const std::string path = place.path();
  return path.substr(0, path.rfind('/') + 1) + ".";
}

// For a folder that cannot be opened. syncfs takes any descriptor on the volume.
ErrorNumber SyncVolumeOfItem(const Files::Place& place) {
  using namespace Files;
  OpenFile item;
  if (OpenFolder(place, Links::RefuseLast, item) != kNoError &&
      OpenRegularFile(place, Access::Read, Links::RefuseLast, item) != kNoError)
    return kEACCES;
  return SyncVolume(item.descriptor());
}

// syncfs also waits for all that others have written to the volume, so a single file gets fsync.
// For a tree one syncfs is cheaper than an fsync of each item. The folder gets fsync in both cases,
// because syncfs does not reach a FUSE server.
ErrorNumber SyncCopy(const Files::Place& place) {
  using namespace Files;
  OpenFile folder;
  if (OpenFolder(FolderOf(place), Links::Follow, folder) != kNoError)
    return SyncVolumeOfItem(place);
  OpenFile file;
  const bool isFile = OpenRegularFile(place, Access::Read, Links::RefuseLast, file) == kNoError;
  ErrorNumber error = isFile ? Sync(file.descriptor()) : SyncVolume(folder.descriptor());
  if (error == kNoError) error = Sync(folder.descriptor());
  const bool hasNoFsync = error == kEINVAL || error == kENOTSUP;
  return hasNoFsync ? SyncVolume(folder.descriptor()) : error;
}

// The source goes last, when the whole copy is on the disk. If it stays, so does the copy.
ErrorNumber MoveToOtherVolume(const Files::Place& from, const Files::Place& to) {
  FileStatus source;
  if (const ErrorNumber error = Files::Status(from, source)) return error;
  if (source.isMountPoint) return kEBUSY;
  if (source.isImmutable || source.isAppendOnly) return kEPERM;

  CopiedItems copied;
  if (const ErrorNumber error = Files::CopyTree(from, to, &copied)) return error;
  if (const ErrorNumber error = SyncCopy(to)) return error;
  ItemRemover remover(&copied);
  const int32_t status = remover.RemoveTree(from, {.clearLocks = true, .forceUnlink = true});
  return status == 0 ? kNoError : remover.FirstError();
}

ErrorNumber MoveWithoutReplacing(const Files::Place& from, const Files::Place& to) {
  const ErrorNumber error = Files::RenameWithoutReplacing(from, to);
  return error == kEXDEV ? MoveToOtherVolume(from, to) : error;
}

}  // namespace

int32_t TQkURLInfo::MoveAndRenameTo(const Ptr& folder, const TString* newName, Ptr& out) const {
  const TString from = Path();
  if (from.IsEmpty() || !folder || !folder->PathAsCStr()) return kStatusNoPath;
  const TString name = newName ? *newName : Name();
  const TString to = ChildPath(folder->Path(), name);
  if (to.IsEmpty() || to.Utf8().size() > kQkPathLimit) return kStatusBadName;
  if (!FitsPathLimit(to)) return TranslatePOSIXError(kENAMETOOLONG, PathAsCStr());

  ReachedItem item;
  OpenFile held;
  if (const int32_t status = Reach(item)) return status;
  if (const int32_t status = folder->ReachAsFolder(held)) return status;
  const ErrorNumber error =
      from == to ? kNoError : MoveWithoutReplacing(item.place(), {held.descriptor(), name.Str()});
  if (error) return TranslatePOSIXError(error, PathAsCStr());
  if (!out) out = std::make_shared<TQkURLInfo>();
  const TRef<ZvURL*> url = ZvURL::fileURL(to.Held(), false);
  return out->Initialize(folder->Route().below(), url.get(), /*fetch=*/true, /*full=*/true);
}

ErrorNumber TQkURLInfo::RenameWithoutReplacing(const TString& from, const TString& to) {
  if (from == to) return kNoError;
  if (!FitsPathLimit(to)) return kENAMETOOLONG;
  return MoveWithoutReplacing(*from.Held(), *to.Held());
}
