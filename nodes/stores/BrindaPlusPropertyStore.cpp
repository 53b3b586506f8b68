/*
 * Keeps one folder's records in memory, reading them from the file at the first call that needs
 * them. Readers get copies or look records up in the shared list; changes go through the list,
 * which tells whether anything became different, and only then set the dirty mark that a later
 * flush acts on. Copying and renaming are built from these same steps, so they too leave the store
 * clean when nothing changed.
 */
#include "nodes/stores/BrindaPlusPropertyStore.h"

#include "fsaccess/items/URLInfo.h"
#include "tamsket/PropertyCodes.h"

// -- Making

TBrindaPlusPropertyStore::TBrindaPlusPropertyStore(Folder folder, bool persistent, bool local)
    : fIsPersistent(persistent),
      fIsLocal(local),
      fFolderReference(folder ? QkURLCreateFileReferenceURL(folder->URL()) : nullptr) {
  if (folder) fHome = std::make_shared<const Home>(folder, TStoreFile(folder->Path()));
}

TBrindaPlusPropertyStore::~TBrindaPlusPropertyStore() {
  // Must come before the delete, since writing goes through the records.
  FlushChanges();
  delete Loaded();
}

auto TBrindaPlusPropertyStore::CreatePropertyStore(Folder folder, bool persistent, bool local)
    -> Ptr {
  // The constructor is private, which rules out make_shared.
  return Ptr(new TBrindaPlusPropertyStore(std::move(folder), persistent, local));
}

auto TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(Folder folder) -> Ptr {
  // Without persistence HasPersistentStore is false whatever the volume, so edits stay in memory
  // and a flush merely clears the mark.
  return CreatePropertyStore(std::move(folder), /*persistent=*/false, /*local=*/true);
}

void TBrindaPlusPropertyStore::InstallInVolumes() {
  gFolderStoreMaker = [](Folder folder, bool persistent, bool local) {
    return std::shared_ptr<IFolderStore>(CreatePropertyStore(std::move(folder), persistent, local));
  };
}

// -- Reading

TPropertyInfoList& TBrindaPlusPropertyStore::GetProperties() {
  TPropertyInfoList* installed = Loaded();
  if (installed) return *installed;
  auto list = std::make_unique<TPropertyInfoList>();
  // The list is installed even when the read failed, so the file is not tried again on each
  // access. CatchUpWithFile can fill it later.
  if (!Read(*list, std::nullopt)) fIsUnread = true;
  // Another thread may have been quicker, and changed its list already.
  return fRecords.compare_exchange_strong(installed, list.get()) ? *list.release() : *installed;
}

bool TBrindaPlusPropertyStore::IsEmpty() const {
  const TPropertyInfoList* const list = Loaded();
  return !list || list->IsEmpty();
}

int32_t TBrindaPlusPropertyStore::GetProperty(const TString& name, Property code,
                                              TPropertyReference& value, bool load) {
  // Without load a store that was not read yet stays unread, and the answer is kStatusNoProperty.
  const TPropertyInfoList* const list = load ? &GetProperties() : Loaded();
  const TPropertyInfoRef record = list ? list->Find({name, code}) : nullptr;
  return record ? record->GetProperty(value) : kStatusNoProperty;
}

std::vector<TPropertyInfo> TBrindaPlusPropertyStore::CopyPropertiesForName(const TString& name,
                                                                           bool skipIconPositions) {
  std::vector<TPropertyInfo> copies;
  for (const TPropertyInfoRef& record : GetProperties().RecordsOf(name)) {
    const bool isPosition =
        record->Code() == prIconSpatialLocation || record->Code() == prDesktopIconSpatialLocation;
    if (!(skipIconPositions && isPosition)) copies.push_back(*record);
  }
  return copies;
}

std::unordered_set<TString> TBrindaPlusPropertyStore::UniqueNameList(std::optional<Property> code) {
  const TPropertyRecords records = GetProperties().Records();
  std::unordered_set<TString> names(records.Count());
  for (const TPropertyInfoRef& record : records) {
    // An item with several records is named once, as the set drops duplicates.
    if (!code || record->Code() == *code) names.insert(record->Name());
  }
  return names;
}

// -- Changing. The mark follows the change, so that a flush which clears it has seen the change.

int32_t TBrindaPlusPropertyStore::SetProperty(const TString& name, Property code,
                                              const TPropertyReference& value, bool dontMarkDirty) {
  if (name.IsEmpty()) return kStatusNoOperation;
  return SetProperty(TPropertyInfo(name, code, value), dontMarkDirty);
}

int32_t TBrindaPlusPropertyStore::SetProperty(TPropertyInfo&& record, bool dontMarkDirty) {
  // Setting the value a record already has returns here, so it causes no write.
  if (!GetProperties().Set(std::move(record))) return kStatusNothingChanged;
  if (!dontMarkDirty) SetDirty();
  return kStatusOK;
}

int32_t TBrindaPlusPropertyStore::RemoveProperty(const TString& name, Property code) {
  if (!GetProperties().Remove({name, code})) return kStatusNothingChanged;
  SetDirty();
  return kStatusOK;
}

bool TBrindaPlusPropertyStore::RemovePropertiesForName(const TString& name) {
  if (!GetProperties().RemoveRecordsOf(name)) return false;
  SetDirty();
  return true;
}

int32_t TBrindaPlusPropertyStore::CopyProperties(std::vector<TPropertyInfo>& records,
                                                 const TString& newName, bool& hadComment,
                                                 TString& comment) {
  hadComment = false;
  int32_t status = kStatusNothingChanged;
  for (TPropertyInfo& record : records) {
    // Comes before the skip below, so that the caller's records all carry the new name, the date
    // added included.
    record.SetName(newName);
    if (record.Code() == prDateAdded) continue;
    // The exchange lets only the first comment through. A value that is not a string leaves the
    // caller's text as it was.
    if (record.Code() == prWayfenComment && !std::exchange(hadComment, true)) {
      comment = record.Value().As<TString>(comment).value;
    }
    // Sets a copy, because the caller keeps its records. One change is enough: of three records
    // with two already in place, the result is kStatusOK.
    if (SetProperty(TPropertyInfo(record), /*dontMarkDirty=*/false) == kStatusOK)
      status = kStatusOK;
  }
  return status;
}

int32_t TBrindaPlusPropertyStore::RenameProperties(const TString& oldName, const TString& newName,
                                                   bool& hadComment, TString& comment) {
  if (oldName == newName) return kStatusOK;
  // Copies, so that removing the old records below does not touch what is being set.
  std::vector<TPropertyInfo> records = CopyPropertiesForName(oldName, /*skipIconPositions=*/false);
  const int32_t status = CopyProperties(records, newName, hadComment, comment);
  // Removed after the new ones are set, so a reader in between finds the values under both names
  // rather than under neither.
  if (status == kStatusOK) RemovePropertiesForName(oldName);
  return status;
}
