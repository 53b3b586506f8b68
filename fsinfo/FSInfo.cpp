// Making and copying records of real items, their flags and their names.
#include "fsinfo/FSInfo.h"

#include "foundation/PathName.h"
#include "fsinfo/lists/NWNode.h"
#include "platform/files/FolderReader.h"
#include "platform/items/FileReferenceURL.h"
#include "platform/items/Placeholder.h"

using enum RecordFlag;

// The other record may be in use on several threads, so its guarded fields are read under its
// lock. This one needs no lock, as nobody else has it yet.
TFSInfo::TFSInfo(const TFSInfo& other) : fVirtualType(other.fVirtualType) {
  const std::lock_guard guard(other.fLock);
  fItemURL = other.fItemURL;
  fPathURL = other.fPathURL;
  fName = other.fName;
  fDisplayName = other.fDisplayName;
  fZbType = other.fZbType;
  fKind = other.fKind;
  fIcon = other.fIcon;
  fApplicationPolicy = other.fApplicationPolicy.load();
  fReading = other.Reading();
  fFlags = other.fFlags.load();
  Set(kOriginatorFetched, false);
  if (!other.fOverflow) return;

  // The open file is dropped because a descriptor belongs to one record. The network node gets a
  // copy of its own, since both records would otherwise point to the same one.
  fOverflow = std::make_unique<TFSInfoOverflow>(*other.fOverflow);
  fOverflow->file = nullptr;
  if (NetworkPart* const network = fOverflow->Find<NetworkPart>(); network && network->node)
    network->node = std::make_shared<TNWNode>(*network->node);
}

// Takes everything from the directory entry, except for a folder with an extension: "a.app" is
// fetched, "sub" is not. If that fetch fails, the steps below replace its URLs, name and flags
// with what the entry says.
TFSInfo::TFSInfo(QkURLRef folder, const FolderEntry& entry, QkURLRef folderReference) {
  const TString name = ZvString::withFileName(entry.name);
  const bool isFolder = entry.kind == ItemKind::Folder;
  const TRef<ZvURL*> pathURL = ZvURL::fileURL(folder, name.Held(), isFolder);

  // A folder with an extension may be a package, which must not be shown as a folder meanwhile.
  if (isFolder && !FileSuffix(name).IsEmpty() &&
      initialize(pathURL.get(), XjProperties::Fetch) == kStatusOK)
    return;

  const TRef<ZvURL*> reference = folderReference && folderReference->isFileReferenceURL()
                                     ? QkURLCreateFileReferenceURL(folderReference, entry)
                                     : nullptr;
  // Without a reference both fields hold the same path URL.
  SetURLs(reference ? reference : pathURL, pathURL);
  SetItemName(name);
  // A colon in a stored name stands for a slash on the screen: "a:b" is shown as "a/b".
  if (name.IndexOf(u':') >= 0) SetDisplayName(ColonsToSlashes(name));

  RecordFlags flags = kNeverFetched | kIconProvisional | kRegularFile | kReadable;
  flags.Set(kSymlink, entry.kind == ItemKind::Link);
  flags.Set(kContainer | kSearchable, isFolder);
  flags.Set(kVisible, !entry.name.starts_with('.'));
  // An assignment rather than Set, so that no flag of a failed fetch stays behind.
  fFlags = flags.Bits();
}

// -- Binding

void TFSInfo::initializeWithoutFetching(QkURLRef url, Reference reference) {
  // Tries for a file reference, then for a fresh path URL, and keeps the given URL if neither can
  // be made. The fields are written without the lock, which is why binding is only for a record
  // that nobody else has.
  fItemURL = url;
  if (url && reference == Reference::kMake && !url->isFileReferenceURL()) {
    // A new URL even when the item is gone: the given one may still tell the values that it had.
    TRef<ZvURL*> made = QkURLCreateFileReferenceURL(url);
    if (!made) made = QkURLCreateFilePathURL(url);
    if (made) fItemURL = std::move(made);
  }
  fPathURL = fItemURL;
  // A reference does not tell the path, so the path is asked for separately. If the item cannot
  // tell it, the reference stands in both fields.
  if (fItemURL && fItemURL->isFileReferenceURL()) {
    if (TRef<ZvURL*> path = _QkURLCopyFileURL(fItemURL.get())) fPathURL = std::move(path);
  }

  // Nothing stays of an item that the record described before.
  fName = "?"_qk;
  fDisplayName = TString();
  fZbType = nullptr;
  fKind = TString();
  fIcon = nullptr;
  fOverflow = nullptr;
  fApplicationPolicy = -1;
  fFlags = RecordFlags(kIconProvisional).Bits();
}

int32_t TFSInfo::initialize(QkURLRef url, XjProperties properties, Reference reference) {
  initializeWithoutFetching(url, reference);
  if (const int32_t status = FetchProperties(properties == XjProperties::Fetch)) return status;
  // A fetch can succeed for an item that is none of the three kinds, such as a pipe. The record
  // stays bound then, but the caller is told that nothing was found.
  return Flags().HasAny(kContainer | kRegularFile | kSymlink) ? kStatusOK : kStatusNotFound;
}

