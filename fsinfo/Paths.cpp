// Where a record's item is: its URLs and paths, its parent and its volume.
#include "foundation/Cast.h"
#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/cloud/CloudValues.h"
#include "platform/items/Bookmark.h"
#include "platform/items/ItemFacts.h"
#include "platform/metadata/MetadataItem.h"
#include "platform/system/HomeDirectory.h"
#include "platform/system/SpecialFolders.h"

// -- URLs

TRef<QkURLRef> TFSInfo::ItemURL() const {
  // Returns a reference of the caller's own, because SetURLs can replace both URLs even on a const
  // record, as FollowFolderTo does.
  return Guarded(fItemURL);
}

TRef<QkURLRef> TFSInfo::QkURL() const {
  return Guarded(fPathURL);
}

// Tries the path URL first. Without one, an ordinary record falls back to its storage URL and a
// query hit to the real URL of its cached metadata item. The result is null when a hit has no such
// item.
TRef<QkURLRef> TFSInfo::MakeURL() const {
  if (TRef<QkURLRef> url = QkURL()) return url;
  if (!IsQueryHit()) return StorageURLOf(*this);
  const TRef<PwItemRef> item = CachedPwItem();
  return item ? TRef<QkURLRef>(_PwItemCopyRealQkURL(item.get())) : nullptr;
}

TRef<QkURLRef> TFSInfo::CreateQkURLRef() const {
  const TRef<QkURLRef> url = ItemURL();
  const TRef<QkURLRef> reference = QkURLCreateFileReferenceURL(url.get());
  // A listed record has only a path, and remembers which item stood there.
  const bool isOfAnotherItem = reference && reference->isFileReferenceURL() &&
                               QkURLGetFileIdentity(url.get()) !=
                                   QkURLGetFileIdentity(QkURLCreateFilePathURL(url.get()).get());
  // The identity that the record's URL remembers is compared with that of a newly made path URL.
  // If another file now stands under the same name, the two differ and the result is null, rather
  // than a reference to the newcomer.
  return isOfAnotherItem ? nullptr : reference;
}

TRef<QkURLRef> TFSInfo::CopyParentPathURL() const {
  return qk_cast<QkURLRef>(
      TQkURLInfo::ObjectProperty(QkURL().get(), kQkURLParentDirectoryURLKey, /*fetch=*/true).get());
}

// Built on a new path URL, so that the values are fetched again instead of taken from those the
// record's own URL has kept. Null when there is no URL or the fetch fails.
std::shared_ptr<TQkURLInfo> TFSInfo::GetNewFilePathQkURLInfo() const {
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(QkURL().get());
  const auto item = std::make_shared<TQkURLInfo>();
  return url && item->Initialize(url.get(), /*fetch=*/true, /*full=*/true) == kStatusOK ? item
                                                                                        : nullptr;
}

void TFSInfo::FollowFolderTo(QkURLRef folder) const {
  const TRef<QkURLRef> item = ItemURL();
  const TRef<QkURLRef> old = QkURL();
  if (!old) return;
  // Only the last component survives: with an old path of /a/b/x.txt and the folder /a/c, the new
  // one is /a/c/x.txt. The directory mark is carried over too.
  const TRef<ZvURL*> url =
      ZvURL::fileURL(folder, old->lastPathComponent().get(), old->hasDirectoryPath());
  if (!url) return;
  // It is still the same item, so facts known under the old path are handed to the new URL.
  ItemFacts facts;
  old->knownValues().getFacts(facts);
  if (facts.known) url->knownValues().keepFacts(facts, /*moment=*/0);
  // A file reference finds its item by identity and stays valid after the move, so it is kept. An
  // item URL that is a path would name the old place, so the new one replaces it.
  SetURLs(item->isFileReferenceURL() ? item : TRef<QkURLRef>(url), url);
}

// -- Paths

wstd::optional_err<TString, int> TFSInfo::GetPath() const {
  // Two failures are told apart: kStatusNoItem means that the record has no URL, kStatusNotFound
  // that its URL has no file system path.
  const TRef<QkURLRef> url = QkURL();
  if (!url) return {TString(), kStatusNoItem};
  const TString path = TQkURLInfo::FileSystemRepresentation(url.get(), /*resolveAgainstBase=*/true);
  return {path, path.IsEmpty() ? kStatusNotFound : kStatusOK};
}

TString TFSInfo::InitializeAndGetPath() const {
  InitializeIfQueryHit();
  return Path();
}

int32_t TFSInfo::CopyPathToCBuffer(char* buffer, size_t size) const {
  const auto [path, status] = GetPath();
  if (status != kStatusOK) return status;
  return path.GetCString(buffer, size) ? kStatusOK : kStatusNoPath;
}

TString TFSInfo::QkURLStaleCachedPath() const {
  // Read once, at the first call. A later change of the preference has no effect on a running
  // process.
  static const bool isUnwanted =
      PrefsBool("Rz_89580096_FIXED"_qk, /*defaultValue=*/false, /*fileBrowserDomain=*/false);
  // Not of the item URL: a file reference would ask the disk where its item is now.
  return isUnwanted ? TString() : TString(FileSystemPathOf(QkURL().get()));
}

// Virtual records, volume roots and removed items give their display name. The others give the
// path, or the plain name when the path is empty.
std::string TFSInfo::dCPath() const {
  if (IsVirtual() || Flags().HasAny(RecordFlag::kVolumeRoot | RecordFlag::kRemoved))
    return DisplayName().Str();
  const TString path = FileSystemPathOf(QkURL().get());
  return (path.IsEmpty() ? Name() : path).Str();
}

