#include "Storage/StoreDraft.h"

#include "Storage/StoreContent.h"
#include "Storage/WaitingForOthers.h"
#include "foundation/StoreNames.h"
#include "platform/FolderChanges.h"

namespace {

StoreContent ContentOf(const Files::Place& place) {
  OpenFile file;
  if (OpenRegularFile(place, Files::Access::Read, Files::Lock::None, file) != kNoError)
    return StoreContent::Unreadable;
  TPropertyRecords records;
  StoreFileVersion version;
  return ReadStoreContent(file.descriptor(), records, version);
}

}  // namespace

TStoreDraft::~TStoreDraft() {
  const Files::Place place(fFolder, kStoreDraftName);
  if (fFile && !fIsKept && Files::IsStillAt(place, fFile.descriptor())) Files::Remove(place);
}

ErrorNumber TStoreDraft::Create(int folder) {
  fFolder = folder;
  const Files::Place place(folder, kStoreDraftName);
  return WaitForOthers([&] {
    const ErrorNumber error = CreateLocked(place);
    return error == kEEXIST ? ClearAway(place) : error;
  });
}

ErrorNumber TStoreDraft::CreateLocked(const Files::Place& place) {
  Files::OpenHow how{.access = Files::Access::ReadWrite,
                     .creation = Files::Creation::New,
                     .lock = Files::Lock::Exclusive,
                     .permissions = 0644};
  OpenFile file;
  ErrorNumber error = Files::Open(place, how, file);
  FileStatus status;
  if (error != kNoError && error != kEEXIST && error != kEAGAIN &&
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
      OpenRegularFile(place, Files::Access::Read, Files::Lock::Exclusive, leftover);
  if (error == kENOENT) return kEAGAIN;
  if (error != kNoError) return error;
  if (!Files::IsStillAt(place, leftover.descriptor())) return kEAGAIN;

  // Who wrote it may have been killed while he overwrote the store file in place.
  const Files::Place store(fFolder, kStoreFileName);
  const bool isNeeded =
      ContentOf(store) == StoreContent::Damaged && ContentOf(place) == StoreContent::Sound;
  const ErrorNumber refused = isNeeded ? Files::Rename(place, store) : Files::Remove(place);
  return refused ? refused : kEAGAIN;
}

ErrorNumber TStoreDraft::BecomeStoreFile() {
  return Files::Rename(Files::Place(fFolder, kStoreDraftName),
                       Files::Place(fFolder, kStoreFileName));
}
