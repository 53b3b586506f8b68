// Binding a record to its item, fetching, names and paths.
#include "fsaccess/items/URLInfo.h"

#include <mutex>

#include "foundation/Cast.h"
#include "foundation/LegacyReferences.h"
#include "foundation/PathName.h"
#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/CloudDrive.h"
#include "platform/items/Placeholder.h"
#include "platform/items/URLFacts.h"
#include "platform/objects/UnfairLock.h"
#include "tamsket/Status.h"

namespace {

constexpr uint32_t kBasicMask = kResourceIsRegularFile | kResourceIsDirectory |
                                kResourceIsSymbolicLink | kResourceIsVolume |
                                kResourceIsSystemImmutable | kResourceIsUserImmutable |
                                kResourceIsHidden | kResourceIsCompressed | kResourceIsPackage;
// Adds the flags that TakeFlags stores only after a full fetch. The two must agree, since a flag
// that was not asked for would be stored as false.
constexpr uint32_t kFullMask = kBasicMask | kResourceHasHiddenExtension | kResourceIsApplication |
                               kResourceIsReadable | kResourceIsWritable | kResourceIsExecutable;

// One lock for the cached paths of all records, so it is held only to look at a cache or to fill
// it.
constinit UnfairLock gPathLock;

}  // namespace

// The cached path is not taken over, so the copy works out its own when first asked and this
// constructor needs no lock.
TQkURLInfo::TQkURLInfo(const TQkURLInfo& other)
    : fURL(other.fURL),
      fRoute(other.fRoute),
      fName(other.fName),
      fDisplayName(other.fDisplayName),
      fLogicalName(other.fLogicalName),
      fPrefetchState(other.fPrefetchState),
      fFlags(other.fFlags) {}

// -- Binding

int32_t TQkURLInfo::Initialize(QkURLRef url, bool fetch, bool full) {
  return Initialize(ItemRoute(), url, fetch, full);
}

int32_t TQkURLInfo::Initialize(const ItemRoute& route, QkURLRef url, bool fetch, bool full) {
  fRoute = route;
  SetName(TString());
  // Must go together with the old URL, or PathAsCStr would go on giving the old item's path. It is
  // dropped without the lock, so no other thread may use the record while it is bound anew, and
  // pointers from PathAsCStr end here.
  fPathCache = nullptr;
  fURL = url;
  fPrefetchState = kNothing;
  // Only these three outlive the binding; all other flags are false until a fetch sets them.
  fFlags &= kIsRepeatedHardlink | kIsInPackage | kIsKnownClone;
  // A null URL is no error: the record is then simply empty.
  return url && fetch ? FetchProperties(full) : 0;
}

int32_t TQkURLInfo::Initialize(const char* path) {
  if (!path) return kStatusNoValue;
  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path).get(), false);
  return url ? Initialize(url.get(), true, true) : kStatusNoItem;
}

int32_t TQkURLInfo::Initialize(const FSRef& reference) {
  const TRef<QkURLRef> url = CreateQkURLFromFSRef(&reference);
  if (!url) return kStatusNoItem;
  // The result of the fetch is not passed on, so 0 says only that the reference led to a URL.
  // After a failed fetch the state is still kNothing, and CheckPrefetchState will try again.
  Initialize(url.get(), true, true);
  return 0;
}

int32_t TQkURLInfo::Initialize(const TQkURLInfo* parent, const TString& name, bool fetch) {
  if (!parent) return kStatusNoValue;
  const TRef<ZvURL*> folder = ZvURL::fileURL(parent->Path().Held(), true);
  const TRef<ZvURL*> url = ZvURL::fileURL(folder.get(), name.Held(), false);
  // The child is reached by the parent's route, taken one level down.
  return url ? Initialize(parent->Route().below(), url.get(), fetch, true) : kStatusNoItem;
}

// -- Reaching

int32_t TQkURLInfo::Reach(ReachedItem& item) const {
  // Comes first because the next step uses the URL without a test and the translated error names
  // the path.
  if (const int32_t status = CheckPath()) return status;
  // Not the cached path: a file reference follows its item.
  return TranslatePOSIXError(fRoute.reach(fURL->path()->utf8(), item), PathAsCStr());
}

int32_t TQkURLInfo::ReachAsFolder(OpenFile& folder) const {
  if (const int32_t status = CheckPath()) return status;
  return TranslatePOSIXError(Route().reachAsFolder(PathAsCStr(), folder), PathAsCStr());
}

ItemRoute TQkURLInfo::Route() const {
  // Worked out on a copy, as a const call may not change the record. When the facts cannot be
  // read, the route is returned as it was.
  ItemRoute route = fRoute;
  if (route.knowsAnchor()) return route;
  ItemFacts facts;
  if (KnowFacts(URL(), kStatusFacts, facts) == kNoError) route.noteItem(facts);
  return route;
}

