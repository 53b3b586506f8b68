// Where a store's file is, and whether it is read and written.

#include <mutex>

#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "platform/items/Placeholder.h"
#include "tamsket/PropertyCodes.h"

namespace {

// A package that an application is saving has such a suffix until it takes the old one's place.
bool IsBeingSaved(TQkURLInfo& folder) {
  // A folder named Report.app.sb-1a2b, for example, has the suffix .sb-1a2b and so counts as a
  // package already.
  return FileSuffix(folder.Name()).BeginsWith(".sb-"_qk);
}

// Asks the disk, whatever the folder's record knows.
bool IsPackageOrInOne(const TQkURLInfo& folder) {
  auto item = std::make_shared<TQkURLInfo>();
  // A folder the disk cannot describe counts as lying in no package, as does one whose parent
  // cannot be had.
  if (item->Initialize(folder.CreateQkURLRef().get(), /*fetch=*/true, /*full=*/false) != kStatusOK)
    return false;
  while (item) {
    // Climbs from the folder itself: for x.app/Contents/Resources the third step finds x.app. A
    // volume ends the climb.
    if (item->IsPackage()) return true;
    if (item->IsVolume()) return false;
    if (IsBeingSaved(*item)) return true;
    TQkURLInfo::Ptr parent;
    if (item->GetParent(parent) != kStatusOK) return false;
    item = std::move(parent);
  }
  return false;
}

}  // namespace

// -- The folder

auto TBrindaPlusPropertyStore::CurrentHome() const -> std::shared_ptr<const Home> {
  // A Home is not changed once made, so the copied pointer can be used without the lock, even
  // while FolderIsNowAt puts another in its place.
  const std::lock_guard lock(fLock);
  return fHome;
}

auto TBrindaPlusPropertyStore::ParentRef() const -> Folder {
  const auto home = CurrentHome();
  return home ? home->folder : nullptr;
}

void TBrindaPlusPropertyStore::FolderIsNowAt(QkURLRef url) {
  auto home = CurrentHome();
  // Turns a file reference into the path where the folder is now. When there is none, the store
  // keeps its old home.
  const TRef<ZvURL*> pathURL = QkURLCreateFilePathURL(url);
  if (!home || !pathURL) return;
  const TString path = pathURL->path();
  // The usual case, which spares the disk.
  if (path == home->file.FolderPath()) return;
  const std::optional<TStoreFile> file = home->file.MovedTo(path);
  const auto folder = std::make_shared<TQkURLInfo>();
  if (!file || folder->Initialize(pathURL.get(), /*fetch=*/true, /*full=*/false) != kStatusOK)
    return;

  home = std::make_shared<const Home>(folder, *file);
  const std::lock_guard lock(fLock);
  // The swap leaves the old home in the local variable. That was declared before the lock, so the
  // old home is let go after the lock is released.
  fHome.swap(home);
}

bool TBrindaPlusPropertyStore::FolderLacks(const TString& name) const {
  const auto home = CurrentHome();
  // For an item named file, .file with the placeholder suffix must be missing too. Without a
  // folder nothing is certain, so the answer is false.
  return home && home->file.FolderLacks(name) &&
         home->file.FolderLacks(TString(".") + name + kPlaceholderSuffix);
}

bool TBrindaPlusPropertyStore::IsInPackage() {
  {
    const std::lock_guard lock(fLock);
    if (fIsInPackage) return *fIsInPackage;
  }
  // Outside the lock, because ParentRef takes the same lock and the climb asks the disk. Two
  // threads may both climb; the later answer stays.
  const Folder folder = ParentRef();
  const bool isInPackage = folder && IsPackageOrInOne(*folder);
  const std::lock_guard lock(fLock);
  fIsInPackage = isInPackage;
  return isInPackage;
}

bool TBrindaPlusPropertyStore::HasPersistentStore() {
  const Folder folder = ParentRef();
  if (IsInPackage() || !fIsPersistent || !folder) return false;
  // On a volume that is not local, only the folder's owner writes the store.
  if (!fIsLocal) return folder->UserIsOwner();
  // A system volume that is in no group holds the users' files too.
  return !folder->IsSystemRestrictionEffective() &&
         !(TQkURLInfo::HasUnifiedVolumeGroup() && folder->IsOnSystemVolume());
}

bool TBrindaPlusPropertyStore::IsOfFolderAt(const TString& path) const {
  const auto home = CurrentHome();
  // MovedTo serves as the test here and its result is dropped, so the store's home stays as it is.
  return home && home->file.MovedTo(path).has_value();
}

// -- The file

