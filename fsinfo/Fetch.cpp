// Fetching: one packed read of the item's URL, and a second look at the few items that need it.
// For a plain file from a listing, nothing here asks the disk or makes an object.
#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Preferences.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/FetchedState.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/items/Placeholder.h"
#include "platform/objects/Locale.h"
#include "platform/system/Bundle.h"
#include "platform/volumes/VolumeValues.h"

using enum RecordFlag;

namespace {

constexpr uint64_t kFetchedValues = kResourceValueName | kResourceValueLinkCount |
                                    kResourceValueCreationDate | kResourceValueWayfenInfo;
// Those of the launch properties cost nothing more here, so that every record has them right.
constexpr uint32_t kAllResourceFlags = 0x1FFFF;

constexpr char kProgressAttribute[] = "com.corvell.progress.fractionCompleted";
constexpr size_t kLongestProgressText = 100;

// One fetch of one record. Each step adds to the state, which the record then takes at once.
class Fetcher {
 public:
  Fetcher(const TFSInfo& record, QkURLRef url, const _QkURLFilePropertyValues& values,
          uint32_t resourceFlags)
      : fState(values, resourceFlags, record.IsQueryHit()),
        fRecord(record),
        fURL(url),
        fValues(values) {}

  void Run(bool withXjProperties) {
    if (withXjProperties || fRecord.Has(kLaunchPropertiesFetched) || MayHaveLaunchProperties())
      fState.Decide(kLaunchPropertiesFetched | kCanHideExtensionWanted, true);
    if (Is(kVolumeRoot)) ReadVolume();
    if (Is(kPackage) && Is(kContainer) && !IsUnfinished() && !fRecord.IsQueryHit())
      QkBundleGetPackageInfoInDirectory(fURL, fState.type, fState.creator);
    if (Is(kContainer) && IsUnfinished()) ReadResumableCopy();
    if (fValues.creationDate == kBusyFolderDate) ReadProgress();
    if (_QkURLIsPromiseName(fState.name.Held()) && UseStratafileFramework()) ReadPlaceholder();
  }

  FetchedState fState;
  int32_t fStatus = kStatusOK;  // none of these failures ends the fetch

 private:
  bool Is(RecordFlag flag) const { return fState.flags.Has(flag); }
  bool IsUnfinished() const {
    return fValues.creationDate == kBusyFolderDate || fValues.creationDate == kZeroCreationDate;
  }

  // Empty, and the fetch's failure, when the item has none.
  std::string NeededPath() {
    const TString path = TQkURLInfo::FileSystemRepresentation(fURL, /*resolveAgainstBase=*/true);
    if (path.IsEmpty()) fStatus = kStatusNoItem;
    return path.Str();
  }

  // A folder that may be a package or have a translated name is never shown without them.
  bool MayHaveLaunchProperties() {
    if (!Is(kContainer) && !fRecord.IsDataless()) return false;
    const TString& name = fState.name;
    if (!FileSuffix(name).IsEmpty() || name == "Documents"_qk || name == "BDMV"_qk) return true;
    if (Is(kMountTrigger) || !fRecord.IsLocalVolume()) return false;
    const std::string path = NeededPath();
    FileStatus status;
    return !path.empty() && Files::Status(path + "/.localized", status) == kNoError;
  }

  void ReadVolume() {
    if (fState.name != "/"_qk)
      fState.displayName = TQkURLInfo::StringProperty(fURL, kQkURLVolumeLocalizedNameKey);
    if (TQkURLInfo::VolumeIsAll(fURL, kVolumeIsLeftOut)) fStatus = kStatusNotFound;
  }

  void ReadResumableCopy() {
    const TString path = FileSystemPathOf(fURL);
    if (path.IsEmpty() || TQkURLInfo::SourcePathForResumableCopy(fURL).IsEmpty()) return;
    for (const bool flagged : {true, false}) {
      if (ReadXattrNumber<uint64_t>(path.Str(), SourceInodeXattrName(flagged)))
        fState.Decide(kResumableCopyTarget, true);
    }
  }

  void ReadProgress() {
    const std::string path = NeededPath();
    if (fStatus != kStatusOK) return;
    std::vector<uint8_t> text;
    const bool hasProgress = Files::ReadAttribute(XattrItem(path.c_str(), kXattrFollowLink),
                                                  kProgressAttribute, text) == kNoError &&
                             text.size() <= kLongestProgressText;
    fState.Decide(kShowsProgress, hasProgress);
    if (!hasProgress || text.empty()) return;
    fRecord.Set(kShowsProgress);
    fRecord.SetOperationFractionCompleted(FractionOf(std::string(text.begin(), text.end())));
  }

