#include "Storage/StoreFile.h"

#include <chrono>

#include "Storage/StoreContent.h"
#include "platform/FolderChanges.h"

namespace {

// The clock of a volume may stand still for milliseconds, or for two seconds: whoever writes the
// file again in that time leaves the same date.
bool MayStillChangeUnnoticed(const FileTime& modified) {
  using std::chrono::duration_cast;
  using std::chrono::seconds;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return modified.seconds + 2 >= duration_cast<seconds>(now).count();
}

// Whoever overwrites a store file in place has a draft beside it. When he was killed, that is
// whole.
bool ReadDraft(int folder, TPropertyRecords& records) {
  OpenFile draft;
  if (OpenRegularFile(Files::Place(folder, TStoreFile::kDraftName), Files::Access::Read,
                      Files::Lock::None, draft) != kNoError)
    return false;
  TPropertyRecords found;
  StoreFileVersion version;
  if (ReadStoreContent(draft.descriptor(), found, version) != StoreContent::Sound) return false;
  records = std::move(found);
  return true;
}

}  // namespace

bool TStoreFile::Read(TPropertyInfoList& list, std::optional<FileTime> newerThan) {
  OpenFile folder;
  if (Files::OpenFolder(fFolderPath, Files::Links::Follow, folder) != kNoError) return !newerThan;
  const Files::Place place(folder.descriptor(), kName);
  OpenFile file;
  const ErrorNumber error = OpenRegularFile(place, Files::Access::Read, Files::Lock::None, file);
  if (newerThan) {
    FileStatus status;
    if (error != kNoError || Files::Status(file.descriptor(), status) != kNoError ||
        status.modified <= *newerThan)
      return false;
  }

  TPropertyRecords records;
  StoreFileVersion version;
  if (error == kNoError) {
    const StoreContent content = ReadStoreContent(file.descriptor(), records, version);
    if (content == StoreContent::Foreign && Files::IsStillAt(place, file.descriptor()))
      Files::Remove(place);
    const bool isRestored =
        content == StoreContent::Damaged && ReadDraft(folder.descriptor(), records);
    if (content == StoreContent::Unreadable) version = {};
    if (isRestored || MayStillChangeUnnoticed(version.modified)) version.Distrust();
  }
  FileStatus folderStatus;
  if (Files::Status(folder.descriptor(), folderStatus) == kNoError) version.SetFolder(folderStatus);
  list.Agree(std::move(records), version);
  return true;
}
