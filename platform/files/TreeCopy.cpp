// CopyTree of FileCopy.h.

#include <sys/stat.h>

#include <optional>

#include "platform/files/CopiedItems.h"
#include "platform/files/FileCopy.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/MachineLocks.h"
#include "platform/files/MetadataCopy.h"
#include "platform/files/TreePath.h"

namespace Files {
namespace {

// No call makes a folder and opens it at once, so another may have taken the name in between. One
// that holds anything is left alone: a failed copy is removed with all that is in it.
ErrorNumber MakeAndOpenFolder(const Place& place, OpenFile& folder) {
  if (const ErrorNumber error = MakeFolder(place, S_IRWXU)) return error;
  std::vector<FolderEntry> entries;
  // A link that has taken the name is not followed.
  ErrorNumber error = OpenFolder(place, Links::RefuseLast, folder);
  if (error == kNoError) error = ReadFolder(folder.descriptor(), entries);
  // With kEEXIST the caller returns before its own cleanup, so the foreign contents stay.
  if (error == kNoError) return entries.empty() ? kNoError : kEEXIST;
  RemoveFolder(place);
  return error;
}

// Removes a folder that this copy has made, with what is in it. Some items inside may already have
// permissions and locks that forbid it.
void RemoveCopy(const Place& place, int folder, const FileStatus& status) {
  // Through the descriptor, so it reaches the right folder even if the name now leads elsewhere.
  // The marks go by name and need the check.
  fchmod(folder, S_IRWXU);
  if (IsStillAt(place, folder)) WriteItemMarks(place, status, {});
  std::vector<FolderEntry> entries;
  ReadFolder(folder, entries);
  for (const FolderEntry& entry : entries) {
    const Place child(folder, entry.name);
    OpenFile childFolder;
    FileStatus ofChild;
    // A volume mounted in here is no part of the copy.
    if (Status(child, ofChild) != kNoError || ofChild.isMountPoint) continue;
    SetMachineLocks(child, {});
    // Opening tells the kinds apart: what does not open as a folder is removed by name.
    if (OpenFolder(child, Links::RefuseLast, childFolder) == kNoError) {
      RemoveCopy(child, childFolder.descriptor(), ofChild);
    } else {
      Remove(child, UserLock::Ignore);
    }
  }
  // Asked again, because the name may have changed hands while the folder was emptied.
  if (IsStillAt(place, folder)) RemoveFolder(place);
}

// The mode follows with the metadata, where no creation mask narrows it.
ErrorNumber MakeSpecial(const Place& from, const Place& to, ItemKind kind) {
  if (kind == ItemKind::Pipe) return MakePipe(to, S_IRUSR | S_IWUSR);
  if (kind == ItemKind::Socket) return MakeSocket(to, S_IRUSR | S_IWUSR);
  if (kind != ItemKind::Link) return kENOTSUP;
  std::string target;
  const ErrorNumber error = ReadLink(from, target);
  return error ? error : MakeLink(to, target);
}

ErrorNumber CopySpecial(const Place& from, const Place& to, const FileStatus& status) {
  if (const ErrorNumber error = MakeSpecial(from, to, status.kind)) return error;
  const ErrorNumber error = CopyMetadataOfSpecial(from, to, status);
  FileStatus atPlace;
  // No descriptor proves that this is still the item just made, so it goes only if its kind is the
  // same. After kEEXIST it is left alone.
  if (error != kNoError && error != kEEXIST && Status(to, atPlace) == kNoError &&
      atPlace.kind == status.kind)
    Remove(to);
  return error;
}

// Walks the source from the top down: Copy chooses by kind, CopyFolder makes a folder, and
// CopyContents calls Copy again for its entries. One object serves one tree, as fRootOfCopy is set
// once.
class TreeCopier {
 public:
  explicit TreeCopier(CopiedItems* copied) : fCopied(copied) {}

  ErrorNumber Copy(const Place& from, const Place& to, const FileStatus& status) {
    if (fPath.isTooDeep()) return kENAMETOOLONG;
    if (fCopied) fCopied->add(fPath.text(), status);  // as it was before its data was read
    if (status.kind == ItemKind::Folder) return CopyFolder(from, to, status);
    if (status.kind == ItemKind::File) return CopyFile(from, to, Ownership::Keep, Fidelity::Move);
    return CopySpecial(from, to, status);
  }

 private:
  ErrorNumber CopyFolder(const Place& from, const Place& to, const FileStatus& status) {
    OpenFile source;
    // Opened before anything is made, so a source that refuses leaves nothing behind.
    if (const ErrorNumber error = OpenFolder(from, Links::RefuseLast, source)) return error;
    OpenFile copy;
    if (const ErrorNumber error = MakeAndOpenFolder(to, copy)) return error;
    FileStatus made;
    ErrorNumber error = Status(copy.descriptor(), made);
    // Only the topmost folder sets this, and it must do so before CopyContents reads it.
    if (!fRootOfCopy) fRootOfCopy = made;
    // Before the contents, since new items would inherit the folder's default list in turn.
    if (error == kNoError) error = DropInheritedAccessLists(copy.descriptor(), ItemKind::Folder);
    if (error == kNoError) error = CopyContents(source.descriptor(), copy.descriptor(), status);
    // After the contents: filling a folder changes its modification time, and the source's mode
    // may forbid writing.
    if (error == kNoError)
      error = CopyMetadata(source.descriptor(), copy.descriptor(), status, Ownership::Keep,
                           Fidelity::Move);
    if (error == kNoError) error = SyncIfServed(copy.descriptor(), made);
    // Each level removes its own folder, so after an error deep inside the outer ones follow on
    // the way back.
    if (error != kNoError) RemoveCopy(to, copy.descriptor(), made);
    return error;
  }

  ErrorNumber CopyContents(int from, int to, const FileStatus& folder) {
    std::vector<FolderEntry> entries;
    if (const ErrorNumber error = ReadFolder(from, entries)) return error;
    for (const FolderEntry& entry : entries) {
      const TreePath::Step step(fPath, entry.name);
      const Place child(from, entry.name), copy(to, entry.name);
      FileStatus status;
      if (const ErrorNumber error = Status(child, status)) return error;
      // A volume mounted inside the source ends the copy instead of being left out silently.
      if (status.mount != folder.mount) return kEXDEV;
      // When "/a" is copied to "/a/b", the new "b" turns up among the entries of "/a". Without
      // this check the copy would go on copying itself.
      if (status.IsSameItem(*fRootOfCopy)) return kEINVAL;  // a folder copied into itself
      if (const ErrorNumber error = Copy(child, copy, status)) return error;
      // Last for each entry, because a locked item would take neither data nor metadata.
      if (const ErrorNumber error = CopyMachineLocks(status, copy)) return error;
    }
    return kNoError;
  }

  // Null when no record is wanted. Items are added before they are copied, so one that failed is
  // listed too.
  CopiedItems* const fCopied;
  TreePath fPath;
  // Stays empty when the tree is a single file, link, pipe or socket.
  std::optional<FileStatus> fRootOfCopy;
};

}  // namespace

ErrorNumber CopyTree(const Place& from, const Place& to, CopiedItems* copied) {
  FileStatus status;
  if (const ErrorNumber error = Status(from, status)) return error;
  return TreeCopier(copied).Copy(from, to, status);
}

}  // namespace Files