auto TBrindaPlusPropertyStore::HomeToRead() -> std::shared_ptr<const Home> {
  // Follows a move first, so that the file is looked for where the folder is now.
  FolderIsNowAt(fFolderReference.get());
  auto home = CurrentHome();
  // The setting for writing stores on network volumes governs reading them too; a local folder is
  // read regardless.
  const bool mayRead =
      home && (TFSVolumeInfo::ShouldWriteNetworkPropertyStores() || home->folder->IsLocalVolume());
  return mayRead ? home : nullptr;
}

bool TBrindaPlusPropertyStore::Read(TPropertyInfoList& list, std::optional<FileTime> newerThan) {
  const auto home = HomeToRead();
  return home && home->file.Read(list, newerThan);
}

void TBrindaPlusPropertyStore::CatchUpWithFile() {
  // Loads the list before the gate is tried, so a first use reads the file even when a flush then
  // keeps this from catching up.
  TPropertyInfoList& list = GetProperties();
  const auto home = HomeToRead();
  // A flush that is under way brings the file's records itself.
  const std::unique_lock gate(fFlushGate, std::try_to_lock);
  // Without a file to read no records can be missing, so the store counts as read. If the gate was
  // taken, the flag stays as it was.
  if (gate && (!home || home->file.CatchUp(list))) fIsUnread = false;
}

StoreFlush TBrindaPlusPropertyStore::Write() {
  FolderIsNowAt(fFolderReference.get());
  if (!HasPersistentStore()) return StoreFlush::NotWritable;
  // Not null here: HasPersistentStore has found a folder, and a home is replaced but not taken
  // away.
  const auto home = CurrentHome();
  // Shared, so flushes do not shut each other out; they shut out CatchUpWithFile, which needs the
  // gate alone.
  const std::shared_lock gate(fFlushGate);
  if (!IsDirty()) return StoreFlush::Written;  // another flush was quicker
  // The folder may have become part of a package, and these get no new files.
  return home->file.Flush(GetProperties(), IsPackageOrInOne(*home->folder)
                                               ? TStoreFile::WhenMissing::LeaveMissing
                                               : TStoreFile::WhenMissing::Create);
}

// The mark stays while the file is written, so that whoever flushes meanwhile does not take the
// records for saved.
void TBrindaPlusPropertyStore::FlushChanges() {
  // Taken before the records are written. An edit made during Write sets the mark again, so it is
  // not cleared below and the next flush writes that edit.
  const TDirtyMark::State state = fDirty.Now();
  if (!HasChangesToWrite()) return;
  const StoreFlush result = Write();
  // With any other result the mark stays, and a later flush tries again.
  if (result == StoreFlush::Written || result == StoreFlush::NotWritable) {
    fDirty.ClearUnlessSetSince(state);
  }
}

void TBrindaPlusPropertyStore::FinishFlushing() {
  FlushChanges();
  // Taking the gate alone succeeds once the flushes that share it have left. Nothing is done under
  // it.
  const std::unique_lock gate(fFlushGate);
}

void TBrindaPlusPropertyStore::SyncOutOfProcessChanges() {
  FileTime known = GetProperties().Seen().modified;
  {
    const std::lock_guard lock(fLock);
    // The later of two dates, the file's when the list last saw it and that of the last call here,
    // so that an older file is not gone through again.
    known = std::max(known, fSynced);
  }
  TPropertyInfoList newer;
  if (!Read(newer, known) || newer.IsEmpty()) return;

  // Taken once, before the loop. An item new to this store has two records, and adding its name
  // after the first would make the loop skip the second.
  const std::unordered_set<TString> knownNames = UniqueNameList(prTrashItemOriginalLocation);
  for (const TPropertyInfoRef& record : newer.Records()) {
    const bool isPutBack =
        record->Code() == prTrashItemOriginalLocation || record->Code() == prTrashItemOriginalName;
    if (!isPutBack || knownNames.contains(record->Name())) continue;
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::General, QkLogLevel::Debug,
                 "Found '%{public}@' added to store from other process for key '%{public}@' trash "
                 "folder '%{public}@'",
                 TQkURLInfo::PropertyToString(record->Code()).Held(), SanitizedStr(record->Name()),
                 SanitizedPath(ParentRef()->Path()));
    }
    // Marks the store dirty, so the records taken over are written with the next flush.
    SetProperty(TPropertyInfo(*record), /*dontMarkDirty=*/false);
  }
  const FileTime modified = newer.Seen().modified;
  const std::lock_guard lock(fLock);
  // Set only after the records are in; a return above leaves the old date and the next call looks
  // again.
  fSynced = modified;
}