// -- Fetching

int32_t TQkURLInfo::FetchProperties(bool full) {
  if (!fURL) return kStatusNoPath;
  // What cannot be read now is asked again, in its own group, by whoever needs it.
  if (full) QkURLPrefetchResourceProperties(URL(), KeysOfFetch(true));

  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  uint32_t flags = 0;
  const TRef<QkErrorRef> error = _QkURLCopyResourcePropertyValuesAndFlags(
      URL(), kResourceValueName, returned, &values, full ? kFullMask : kBasicMask, flags);
  // Nothing in the record has been changed up to here, so after a failure it keeps its earlier
  // name, flags and state.
  if (error) return TranslateQkError(error.get());

  // The URL forgets its item whenever values are written, and then reads by path again.
  if (ItemFacts facts; KnowFacts(URL(), kStatusFacts, facts) == kNoError) fRoute.noteItem(facts);
  TakeFlags(flags, full);
  fName = std::move(values.name);
  SetFlag(kIsFault, UseBaylineFramework() && IsDataless());
  // Has to come after the flags and the name are set, because it replaces the visibility and the
  // fault flag that were derived from the placeholder's own file.
  if (!OstrelDriveYBFSEnabled() && _QkURLIsPromiseName(fName.Held())) FetchPlaceholder();
  return 0;
}

void TQkURLInfo::TakeFlags(uint32_t flags, bool full) {
  SetFlag(kIsDirectory, flags & kResourceIsDirectory);
  SetFlag(kIsSymbolicLink, flags & kResourceIsSymbolicLink);
  SetFlag(kIsRegularFile, flags & kResourceIsRegularFile);
  SetFlag(kIsPackage, flags & kResourceIsPackage);
  SetFlag(kIsUserImmutable, flags & kResourceIsUserImmutable);
  SetFlag(kIsSystemImmutable, flags & kResourceIsSystemImmutable);
  SetFlag(kIsVolume, flags & kResourceIsVolume);
  SetFlag(kIsCompressed, flags & kResourceIsCompressed);
  // The system tells what is hidden, the record what is visible, hence the negation.
  SetFlag(kIsVisible, !(flags & kResourceIsHidden));
  // A basic fetch lowers a state that was full, so whoever needs the other flags next has them
  // fetched again.
  fPrefetchState = full ? kFull : kBasic;
  // The remaining flags were not asked for, and storing them now would turn them all to false.
  if (!full) return;
  SetFlag(kHasHiddenExtension, flags & kResourceHasHiddenExtension);
  SetFlag(kIsReadable, flags & kResourceIsReadable);
  SetFlag(kIsWritable, flags & kResourceIsWritable);
  SetFlag(kIsExecutable, flags & kResourceIsExecutable);
  SetFlag(kIsApplication, flags & kResourceIsApplication);
}

// A placeholder's own name begins with a dot; it is as visible as the item that it stands for.
void TQkURLInfo::FetchPlaceholder() {
  const TRef<ZvObject*> value =
      ObjectProperty(URL(), _kQkURLStratafilePlaceholderDictionaryKey, true);
  const auto placeholder = qk_cast<QkDictionaryRef>(value.get());
  // The name only looked like a placeholder's. Without a dictionary the item is no fault, and its
  // visibility stays as fetched.
  SetFlag(kIsFault, placeholder);
  if (!placeholder) return;
  const TString name = qk_cast<QkStringRef>(placeholder->objectForKey(ZvURLNameKey));
  const bool isMarkedInvisible = WayfenFlags(CopyWayfenInfo()) & kWayfenIsInvisible;
  // Judged by the name of the item that is stood for, not by the dotted name on disk; the mark in
  // the Wayfen info can still hide it.
  SetFlag(kIsVisible, !name.BeginsWith("."_qk) && !isMarkedInvisible);
  SetFlag(kIsPromisedFolder,
          QkEqual(placeholder->objectForKey(ZvURLIsDirectoryKey), kQkBooleanTrue));
}

void TQkURLInfo::CheckPrefetchState(PrefetchState wanted) {
  // The second test covers a caller who asks for kNothing: a record that was never fetched is
  // fetched even then. The fetch is full whatever was asked, and its status is not returned.
  if (fPrefetchState < wanted || fPrefetchState == kNothing) FetchProperties(true);
}

// -- Names

TString TQkURLInfo::Name() const {
  // Falls back on the URL when no name was fetched, without storing what it finds.
  return fName.IsEmpty() && fURL ? TString(fURL->lastPathComponent()) : fName;
}

void TQkURLInfo::ForceNameFetch() {
  if (fURL) fName = fURL->lastPathComponent();
}

