/*
 * Copies one regular file to a free place, either with its data shared between both files or with
 * the data copied. Both ways run through one routine and differ only in the function that fills
 * the new file. It opens the source, creates the copy, fills it, adds the metadata and closes it.
 * After the creation the first error is carried along to the end, where the unfinished copy is
 * removed.
 */
#include "platform/files/FileCopy.h"

#include "platform/files/FileData.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/MetadataCopy.h"

namespace Files {
namespace {

using DataCopier = ErrorNumber (*)(int from, int to);

ErrorNumber CopyFileWith(DataCopier copyData, const Place& from, const Place& to,
                         Ownership ownership, Fidelity fidelity) {
  OpenFile source;
  if (const ErrorNumber error = OpenRegularFile(from, Access::Read, Links::RefuseLast, source))
    return error;
  FileStatus status;
  if (const ErrorNumber error = Status(source.descriptor(), status)) return error;

  OpenFile copy;
  if (const ErrorNumber error =
          Open(to, {.access = Access::Write, .creation = Creation::New}, copy))
    return error;
  // Identifies the new file, so that the cleanup below removes the name only while it still leads
  // to this file.
  FileStatus made;
  ErrorNumber error = Status(copy.descriptor(), made);
  if (error == kNoError && fidelity != Fidelity::Ordinary)
    error = DropInheritedAccessLists(copy.descriptor(), ItemKind::File);
  if (error == kNoError) error = copyData(source.descriptor(), copy.descriptor());
  // Comes after the data, since writing would change the modification date again.
  if (error == kNoError)
    error = CopyMetadata(source.descriptor(), copy.descriptor(), status, ownership, fidelity);
  if (error == kNoError && fidelity == Fidelity::Move)
    error = SyncIfServed(copy.descriptor(), made);
  // Some volumes say only now that the data did not arrive.
  if (const ErrorNumber late = copy.close(); error == kNoError) error = late;
  FileStatus atPlace;
  if (error != kNoError && Status(to, atPlace) == kNoError && atPlace.IsSameItem(made))
    Remove(to, UserLock::Ignore);  // it may bear the lock of its source already
  return error;
}

}  // namespace

ErrorNumber CloneFile(const Place& from, const Place& to, Ownership ownership, Fidelity fidelity) {
  return CopyFileWith(ShareData, from, to, ownership, fidelity);
}

ErrorNumber CopyFile(const Place& from, const Place& to, Ownership ownership, Fidelity fidelity) {
  return CopyFileWith(CopyData, from, to, ownership, fidelity);
}

}  // namespace Files