// A missing parent, or one without a URL, gives kStatusNoValue; a URL that cannot be built gives
// kStatusNoItem. The URL is made as that of a file because the kind is known only after the fetch.
int32_t TFSInfo::Initialize(const TFSInfo* parent, const TString& name) {
  const TRef<QkURLRef> parentURL = parent ? parent->QkURL() : nullptr;
  if (!parentURL) return kStatusNoValue;
  const TRef<ZvURL*> folder = QkURLCreateFilePathURL(parentURL.get());
  const TRef<ZvURL*> url = ZvURL::fileURL(folder.get(), name.Held(), /*isDirectory=*/false);
  return url ? initialize(url.get(), XjProperties::Fetch) : kStatusNoItem;
}

int32_t TFSInfo::Initialize(const char* path) {
  if (!path) return kStatusNoValue;
  const TRef<ZvURL*> url =
      ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/false);
  return url ? initialize(url.get(), XjProperties::Fetch) : kStatusNoItem;
}

TFSInfo::Ptr TFSInfo::CopyFSInfo() const {
  if (!Has(kNeverFetched)) return std::make_shared<TFSInfo>(*this);

  // The copy reads its values when it is asked, and is what the directory entry said until then.
  const Ptr copy = std::make_shared<TFSInfo>();
  // Binding resets names and flags, so it has to come before the values are carried over.
  copy->initializeWithoutFetching(QkURL().get());
  copy->fReading = Reading();
  copy->fName = Guarded(fName);
  copy->fDisplayName = Guarded(fDisplayName);
  // kNeverFetched is not among the flags carried over, so the copy does not pass for a bare entry.
  copy->Set(Flags() & (kVisible | kContainer | kSymlink | kRegularFile | kReadable | kSearchable));
  return copy;
}

// The old URLs end up in the parameters, which are released after the guard, so no release runs
// under the lock.
void TFSInfo::SetURLs(TRef<QkURLRef> item, TRef<QkURLRef> path) const {
  const std::lock_guard guard(fLock);
  std::swap(fItemURL, item);
  std::swap(fPathURL, path);
}

// -- Flags

bool TFSInfo::Set(RecordFlags flags, bool value) const {
  const uint64_t bits = flags.Bits();
  return RecordFlags(value ? fFlags.fetch_or(bits) : fFlags.fetch_and(~bits)).HasAny(flags);
}

void TFSInfo::ReplaceFlags(RecordFlags mask, RecordFlags flags) const {
  // When another thread changes the flags first, the exchange fails, reloads the old value and
  // tries again, so changes outside the mask are not lost. With mask 0110 and flags 0010, 1100
  // becomes 1010.
  uint64_t old = fFlags;
  while (!fFlags.compare_exchange_weak(old, (old & ~mask.Bits()) | flags.Bits())) {
  }
}

bool TFSInfo::IsAlias() const {
  return Has(kAlias) || fVirtualType == FSInfoVirtualType::Alias || IsQueryHit();
}

bool TFSInfo::IsLocked() const {
  return Flags().HasAny(kUserLocked | kSystemLocked);
}

void TFSInfo::SetTypeAndCreator(uint32_t type, uint32_t creator) const {
  Store(&TFSInfoOverflow::type, type);
  Store(&TFSInfoOverflow::creator, creator);
}

// Relies on the name and the type that are stored by now, so it belongs after both. For a virtual
// record the kind decides, and the root of that kind is no saved search itself.
void TFSInfo::SetIfSavedSearch() const {
  Set(kSavedSearch, IsVirtual()
                        ? fVirtualType == FSInfoVirtualType::SavedSearches && !IsVolumeRoot()
                        : GetType() == "ssqu"_4cc || Name().EndsWith(".savedSearch"_qk));
}

// -- Names

TString TFSInfo::Name() const {
  return Guarded(fName);
}

TString TFSInfo::DisplayName() const {
  // One lock for both fields, so that a change between two separate reads cannot mix an old name
  // with a new one. Name() must not be called here, as it takes the same lock.
  const std::lock_guard guard(fLock);
  return fDisplayName.IsEmpty() ? fName : fDisplayName;
}

TString TFSInfo::LogicalName() const {
  if (Has(kPlaceholder)) {
    // A placeholder whose logical name cannot be read falls back to the stored name.
    if (TRef<ZvString*> name = _QkURLCopyLogicalNameOfPromiseAtURL(QkURL().get())) return name;
  }
  return Name();
}

bool TFSInfo::HasExtension() const {
  return !FileSuffix(Name()).IsEmpty();
}

void TFSInfo::SetItemName(TString name) const {
  Exchange(fName, name.IsEmpty() ? TString("?"_qk) : std::move(name));
}

void TFSInfo::SetDisplayName(TString name) const {
  Exchange(fDisplayName, std::move(name));
}