// -- Parents and special folders

int32_t TFSInfo::GetParent(Ptr& parent) const {
  const bool isRoot = IsVolumeRoot();
  const TRef<QkURLRef> url = isRoot ? nullptr : CopyParentPathURL();
  // Only now: for a caller that climbs with one pointer, this ends the life of the record.
  parent = nullptr;
  // The record may be gone by now, so from here on only locals are used. A volume root gives
  // kStatusOK with a null parent: callers have to test the pointer as well as the status.
  if (!url) return isRoot ? kStatusOK : kStatusNoValue;
  const Ptr record = std::make_shared<TFSInfo>();
  const int32_t status = record->initialize(url.get(), XjProperties::Skip);
  if (status == kStatusOK) parent = record;
  return status;
}

// Gives 0 both for a volume root and when the parent cannot be read.
uint64_t TFSInfo::GetParentObjectIdentifier() const {
  Ptr parent;
  GetParent(parent);
  return parent ? parent->GetObjectIdentifier() : 0;
}

// Climbs by recursion, making a new record at each level. For A.app/Contents/x, the parent
// Contents is no package, but its own parent A.app is, so the answer is yes. The item itself is
// not tested, and the climb ends without testing the volume root.
bool TFSInfo::IsInPackage() const {
  Ptr parent;
  GetParent(parent);
  return parent && !parent->IsVolumeRoot() && (parent->IsPackage() || parent->IsInPackage());
}

// True for an item directly inside a volume's root, not for the root itself. A record that was
// never fetched answers no, wherever it lies.
bool TFSInfo::IsRootItem() const {
  return !IsVirtual() && !Has(RecordFlag::kNeverFetched) &&
         TQkURLInfo::GetBooleanProperty(ItemURL().get(), _kQkURLParentDirectoryIsVolumeRootKey);
}

// `folder` is assigned only on success, so after an error it still holds what the caller had in
// it, unlike the pointer given to GetParent.
int32_t TFSInfo::FindFolder(int16_t domain, uint32_t folderType, bool create, Ptr& folder) {
  TRef<ZvURL*> url;
  if (const ErrorNumber error =
          FSFindFolder(domain, folderType, create ? IfMissing::Make : IfMissing::Fail, url))
    return TranslatePOSIXError(error, nullptr);
  const Ptr record = std::make_shared<TFSInfo>();
  const int32_t status = record->initialize(url.get(), XjProperties::Fetch);
  if (status == kStatusOK) folder = record;
  return status;
}

// -- Bookmarks

int32_t TFSInfo::CopyBookmarkDataTo(TRef<QkDataRef>& data) const {
  const TRef<QkURLRef> url = QkURL();
  if (!url) return kStatusNoItem;
  TRef<ZvData*> made;
  if (const TRef<QkErrorRef> error = QkURLCreateBookmarkData(url.get(), url.get(), made))
    return TranslateQkError(error.get());
  data = made.get();
  return kStatusOK;
}

// Drops the error that CopyBookmarkDataTo would report, so null is the only sign of failure. It
// also starts from the item URL, not the path URL.
TRef<QkDataRef> TFSInfo::CopyBookmarkData() const {
  const TRef<QkURLRef> url = ItemURL();
  TRef<ZvData*> data;
  if (url) QkURLCreateBookmarkData(url.get(), url.get(), data);
  return data;
}

// -- The volume

int16_t TFSInfo::GetVRefNum() const {
  // A query hit may have its URL only through its metadata item, which MakeURL knows how to ask.
  return TQkURLInfo::GetVRefNum((IsQueryHit() ? MakeURL() : ItemURL()).get());
}

ROSPVolumeID TFSInfo::GetVolumeID() const {
  return ROSPVolumeID(ItemURL().get());
}

TString TFSInfo::VolumeUUID() const {
  return TQkURLInfo::StringProperty(ItemURL().get(), kQkURLVolumeUUIDStringKey);
}

int32_t TFSInfo::GetVolumeInfoRecord(VolumeInfoRecord& record) const {
  // A new URL, or the free space would be that of the first call.
  return TQkURLInfo::GetVolumeInfoRecord(QkURLCreateFilePathURL(ItemURL().get()).get(), record);
}

bool TFSInfo::IsLocalVolume() const {
  return TQkURLInfo::GetBooleanProperty(ItemURL().get(), kQkURLVolumeIsLocalKey);
}

bool TFSInfo::IsBootVolume() const {
  return IsVolumeRoot() && IsOnSystemVolume();
}

bool TFSInfo::IsOnSystemVolume() const {
  return GetVRefNum() == TQkURLInfo::GetBootVRefNum();
}

TFSInfo::Ptr TFSInfo::GetWritableDataVolumeMountpointInfo() const {
  if (!IsBootVolume() || !IsLocalVolume()) return nullptr;
  const TRef<ZvURL*> url = ZvURL::fileURL("/System/Volumes/Data"_qk, /*isDirectory=*/true);
  const Ptr record = std::make_shared<TFSInfo>();
  return record->initialize(url.get(), XjProperties::Skip) == kStatusOK ? record : nullptr;
}

int16_t TFSInfo::GetHomeVRefNum() {
  return HomeVolume();
}
