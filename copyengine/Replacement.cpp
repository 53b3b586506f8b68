/*
 * Begin checks that the old item may go and chooses between two ways, which the later steps
 * follow. With a draft, the old item is untouched until Commit renames the new one over it.
 * Otherwise the old one is moved aside at once, the new one is made under the real name, and
 * Commit deletes the old one. The new item is made under NameOfNew and synced before Commit.
 * fIsOver tells the destructor whether an old item that was moved aside still has to go back.
 */
#include "copyengine/Replacement.h"

#include <random>

#include "copyengine/TrashName.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemRemover.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/UserLocks.h"
#include "platform/volumes/Mounts.h"
#include "tamsket/Status.h"

namespace {

std::string NewDraftName() {
  std::random_device source;
  // The cast comes before the shift, as a 32-bit number cannot be shifted by 32.
  return ".tamsket-" + std::to_string(uint64_t{source()} << 32 | source());
}

// Some volumes give an item another number now and then.
bool IsStill(const FileStatus& old, const FileStatus& now) {
  if (now.IsSameItem(old)) return true;
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(now);
  return mount && !mount->keepsIdentities() && now.kind == old.kind;
}

}  // namespace

ErrorNumber Replacement::Begin(int folder, const std::string& name, ItemKind kindOfNew,
                               std::unique_ptr<Replacement>& replacement) {
  const Files::Place place(folder, name);
  FileStatus old;
  if (const ErrorNumber error = Files::Status(place, old)) return error;
  if (old.isMountPoint) return kEBUSY;
  if (old.isImmutable || old.isAppendOnly) return kEPERM;
  if (const ErrorNumber error = Files::CheckMayTake(place)) return error;

  // A rename puts a file or link over another in one step, but no file over a folder, and no
  // folder over one that has something in it.
  const bool usesDraft = kindOfNew != ItemKind::Folder && old.kind != ItemKind::Folder;
  std::unique_ptr<Replacement> begun(new Replacement(folder, name, old, usesDraft));
  if (usesDraft) {
    begun->fOtherName = NewDraftName();
  } else if (const ErrorNumber error = begun->MoveAside()) {
    return error;
  }
  replacement = std::move(begun);
  return kNoError;
}

ErrorNumber Replacement::MoveAside() {
  const TString name = ZvString::withFileName(fName);
  ErrorNumber error = kEEXIST;
  // A name that is taken gives EEXIST, and the next try makes one from the time as it is then.
  while (error == kEEXIST) {
    const auto now = std::chrono::system_clock::now();
    fOtherName = NameWithTime(name, FileSuffix(name), now).Str();
    if (fOtherName.empty()) fOtherName = NameWithTime(name, /*suffix=*/TString(), now).Str();
    error = Files::RenameWithoutReplacing({fFolder, fName}, {fFolder, fOtherName});
  }
  // After a failure the old item still has its own name, so the destructor has nothing to bring
  // back.
  fIsOver = error != kNoError;
  return error;
}

Replacement::~Replacement() {
  // When the name is taken again, the old item stays where users see it.
  if (!fIsOver && !fUsesDraft)
    Files::RenameWithoutReplacing({fFolder, fOtherName}, {fFolder, fName});
}

ErrorNumber Replacement::SyncNew(int item) const {
  OpenFile linked;
  if (item < 0) {
    // A symlink is refused here and has no data to wait for. A hard link leads to a regular file,
    // which is synced like any other.
    const ErrorNumber error = Files::OpenRegularFile({fFolder, NameOfNew()}, Files::Access::Read,
                                                     Files::Links::RefuseLast, linked);
    return error ? kNoError : SyncNew(linked.descriptor());
  }
  // Without a draft the new item may be a folder, and syncing that alone would leave out what is
  // in it.
  const ErrorNumber error = fUsesDraft ? Files::Sync(item) : Files::SyncVolume(item);
  return error == kEINVAL || error == kENOTSUP ? Files::SyncVolume(item) : error;
}

int32_t Replacement::Commit() {
  if (!fUsesDraft) {
    // Set before the removal, as a tree that is partly gone must not be brought back.
    fIsOver = true;
    const int32_t status = ItemRemover().RemoveTree({fFolder, fOtherName}, {.forceUnlink = true});
    return status == 0 || status == kStatusNotFound ? 0 : kStatusNotDeleted;
  }
  // Somebody may have put another item there meanwhile.
  FileStatus now;
  ErrorNumber error = Files::Status({fFolder, fName}, now);
  if (error == kENOENT) {
    error = Files::RenameWithoutReplacing({fFolder, fOtherName}, {fFolder, fName});
  } else if (error == kNoError) {
    // An item that somebody else has put there is not overwritten: the caller gets EEXIST, and the
    // draft keeps its name.
    error = IsStill(fOld, now) ? Files::Rename({fFolder, fOtherName}, {fFolder, fName}) : kEEXIST;
  }
  fIsOver = error == kNoError;
  return TranslatePOSIXError(error, fName.c_str());
}
