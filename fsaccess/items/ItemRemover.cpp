#include "fsaccess/items/ItemRemover.h"

#include <algorithm>
#include <functional>

#include "foundation/StatusTranslation.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/ItemLocks.h"
#include "fsaccess/items/RemovalObserver.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/Processes.h"
#include "platform/files/RemovableItems.h"
#include "platform/items/ItemTypes.h"
#include "tamsket/Status.h"

namespace {

struct Contents {
  OpenFile folder;
  std::vector<FolderEntry> entries;
};

// These two stay out of the frames of the recursion, which may be thousands of levels deep.

// An error, too, when another folder has taken the place.
[[gnu::noinline]] ErrorNumber Open(const Files::Place& place, const FileStatus& expected,
                                   Contents& contents) {
  if (const ErrorNumber error = Files::OpenFolder(place, Files::Links::RefuseLast, contents.folder))
    return error;
  FileStatus opened;
  if (const ErrorNumber error = Files::Status(contents.folder.descriptor(), opened)) return error;
  if (!opened.IsSameItem(expected) || opened.isMountPoint) return kEBUSY;
  return Files::ReadFolder(contents.folder.descriptor(), contents.entries);
}

// A folder's store is written late, perhaps just after everything else has gone.
[[gnu::noinline]] ErrorNumber RemoveEmptied(const Files::Place& place, const FileStatus& status) {
  ErrorNumber error = Files::RemoveFolder(place);
  for (int tries = 0; error == kENOTEMPTY && tries < 3; ++tries) {
    Contents late;
    if (Open(place, status, late) != kNoError ||
        !std::ranges::all_of(late.entries, IsStoreFile, &FolderEntry::name))
      break;
    for (const FolderEntry& entry : late.entries)
      Files::Remove({late.folder.descriptor(), entry.name});
    error = Files::RemoveFolder(place);
  }
  return error;
}

}  // namespace

int32_t ItemRemover::RemoveItem(const Files::Place& place, Options options) {
  return RemoveAt(place, Depth::Item, options);
}

int32_t ItemRemover::RemoveTree(const Files::Place& place, Options options) {
  return RemoveAt(place, Depth::Tree, options);
}

int32_t ItemRemover::RemoveAt(const Files::Place& place, Depth depth, Options options) {
  // "link/." and "folder/.." are other items than they seem, and could be emptied but not removed.
  const std::string path = place.path();
  const std::string name = path.substr(path.rfind('/') + 1);
  if (!Files::IsItemName(name)) return Note(place, kEINVAL);
  const int32_t status = Remove(place, name, depth, options);
  return fIsStopped ? kStatusCancelled : status;
}

int32_t ItemRemover::Remove(const Files::Place& place, const std::string& name, Depth depth,
                            Options options) {
  fIsStopped = fIsStopped || (fObserver && fObserver->IsCancelled());
  if (fIsStopped) return kStatusCancelled;
  if (fPath.isTooDeep()) return Refuse(place, kENAMETOOLONG);
  FileStatus status;
  ItemFacts facts;
  if (const ErrorNumber error = Files::Status(place, status)) return Note(place, error);
  if (const ErrorNumber error = fReader.read(place, status, kStatusFacts | kAttributeFacts, facts))
    return Note(place, error);
  if (status.isMountPoint)
    return depth == Depth::Tree ? Refuse(place, kEBUSY) : Note(place, kEBUSY);
  if (fOnly && !fOnly->has(fPath.text(), status))
    return fOnly->isLeftOut(fPath.text()) ? kStatusNotDeleted : Refuse(place, kEBUSY);

  const bool isInSight =
      fFoldersOutOfSight == 0 && !(facts.flags & kItemIsMarkedHidden) && !name.starts_with('.');
  bool showsContents = isInSight;
  if (depth == Depth::Tree) {
    const TRef<ZvString*> text = ZvString::withFileName(name);
    if (IsApplication(*text, facts) && IsApplicationRunning(place)) return Refuse(place, kEBUSY);
    if (IsPackage(*text, facts)) {
      showsContents = false;
      if (!options.stopAtFailure) options = {.clearLocks = true, .forceUnlink = true};
    }
  }

  // A file's other hard links share its locks, so the user's are passed by and not lifted. The
  // machine's own leave no choice.
  const bool mustLift =
      status.kind == ItemKind::Folder || status.isImmutable || status.isAppendOnly;
  const auto userLock = options.clearLocks ? Files::UserLock::Ignore : Files::UserLock::Respect;
  StLocksLifted locks(place, options.clearLocks && mustLift ? ImmutableAndAppendFlags::Of(facts)
                                                            : ImmutableAndAppendFlags());
  if (locks.Status() != 0) return Note(place, kEIO);

  ErrorNumber error;
  if (status.kind == ItemKind::Folder) {
    ErrorNumber unread = kNoError;
    fFoldersOutOfSight += !showsContents;
    const bool isEmptied = depth == Depth::Item || RemoveContents(place, status, options, unread);
    fFoldersOutOfSight -= !showsContents;
    if (!isEmptied) return kStatusNotDeleted;
    const bool mayEmpty = depth == Depth::Tree && !fOnly;
    error = mayEmpty ? RemoveEmptied(place, status) : Files::RemoveFolder(place);
    if (error == kENOTEMPTY && unread != kNoError) error = unread;
  } else if (options.forceUnlink || name == kStoreFileName) {
    error = Files::Remove(place, userLock);
  } else {
    error = Files::RemoveUnlessOpen(place, userLock, fOpenFiles);
  }
  if (error == kNoError) {
    locks.ItemIsGone();
    if (fObserver) fObserver->Removed(name, isInSight);
  }
  return Note(place, error);
}

// True also when the folder cannot be read, since it may be empty.
bool ItemRemover::RemoveContents(const Files::Place& place, const FileStatus& status,
                                 Options options, ErrorNumber& unread) {
  Contents contents;
  unread = Open(place, status, contents);
  if (unread != kNoError) return true;

  // The store holds the comments of whatever stays.
  const auto store =
      std::ranges::partition(contents.entries, std::not_fn(IsStoreFile), &FolderEntry::name);
  bool areAllGone = true;
  for (auto entry = contents.entries.begin(); entry != contents.entries.end(); ++entry) {
    if (!areAllGone && (options.stopAtFailure || fIsStopped || entry >= store.begin())) break;
    const TreePath::Step step(fPath, entry->name);
    const int32_t result =
        Remove({contents.folder.descriptor(), entry->name}, entry->name, Depth::Tree, options);
    areAllGone = areAllGone && (result == 0 || result == kStatusNotFound);
  }
  return areAllGone;
}

int32_t ItemRemover::Note(const Files::Place& item, ErrorNumber error) {
  // An item that somebody else has removed is no reason for anything to stay.
  if (error != kNoError && (fFirstError == kNoError || fFirstError == kENOENT)) {
    fFirstError = error;
    fFirstItem = fPath.text();
  }
  if (error != kNoError && error != kENOENT && fObserver &&
      !fObserver->GoesOnAfter(item, fPath.text(), error))
    fIsStopped = true;
  return TranslatePOSIXError(error, nullptr);
}

int32_t ItemRemover::Refuse(const Files::Place& item, ErrorNumber reason) {
  Note(item, reason);
  return kStatusNotDeleted;
}
