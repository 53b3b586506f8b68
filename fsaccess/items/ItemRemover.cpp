#include "fsaccess/items/ItemRemover.h"

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemLocks.h"
#include "fsaccess/items/SystemState.h"
#include "platform/files/CopiedItems.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/Processes.h"
#include "platform/items/ItemTypes.h"
#include "tamsket/Status.h"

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
  return Files::IsItemName(name) ? Remove(place, name, depth, options) : Note(kEINVAL);
}

int32_t ItemRemover::Remove(const Files::Place& place, const std::string& name, Depth depth,
                            Options options) {
  if (fPath.isTooDeep()) return Refuse(kENAMETOOLONG);
  FileStatus status;
  ItemFacts facts;
  if (const ErrorNumber error = Files::Status(place, status)) return Note(error);
  if (const ErrorNumber error = fReader.read(place, status, kStatusFacts | kAttributeFacts, facts))
    return Note(error);
  if (status.isMountPoint) return depth == Depth::Tree ? Refuse(kEBUSY) : Note(kEBUSY);
  if (fOnly && !fOnly->has(fPath, status)) return Refuse(kEBUSY);

  if (depth == Depth::Tree) {
    const TRef<ZvString*> text = ZvString::withFileName(name);
    if (IsApplication(*text, facts) && IsApplicationRunning(place)) return Refuse(kEBUSY);
    if (!options.stopAtFailure && IsPackage(*text, facts))
      options = {.clearLocks = true, .forceUnlink = true};
  }

  // A file's other hard links share its locks, so the user's are passed by and not lifted. The
  // machine's own leave no choice.
  const bool mustLift =
      status.kind == ItemKind::Folder || status.isImmutable || status.isAppendOnly;
  const auto userLock = options.clearLocks ? Files::UserLock::Ignore : Files::UserLock::Respect;
  StLocksLifted locks(place, options.clearLocks && mustLift ? ImmutableAndAppendFlags::Of(facts)
                                                            : ImmutableAndAppendFlags());
  if (locks.Status() != 0) return Note(kEIO);

  ErrorNumber error;
  if (status.kind == ItemKind::Folder) {
    if (depth == Depth::Tree && !RemoveContents(place, status, options)) return kStatusNotDeleted;
    error = Files::RemoveFolder(place);
  } else if (options.forceUnlink || name == SystemState::GetPropertyStoreName().Utf8()) {
    error = Files::Remove(place, userLock);
  } else {
    error = Files::RemoveUnlessOpen(place, userLock, fOpenFiles);
  }
  if (error == kNoError) locks.ItemIsGone();
  return Note(error);
}

// True also when the folder cannot be read: removing it then tells why it cannot go.
bool ItemRemover::RemoveContents(const Files::Place& place, const FileStatus& status,
                                 Options options) {
  OpenFile folder;
  FileStatus opened;
  std::vector<FolderEntry> entries;
  if (Files::OpenFolder(place, Files::Links::RefuseLast, folder) != kNoError ||
      Files::Status(folder.descriptor(), opened) != kNoError || !opened.IsSameItem(status) ||
      opened.isMountPoint || Files::ReadFolder(folder.descriptor(), entries) != kNoError)
    return true;

  bool areAllGone = true;
  for (const FolderEntry& entry : entries) {
    const TreePath::Step step(fPath, entry.name);
    const int32_t result =
        Remove({folder.descriptor(), entry.name}, entry.name, Depth::Tree, options);
    if (result == 0 || result == kStatusNotFound) continue;
    areAllGone = false;
    if (options.stopAtFailure) break;
  }
  return areAllGone;
}

int32_t ItemRemover::Note(ErrorNumber error) {
  // An item that somebody else has removed is no reason for anything to stay.
  if (error != kNoError && (fFirstError == kNoError || fFirstError == kENOENT)) {
    fFirstError = error;
    fFirstItem = fPath.text();
  }
  return TranslatePOSIXError(error, nullptr);
}

int32_t ItemRemover::Refuse(ErrorNumber reason) {
  Note(reason);
  return kStatusNotDeleted;
}
