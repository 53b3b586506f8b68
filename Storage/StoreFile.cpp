#include "Storage/StoreFile.h"

#include "Storage/StoreContent.h"
#include "Storage/StoreDraft.h"
#include "Storage/WaitingForOthers.h"
#include "platform/files/FolderChanges.h"
#include "platform/volumes/Mounts.h"

namespace {

bool IsModifiedAfter(const Files::Place& place, FileTime time) {
  OpenFile file;
  FileStatus status;
  return OpenStoreFile(place, Files::Access::Read, Files::Lock::None, file) == kNoError &&
         Files::Status(file.descriptor(), status) == kNoError && status.modified > time;
}

bool HasChangedSince(const Files::Place& place, const StoreFileVersion& version) {
  FileStatus status;
  return Files::Status(place, status) == kNoError && !version.IsSameFile(StoreFileVersion(status));
}

// Gives the best that one look finds. EAGAIN when somebody was writing, so that the next may find
// more.
ErrorNumber ReadRecords(int folder, TPropertyRecords& records, StoreFileVersion& version) {
  const Files::Place place(folder, kStoreFileName);
  OpenFile file;
  if (const ErrorNumber error = OpenStoreFile(place, Files::Access::Read, Files::Lock::None, file))
    return error;
  const bool isAtRest = WaitUntilAtRest(file.descriptor());
  const StoreContent content = ReadStoreContentAndLetGo(file, records, version);
  if (content == StoreContent::Foreign && Files::IsStillAt(place, file.descriptor()))
    Files::Remove(place);
  if (content == StoreContent::Sound || content == StoreContent::Foreign)
    return isAtRest ? kNoError : kEAGAIN;

  // Whoever overwrites a store file in place has a draft beside it. When he was killed, that is
  // whole.
  if (content == StoreContent::Damaged &&
      TStoreDraft::ReadLeftover(folder, records) == StoreContent::Sound) {
    version = {};
    return kNoError;
  }
  // Other systems take no lock, and a flush may have put the draft in the file's place by now.
  const bool isWritten = !isAtRest || HasChangedSince(place, version);
  if (content != StoreContent::Unreadable) return isWritten ? kEAGAIN : kNoError;
  version = {};
  return isWritten ? kEAGAIN : kEIO;
}

// Some volumes give an item another number or another birth time now and then. One of the two has
// to be the old one, and the birth time tells a folder only where it has kept its path.
bool IsSameFolder(const FileStatus& known, const FileStatus& now, bool hasKeptPath) {
  if (known.IsSameItem(now)) return true;
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(now);
  return mount && !mount->keepsIdentities() && known.device == now.device &&
         now.kind == ItemKind::Folder &&
         (known.inode == now.inode || (hasKeptPath && known.born && known.born == now.born));
}

}  // namespace

TStoreFile::TStoreFile(const TString& folderPath) : fFolderPath(folderPath) {
  FileStatus status;
  if (Files::TargetStatus(*fFolderPath.Held(), status) == kNoError) fFolder = status;
}

std::optional<TStoreFile> TStoreFile::MovedTo(const TString& folderPath) const {
  const TStoreFile moved(folderPath);
  if (fFolder && moved.fFolder && IsSameFolder(*fFolder, *moved.fFolder, fFolderPath == folderPath))
    return moved;
  return std::nullopt;
}

ErrorNumber TStoreFile::OpenFolder(OpenFile& folder) const {
  const ErrorNumber opened = Files::OpenFolder(*fFolderPath.Held(), Files::Links::Follow, folder);
  if (opened != kNoError) return opened == kENOTDIR ? kENOENT : opened;
  FileStatus status;
  if (const ErrorNumber error = Files::Status(folder.descriptor(), status)) return error;
  return !fFolder || IsSameFolder(*fFolder, status, /*hasKeptPath=*/true) ? kNoError : kENOENT;
}

bool TStoreFile::FolderLacks(const TString& name) const {
  OpenFile folder;
  if (OpenFolder(folder) != kNoError) return false;
  if (!Files::IsItemName(name.Utf8())) return true;
  FileStatus status;
  const ErrorNumber error = Files::Status(Files::Place(folder.descriptor(), name.Str()), status);
  return error == kENOENT || error == kENAMETOOLONG;
}

bool TStoreFile::Read(TPropertyInfoList& list, std::optional<FileTime> newerThan) const {
  OpenFile folder;
  if (OpenFolder(folder) != kNoError) return false;
  if (newerThan && !IsModifiedAfter(Files::Place(folder.descriptor(), kStoreFileName), *newerThan))
    return false;

  TPropertyRecords records;
  StoreFileVersion version;
  const ErrorNumber error =
      WaitForOthers([&] { return ReadRecords(folder.descriptor(), records, version); });
  list.Agree(std::move(records), version);
  return error == kNoError || error == kENOENT;
}

bool TStoreFile::CatchUp(TPropertyInfoList& list) const {
  OpenFile folder;
  if (OpenFolder(folder) != kNoError) return false;
  const Files::Place place(folder.descriptor(), kStoreFileName);
  OpenFile file;
  if (const ErrorNumber error = OpenStoreFile(place, Files::Access::Read, Files::Lock::None, file))
    return error == kENOENT;
  if (!HasChangedSince(place, list.Seen())) return true;

  TPropertyRecords records;
  StoreFileVersion version;
  if (!WaitUntilAtRest(file.descriptor()) ||
      ReadStoreContentAndLetGo(file, records, version) != StoreContent::Sound)
    return false;
  list.Agree(std::move(records), version);
  return true;
}
