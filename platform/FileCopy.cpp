/*
 * Copies a file or a whole tree, and takes away what a failed copy has left. Files go through
 * CopyFileWith, which is given a function for the data and then lets CopyMetadata carry over
 * attributes, security and dates. TreeCopier chooses by the kind of item and calls itself for what
 * is in a folder. Contents come before metadata, since permissions and dates set earlier would
 * hinder or spoil the writing. An error goes up through the recursion, and each folder on its way
 * removes its own copy.
 */
#include "platform/FileCopy.h"

#include <sys/stat.h>

#include <optional>

#include "platform/CopiedItems.h"
#include "platform/FileAttributes.h"
#include "platform/FileCalls.h"
#include "platform/FileData.h"
#include "platform/FileSecurity.h"
#include "platform/FileStatus.h"
#include "platform/FolderChanges.h"
#include "platform/FolderReader.h"
#include "platform/ItemAttributes.h"
#include "platform/RawAttributes.h"

namespace Files {
namespace {

// The record that the library keeps with an item, see RawAttributes.h.
enum class ItemRecord { Leave, Take };

// Takes over names that begin with "user." and the default access list, and skips the rest. The
// error of a single attribute is passed over, unless its name ends with kResourceForkName: there a
// failed read or write ends the copy.
ErrorNumber CopyAttributes(int from, int to, ItemRecord record) {
  std::vector<std::string> names;
  // A volume without attributes has none to lose.
  if (ListRawAttributes(from, names) != kNoError) return kNoError;
  for (const std::string& name : names) {
    if (!name.starts_with("user.") && name != kDefaultAccessListName) continue;
    if (name == kItemRecordName && record == ItemRecord::Leave) continue;
    std::vector<uint8_t> value;
    ErrorNumber error = ReadRawAttribute(from, name.c_str(), value);
    if (error == kNoError) error = WriteRawAttribute(to, name.c_str(), value);
    if (error != kNoError && name.ends_with(kResourceForkName)) return error;
  }
  return kNoError;
}

// Everything but the contents. The dates come last, because all other changes touch them.
ErrorNumber CopyMetadata(int from, int to, const FileStatus& status, Ownership ownership,
                         ItemRecord record) {
  // Attributes go before permissions: Linux asks for write permission on the file itself when a
  // "user." attribute is set, even through an open descriptor. A copy that already had mode 0444
  // would refuse them to an ordinary user.
  if (const ErrorNumber error = CopyAttributes(from, to, record)) return error;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  if (const ErrorNumber error = ReadSecurity(from, *security)) return error;
  if (ownership == Ownership::New) {
    security->clearOwner();
    security->clearGroup();
  } else if (ownership == Ownership::KeepOwner) {
    // The group stays only if the copy has it already. With a source of group 100 in a folder that
    // gives 50, it is cleared, and so it is when the copy's status cannot be read.
    FileStatus made;
    if (Status(to, made) != kNoError || made.group != status.group) security->clearGroup();
  }
  ApplySecurity(to, *security);
  SetTimes(to, status.accessed, status.modified);
  return kNoError;
}

using DataCopier = ErrorNumber (*)(int from, int to);

ErrorNumber CopyFileWith(DataCopier copyData, const Place& from, const Place& to,
                         Ownership ownership, ItemRecord record) {
  OpenFile source;
  if (const ErrorNumber error = OpenRegularFile(from, Access::Read, Links::RefuseLast, source))
    return error;
  // Taken before the data is read, because reading may move the access date that SetTimes later
  // gives to the copy.
  FileStatus status;
  if (const ErrorNumber error = Status(source.descriptor(), status)) return error;

  OpenFile copy;
  if (const ErrorNumber error =
          Open(to, {.access = Access::Write, .creation = Creation::New}, copy))
    return error;
  FileStatus made;
  ErrorNumber error = Status(copy.descriptor(), made);
  if (error == kNoError) error = copyData(source.descriptor(), copy.descriptor());
  if (error == kNoError)
    error = CopyMetadata(source.descriptor(), copy.descriptor(), status, ownership, record);
  // Some volumes say only now that the data did not arrive.
  if (const ErrorNumber late = copy.close(); error == kNoError) error = late;
  // The copy is removed only if the item at the place is still the one made here. Another may have
  // been put there since.
  FileStatus atPlace;
  if (error != kNoError && Status(to, atPlace) == kNoError && atPlace.IsSameItem(made))
    Remove(to, UserLock::Ignore);  // it may bear the lock of its source already
  return error;
}

// Removes a folder that this copy has made, with what is in it. Some folders inside may already
// have permissions that forbid it.
void RemoveCopy(const Place& place, int folder) {
  fchmod(folder, S_IRWXU);
  std::vector<FolderEntry> entries;
  ReadFolder(folder, entries);
  for (const FolderEntry& entry : entries) {
    const Place child(folder, entry.name);
    OpenFile childFolder;
    FileStatus status;
    // What is mounted here does not belong to the copy, so it is left alone.
    if (Status(child, status) != kNoError || status.isMountPoint) continue;
    if (OpenFolder(child, Links::RefuseLast, childFolder) == kNoError) {
      WriteItemMarks(child, status, {});  // the lock of its source
      RemoveCopy(child, childFolder.descriptor());
    } else {
      Remove(child, UserLock::Ignore);
    }
  }
  if (IsStillAt(place, folder)) RemoveFolder(place);
}

// Good for one tree only, because fRootOfCopy keeps the first folder made.
class TreeCopier {
 public:
  explicit TreeCopier(CopiedItems* copied) : fCopied(copied) {}