  // A placeholder is shown as the item that it stands for.
  void ReadPlaceholder() {
    const TRef<ZvObject*> value =
        TQkURLInfo::ObjectProperty(fURL, _kQkURLStratafilePlaceholderDictionaryKey, /*fetch=*/true);
    const auto item = qk_cast<QkDictionaryRef>(value.get());
    fState.Decide(kPlaceholder, item);
    if (!item) return;

    const TString name = qk_cast<QkStringRef>(item->objectForKey(ZvURLNameKey));
    const bool isMarkedInvisible = WayfenFlags(fValues.wayfenInfo) & kWayfenIsInvisible;
    fState.Decide(kVisible, !name.BeginsWith("."_qk) && !isMarkedInvisible);
    fState.Decide(kPackage, QkEqual(item->objectForKey(ZvURLIsPackageKey), kQkBooleanTrue));
    fState.Decide(kContainer, QkEqual(item->objectForKey(ZvURLIsDirectoryKey), kQkBooleanTrue));
    const TString promised = _QkURLCopyLogicalNameOfPromiseAtURL(fURL);
    fState.displayName = ColonsToSlashes(name.IsEmpty() ? promised : name);
    fRecord.SetSablewickFlags(kCloudUnknown | kCloudNotDownloaded);
    fRecord.Store(&CloudPart::promisedName, promised);
  }

  const TFSInfo& fRecord;
  const QkURLRef fURL;
  const _QkURLFilePropertyValues& fValues;
};

int32_t StatusOfFailedRead(QkURLRef url, QkErrorRef error) {
  const int32_t status = TranslateQkError(error);
  if (status != kStatusNotFound && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Debug,
               "_QkURLCopyResourcePropertyValuesAndFlags failed %{public}@, status = %{public}@",
               SanitizedURL(url), ZvNumber::with(status));
  }
  return status;
}

}  // namespace

int32_t TFSInfo::FetchProperties(bool withXjProperties) const {
  if (withXjProperties && Has(kLaunchPropertiesFetched)) return kStatusOK;
  const TRef<QkURLRef> url = ItemURL();
  if (!url) return kStatusNoPath;

  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  uint32_t resourceFlags = 0;
  if (const TRef<QkErrorRef> error = _QkURLCopyResourcePropertyValuesAndFlags(
          url.get(), kFetchedValues, returned, &values, kAllResourceFlags, resourceFlags))
    return StatusOfFailedRead(url.get(), error.get());

  Fetcher fetcher(*this, url.get(), values, resourceFlags);
  fetcher.Run(withXjProperties);
  FetchedState& state = fetcher.fState;

  // A hit has its names from its metadata.
  if (!IsQueryHit()) SetItemName(std::move(state.name));
  const std::shared_ptr<TPwItemRecord> hit = MetadataOfHit();
  SetDisplayName(hit ? GetOrFetchDisplayNameForPwItem(*hit) : std::move(state.displayName));
  SetTypeAndCreator(state.type, state.creator);
  // Last, because the flags tell other threads that the rest is there.
  ReplaceFlags(state.decided, state.flags);
  SetIfSavedSearch();

  if (IsApplication() && Has(kVisible) && IsRestricted(QkLocaleCopyCurrent()->countryCode()))
    Set(kVisible, false);
  if (state.flags.Has(kAlias) && !IsSymlink() && IsLocalVolume()) {
    bool isVolume = false;
    bool isContainer = false;
    GetAliasInfoFrom(isVolume, isContainer, nullptr, nullptr);  // notes the kind of its target
  }
  if (UseBaylineFramework() && GetYBItem()) FetchSablewickProperties();
  return fetcher.fStatus;
}

void TFSInfo::FetchEnumeratorProperties() const {
  static const ResourceKeySet keys(IterationFullSetOfPropertyKeys());
  if (!IsVirtual()) QkURLPrefetchResourceProperties(ItemURL().get(), keys);
}

void TFSInfo::SetOperationFractionCompleted(double fraction) const {
  if (!Has(kShowsProgress)) return;
  // Written so that NaN is out of range too.
  const bool isInRange = fraction >= 0 && fraction <= 1;
  Store(&TFSInfoOverflow::operationPercentage, isInRange ? 100 * fraction : 0);
}
