#include "platform/files/FolderChanges.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <mutex>

#include "platform/files/FileCalls.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/UserLocks.h"
#include "platform/items/ItemReference.h"

namespace Files {

namespace {

// Makes the call unless a lock forbids it.
template <class Call>
ErrorNumber Adding(const Place& place, Call call) {
  const ErrorNumber error = CheckMayAdd(place);
  return error ? error : Done(call);
}

template <class Call>
ErrorNumber Taking(const Place& place, Call call) {
  const ErrorNumber error = CheckMayTake(place);
  return error ? error : Done(call);
}

}  // namespace

// -- Making

ErrorNumber MakeFolder(const Place& place, mode_t permissions, const QkFileSecurity* security) {
  const mode_t first = security ? S_IRWXU : permissions;
  if (const ErrorNumber error =
          Adding(place, [&] { return mkdirat(place.folder(), place.path(), first); }))
    return error;
  if (!security) return kNoError;
  OpenFile folder;
  if (const ErrorNumber error = OpenFolder(place, Links::RefuseLast, folder)) {
    RemoveFolder(place);
    return error;
  }
  ApplySecurity(folder.descriptor(), *security);
  return kNoError;
}

ErrorNumber MakeLink(const Place& place, const std::string& target) {
  const char* const text = Place(target).path();
  return Adding(place, [&] { return symlinkat(text, place.folder(), place.path()); });
}

ErrorNumber MakePipe(const Place& place, mode_t permissions) {
  return Adding(place, [&] { return mkfifoat(place.folder(), place.path(), permissions); });
}

ErrorNumber MakeSocket(const Place& place, mode_t permissions) {
  return Adding(place,
                [&] { return mknodat(place.folder(), place.path(), S_IFSOCK | permissions, 0); });
}

ErrorNumber MakeHardLink(const Place& item, const Place& place) {
  return Adding(
      place, [&] { return linkat(item.folder(), item.path(), place.folder(), place.path(), 0); });
}

ErrorNumber ReadLink(const Place& place, std::string& target) {
  std::string text(256, 0);
  while (true) {
    const ssize_t length = Repeated(
        [&] { return readlinkat(place.folder(), place.path(), text.data(), text.size()); });
    if (length < 0) return LastErrorNumber();
    if (static_cast<size_t>(length) < text.size()) {
      text.resize(static_cast<size_t>(length));
      target = std::move(text);
      return kNoError;
    }
    text.resize(text.size() * 4);  // it may have been cut off
  }
}

// -- Renaming

namespace {

ErrorNumber RenameWith(const Place& from, const Place& to, unsigned flags) {
  if (const ErrorNumber error = CheckMayAdd(to)) return error;
  return Taking(
      from, [&] { return renameat2(from.folder(), from.path(), to.folder(), to.path(), flags); });
}

// Whether both places are one entry of one folder, spelled in two ways. Hard links of a file are
// entries of their own, and renaming one to the other would leave both.
bool IsOneEntry(const Place& a, const Place& b) {
  FileStatus first;
  FileStatus second;
  return Status(a, first) == kNoError && Status(b, second) == kNoError &&
         first.IsSameItem(second) && (first.links == 1 || first.kind == ItemKind::Folder);
}

// For volumes that cannot rename without replacing. A link never replaces anything; only a folder
// must be moved on the strength of a look.
ErrorNumber RenameByLinking(const Place& from, const Place& to) {
  FileStatus status;
  if (const ErrorNumber error = Status(from, status)) return error;
  if (status.kind != ItemKind::Folder) {
    const ErrorNumber error = MakeHardLink(from, to);
    if (error == kNoError) {
      // Somebody may have saved another file under the old name, or removed it, in the meantime.
      FileStatus atOldPlace;
      if (Status(from, atOldPlace) != kNoError || !atOldPlace.IsSameItem(status)) return kNoError;
      const ErrorNumber failure = Remove(from);
      if (failure && failure != kENOENT) {
        Remove(to);
        return failure;
      }
      return kNoError;
    }
    if (error != kEPERM && error != kENOTSUP) return error;
  }
  // Only one thread of this process at a time, so that none renames to a place that another has
  // just found free.
  static std::mutex looking;
  const std::lock_guard guard(looking);
  const ErrorNumber found = Status(to, status);
  if (found == kENOENT) return Rename(from, to);
  return found == kNoError ? kEEXIST : found;
}

}  // namespace

ErrorNumber Rename(const Place& from, const Place& to) {
  FileStatus replaced;
  if (Status(to, replaced) == kNoError && CheckMayTake(to) != kNoError) return kEPERM;
  const ErrorNumber error = RenameWith(from, to, 0);
  if (error == kNoError) ItemReference::noteMove(to);
  return error;
}

ErrorNumber RenameWithoutReplacing(const Place& from, const Place& to) {
  ErrorNumber error = RenameWith(from, to, RENAME_NOREPLACE);
  if (error == kEEXIST && IsOneEntry(from, to)) return Rename(from, to);
  // Also the answer to moving a folder into itself, which linking refuses again.
  if (error == kEINVAL) error = RenameByLinking(from, to);
  if (error == kNoError) ItemReference::noteMove(to);
  return error;
}

// -- Removing

ErrorNumber Remove(const Place& place, UserLock lock) {
  const ErrorNumber error =
      lock == UserLock::Ignore ? CheckFolderMayLose(place) : CheckMayTake(place);
  return error ? error : Done([&] { return unlinkat(place.folder(), place.path(), 0); });
}

ErrorNumber RemoveFolder(const Place& place) {
  return Taking(place, [&] { return unlinkat(place.folder(), place.path(), AT_REMOVEDIR); });
}

}  // namespace Files
