#include "Storage/StoreDraft.h"

#include "Storage/WaitingForOthers.h"
#include "foundation/StoreNames.h"
#include "platform/files/FolderChanges.h"

namespace {

// Whether an error of opening says that no draft is there which this user could ever read.
bool IsNoDraft(ErrorNumber error) {
  return error == kENOENT || error == kEISDIR || error == kEINVAL || error == kELOOP ||
         error == kEACCES || error == kEPERM;
}

// What a change of the draft's name means to TStoreDraft::Create. A sticky folder refuses with
// EPERM.
ErrorNumber AfterClearing(ErrorNumber error) {
  if (error == kNoError || error == kENOENT) return kEAGAIN;
  return error == kEPERM || error == kEISDIR ? kEEXIST : error;
}

}  // namespace

TStoreDraft::~TStoreDraft() {
  const Files::Place place(fFolder, kStoreDraftName);
  if (fFile && !fIsKept && Files::IsStillAt(place, fFile.descriptor())) Files::Remove(place);
}

ErrorNumber TStoreDraft::Create(int folder, mode_t permissions) {
  fFolder = folder;
  const Files::Place place(folder, kStoreDraftName);
  return WaitForOthers([&] {
    const ErrorNumber error = CreateLocked(place, permissions);
    return error == kEEXIST ? ClearAway(place) : error;
  });
}

ErrorNumber TStoreDraft::CreateLocked(const Files::Place& place, mode_t permissions) {
  Files::OpenHow how{.access = Files::Access::ReadWrite,
                     .creation = Files::Creation::New,
                     .lock = Files::Lock::Exclusive,
                     .permissions = permissions};
  OpenFile file;
  ErrorNumber error = Files::Open(place, how, file);
  FileStatus status;
  if (error != kNoError && error != kEEXIST && error != kEAGAIN && error != kEPERM &&
      Files::Status(place, status) == kNoError) {
    // It was made and could not be locked: some network volumes have no locks.
    how.creation = Files::Creation::Existing;
    how.lock = Files::Lock::None;
    error = Files::Open(place, how, file);
  }
  if (error != kNoError) return error;
  // Somebody may have taken it for a leftover before it was locked.
  if (!Files::IsStillAt(place, file.descriptor())) return kEAGAIN;
  fFile = std::move(file);
  return kNoError;
}

// Returns EAGAIN when the next attempt may succeed.
ErrorNumber TStoreDraft::ClearAway(const Files::Place& place) {
  OpenFile leftover;
  const ErrorNumber error =
      OpenStoreFile(place, Files::Access::Read, Files::Lock::Exclusive, leftover);
  if (error == kENOENT) return kEAGAIN;
  // A symlink, pipe, socket or device holds nobody's data.
  if (error == kEINVAL || error == kELOOP) return AfterClearing(Files::Remove(place));
  // A folder may, and the writer of a file that cannot be opened may still be at work.
  if (IsNoDraft(error)) return kEEXIST;
  if (error != kNoError) return error;
  if (!Files::IsStillAt(place, leftover.descriptor())) return kEAGAIN;
  return RemoveOrRestore(place);
}

// Who left the draft may have been killed while he overwrote the store file in place.
ErrorNumber TStoreDraft::RemoveOrRestore(const Files::Place& leftover) {
  TPropertyRecords records;
  const StoreContent draft = ReadLeftover(fFolder, records);
  if (draft == StoreContent::Unreadable) return kEIO;
  if (draft != StoreContent::Sound) return AfterClearing(Files::Remove(leftover));

  const Files::Place place(fFolder, kStoreFileName);
  OpenFile store;  // stays locked, so that nobody mends the file before it is replaced
  const ErrorNumber error = OpenStoreFile(place, Files::Access::Read, Files::Lock::None, store);
  if (error == kENOENT) return AfterClearing(Files::Remove(leftover));
  if (error != kNoError) return error;
  if (!WaitUntilAtRest(store.descriptor())) return kEAGAIN;
  StoreFileVersion version;
  const StoreContent content = ReadStoreContent(store.descriptor(), records, version);
  if (content == StoreContent::Unreadable) return kEIO;
  return AfterClearing(content == StoreContent::Damaged ? Files::Rename(leftover, place)
                                                        : Files::Remove(leftover));
}

ErrorNumber TStoreDraft::BecomeStoreFile() {
  const Files::Place place(fFolder, kStoreDraftName);
  // Of two flushes that remove the same symlink, the slower one may hit the other's new draft.
  if (!Files::IsStillAt(place, fFile.descriptor())) return kEAGAIN;
  return Files::Rename(place, Files::Place(fFolder, kStoreFileName));
}

StoreContent TStoreDraft::ReadLeftover(int folder, TPropertyRecords& records) {
  OpenFile draft;
  const ErrorNumber error = OpenStoreFile(Files::Place(folder, kStoreDraftName),
                                          Files::Access::Read, Files::Lock::None, draft);
  if (error) return IsNoDraft(error) ? StoreContent::Foreign : StoreContent::Unreadable;
  TPropertyRecords found;
  StoreFileVersion version;
  const StoreContent content = ReadStoreContent(draft.descriptor(), found, version);
  if (content == StoreContent::Sound) records = std::move(found);
  return content;
}

void TStoreDraft::EmptyLeftover(int folder) {
  const Files::Place place(folder, kStoreDraftName);
  OpenFile draft;
  if (OpenStoreFile(place, Files::Access::ReadWrite, Files::Lock::Exclusive, draft)) return;
  // Somebody may have given this name to a file that has another.
  FileStatus status;
  if (Files::Status(draft.descriptor(), status) || status.links != 1) return;
  TPropertyRecords records;
  StoreFileVersion version;
  if (ReadStoreContent(draft.descriptor(), records, version) == StoreContent::Sound)
    Files::SetSize(draft.descriptor(), 0);
}