void TQkURLInfo::SetName(const TString& name) {
  fName = name;
  fDisplayName = TString();
  fLogicalName = TString();
  // Makes DisplayName compute again; both derived names belong to the old name.
  SetFlag(kDisplayNameComputed, false);
}

TString TQkURLInfo::DisplayName() {
  if (!(fFlags & kDisplayNameComputed)) {
    // Marked even when the result is empty, which means "the same as Name", so such items are not
    // computed on every call.
    SetFlag(kDisplayNameComputed, true);
    if (fURL) fDisplayName = ComputeDisplayName();
  }
  return fDisplayName.IsEmpty() ? Name() : fDisplayName;
}

TString TQkURLInfo::ComputeDisplayName() {
  if (fFlags & (kIsDirectory | kIsFault)) {
    const TString localized = StringProperty(URL(), kQkURLLocalizedNameKey);
    // Empty stands for "no different from the name", which DisplayName then fills in.
    return localized == fName ? TString() : localized;
  }
  // The whole name is shown when the user wants all extensions or this item does not hide its own.
  if (ShowAllExtensions() || !HasHiddenExtension()) return {};
  return fName.SubString(0, fName.Length() - FileSuffix(fName).Length());
}

TString TQkURLInfo::LogicalName() {
  // Only a fault is asked for a logical name, and it is asked again as long as the answer is
  // empty.
  if (IsFault() && fLogicalName.IsEmpty())
    fLogicalName = _QkURLCopyLogicalNameOfPromiseAtURL(URL());
  return fLogicalName.IsEmpty() ? Name() : fLogicalName;
}

int32_t TQkURLInfo::GetParent(Ptr& parent) {
  // A volume has no parent here: the result is null with status 0, so callers must test the
  // pointer as well as the status.
  if (!fURL || IsVolume()) {
    parent.reset();
    return 0;
  }
  const TRef<ZvObject*> url = ObjectProperty(URL(), kQkURLParentDirectoryURLKey, true);
  parent = url ? std::make_shared<TQkURLInfo>() : nullptr;
  // The parent lies one level up on the same route. If its fetch fails, the status tells so,
  // though the pointer is already set.
  return parent ? parent->Initialize(fRoute.above(), qk_cast<QkURLRef>(url.get()), true, true)
                : kStatusNoPath;
}

// -- Paths

const char* TQkURLInfo::PathAsCStr() const {
  {
    const std::lock_guard guard(gPathLock);
    // The pointer leads into the cached string, so it must not be kept beyond the next Initialize.
    if (fPathCache) return fPathCache->utf8().data();
  }
  // Not under the lock: a file reference asks the disk for its path.
  const TRef<ZvString*> path = FileSystemPathOf(URL());
  // A path that is too long is treated like none at all. Nothing is cached then, and the next call
  // asks again.
  if (!path || path->utf8().size() >= kQkPathLimit) return nullptr;
  const std::lock_guard guard(gPathLock);
  // Another thread may have filled the cache in the meantime. Its string stays, because a caller
  // may already hold a pointer into it.
  if (!fPathCache) fPathCache = path;
  return fPathCache->utf8().data();
}

TString TQkURLInfo::Path() const {
  // The call comes first for its effect: it fills the cache that is then read.
  return PathAsCStr() ? TString(fPathCache) : TString();
}

int32_t TQkURLInfo::CheckPath() const {
  if (!fURL) return kStatusNoItem;
  // Keeps two failures apart: a record without a URL has no item, while a URL without a usable
  // path has no path.
  return PathAsCStr() ? 0 : kStatusNoPath;
}

TRef<QkURLRef> TQkURLInfo::CreateQkURLRef() const {
  return QkURLCreateFilePathURL(URL());
}

bool TQkURLInfo::GetFileSystemRepresentation(QkURLRef url, bool resolveAgainstBase, uint8_t* buffer,
                                             long size) {
  return QkURLGetFileSystemRepresentation(url, resolveAgainstBase, buffer, size);
}

TString TQkURLInfo::FileSystemRepresentation(QkURLRef url, bool) {
  constexpr size_t kLongestPath = 1032;
  const TString path = FileSystemPathOf(url);
  // Counted in bytes of UTF-8, so a letter outside ASCII weighs more than one. A path of exactly
  // 1032 bytes still passes; a longer one comes back empty.
  return path.Utf8().size() <= kLongestPath ? path : TString();
}

TRef<QkURLRef> TQkURLInfo::CopyPathURLIfPossible(QkURLRef url) {
  const TRef<QkURLRef> pathURL = QkURLCreateFilePathURL(url);
  // When no path URL can be made, the caller gets the given URL back and not null.
  return pathURL ? pathURL : TRef(url);
}