  ErrorNumber Copy(const Place& from, const Place& to) {
    FileStatus status;
    if (const ErrorNumber error = Status(from, status)) return error;
    // Added before the copy is made, so after an error the list may hold items that have no copy.
    if (fCopied) fCopied->add(status);  // as it was before its data was read
    if (status.kind == ItemKind::Folder) return CopyFolder(from, to, status);
    if (status.kind == ItemKind::File) {
      return CopyFileWith(CopyData, from, to, Ownership::Keep, ItemRecord::Take);
    }
    if (const ErrorNumber error = CopySpecial(from, to, status)) return error;
    SetOwner(to, status.owner, status.group);
    SetTimes(to, status.accessed, status.modified);
    return kNoError;
  }

 private:
  static ErrorNumber CopySpecial(const Place& from, const Place& to, const FileStatus& status) {
    if (status.kind == ItemKind::Pipe) return MakePipe(to, status.permissions);
    if (status.kind == ItemKind::Socket) return MakeSocket(to, status.permissions);
    if (status.kind != ItemKind::Link) return kENOTSUP;
    std::string target;
    const ErrorNumber error = ReadLink(from, target);
    return error ? error : MakeLink(to, target);
  }

  ErrorNumber CopyFolder(const Place& from, const Place& to, const FileStatus& status) {
    OpenFile source;
    if (const ErrorNumber error = OpenFolder(from, Links::RefuseLast, source)) return error;
    // Only the owner may enter while it fills. The source's own mode would not do yet: with 0555
    // an ordinary user could make nothing inside.
    if (const ErrorNumber error = MakeFolder(to, S_IRWXU)) return error;
    OpenFile copy;
    if (const ErrorNumber error = OpenFolder(to, Links::RefuseLast, copy)) {
      RemoveFolder(to);
      return error;
    }
    ErrorNumber error = CopyContents(source.descriptor(), copy.descriptor(), status);
    if (error == kNoError)
      error = CopyMetadata(source.descriptor(), copy.descriptor(), status, Ownership::Keep,
                           ItemRecord::Take);
    if (error != kNoError) RemoveCopy(to, copy.descriptor());
    return error;
  }

  ErrorNumber CopyContents(int from, int to, const FileStatus& folder) {
    // The first folder to get here is the top of the copy, and it exists before any folder is
    // listed. Copying /a to /a/x therefore finds x in the list of /a, and the comparison below
    // stops what would otherwise go ever deeper.
    if (!fRootOfCopy) {
      if (const ErrorNumber error = Status(to, fRootOfCopy.emplace())) return error;
    }
    std::vector<FolderEntry> entries;
    if (const ErrorNumber error = ReadFolder(from, entries)) return error;
    for (const FolderEntry& entry : entries) {
      const Place child(from, entry.name);
      FileStatus status;
      if (const ErrorNumber error = Status(child, status)) return error;
      if (status.mount != folder.mount) return kEXDEV;
      if (status.IsSameItem(*fRootOfCopy)) return kEINVAL;  // a folder copied into itself
      if (const ErrorNumber error = Copy(child, Place(to, entry.name))) return error;
    }
    return kNoError;
  }

  CopiedItems* const fCopied;
  std::optional<FileStatus> fRootOfCopy;
};

}  // namespace

// Does not fall back on CopyFile: if the data cannot be shared, the new file is removed and the
// caller gets the error.
ErrorNumber CloneFile(const Place& from, const Place& to, Ownership ownership) {
  return CopyFileWith(ShareData, from, to, ownership, ItemRecord::Leave);
}

ErrorNumber CopyFile(const Place& from, const Place& to, Ownership ownership) {
  return CopyFileWith(CopyData, from, to, ownership, ItemRecord::Leave);
}

ErrorNumber CopyTree(const Place& from, const Place& to, CopiedItems* copied) {
  return TreeCopier(copied).Copy(from, to);
}

}  // namespace Files
