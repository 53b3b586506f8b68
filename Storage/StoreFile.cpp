#include "Storage/StoreFile.h"

#include "Storage/StoreContent.h"
#include "platform/FolderChanges.h"

namespace {

// Whoever overwrites a store file in place has a draft beside it. When he was killed, that is
// whole.
bool ReadDraft(int folder, TPropertyRecords& records) {
  OpenFile draft;
  if (OpenRegularFile(Files::Place(folder, kStoreDraftName), Files::Access::Read, Files::Lock::None,
                      draft) != kNoError)
    return false;
  TPropertyRecords found;
  StoreFileVersion version;
  if (ReadStoreContent(draft.descriptor(), found, version) != StoreContent::Sound) return false;
  records = std::move(found);
  return true;
}

}  // namespace

TStoreFile::TStoreFile(const TString& folderPath) : fFolderPath(folderPath) {
  FileStatus status;
  if (Files::TargetStatus(*fFolderPath.Held(), status) == kNoError) fFolder = status;
}

std::optional<TStoreFile> TStoreFile::MovedTo(const TString& folderPath) const {
  const TStoreFile moved(folderPath);
  if (fFolder && moved.fFolder && fFolder->IsSameItem(*moved.fFolder)) return moved;
  return std::nullopt;
}

ErrorNumber TStoreFile::OpenFolder(OpenFile& folder) const {
  const ErrorNumber opened = Files::OpenFolder(*fFolderPath.Held(), Files::Links::Follow, folder);
  if (opened != kNoError) return opened == kENOTDIR ? kENOENT : opened;
  FileStatus status;
  if (const ErrorNumber error = Files::Status(folder.descriptor(), status)) return error;
  return !fFolder || fFolder->IsSameItem(status) ? kNoError : kENOENT;
}

bool TStoreFile::Read(TPropertyInfoList& list, std::optional<FileTime> newerThan) const {
  OpenFile folder;
  if (OpenFolder(folder) != kNoError) return !newerThan;
  const Files::Place place(folder.descriptor(), kStoreFileName);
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
    if (isRestored || content == StoreContent::Unreadable) version = {};
  }
  list.Agree(std::move(records), version);
  return true;
}
