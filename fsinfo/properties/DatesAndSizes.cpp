// Dates, sizes and counts. Each kind of record has them from its own source: the disk, the metadata
// of a hit, a provider, or the totals of a folder that was sized.
#include "foundation/Cast.h"
#include "foundation/Preferences.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/cloud/CloudValues.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/items/Placeholder.h"
#include "platform/metadata/MetadataKeys.h"

using enum RecordFlag;

namespace {

using Kind = FSInfoVirtualType;
using Values = _QkURLFilePropertyValues;

bool HasNoDates(const TFSInfo& item) {
  return item.Has(kNeverFetched) || item.VirtualType() == Kind::RecentDocuments;
}

bool HasNoSizes(const TFSInfo& item) {
  return item.Has(kNeverFetched) || item.VirtualType() == Kind::CloudLibrary;
}

QkAbsoluteTime DateOfHit(const TFSInfo& hit, QkStringRef attribute) {
  const std::shared_ptr<TPwItemRecord> metadata = hit.MetadataRecord();
  return metadata ? metadata->GetOrFetchTimeAttribute(attribute, /*fetch=*/true) : kMissingDate;
}

int64_t SizeOfHit(const TFSInfo& hit) {
  const std::shared_ptr<TPwItemRecord> metadata = hit.MetadataRecord();
  return metadata ? metadata->GetOrFetchInt64Attribute(kPwItemLogicalSize) : kSizeUnavailable;
}

int64_t ForkSize(const TFSInfo& item, ResourceValue value, uint64_t Values::*size) {
  if (HasNoSizes(item)) return kSizeUnknown;
  if (item.VirtualType() == Kind::ProviderDomain) return 0;
  const std::optional<Values> values = item.ReadValue(value);
  return values ? static_cast<int64_t>((*values).*size) : kSizeUnknown;
}

int64_t Total(const TFSInfo& folder, int64_t TFolderSizeRecord::*total) {
  const std::optional<TFolderSizeRecord> totals = folder.Stored(&TFSInfoOverflow::folderSize);
  return totals ? (*totals).*total : kSizeUnknown;
}

int64_t SizeInPlaceholder(QkURLRef url) {
  const TRef<ZvObject*> value =
      TQkURLInfo::ObjectProperty(url, _kQkURLStratafilePlaceholderDictionaryKey, /*fetch=*/true);
  const auto item = qk_cast<QkDictionaryRef>(value.get());
  const auto* const size =
      item ? obix_cast<QkNumber>(item->objectForKey(ZvURLFileSizeKey)) : nullptr;
  return size ? size->int64Value() : kSizeUnknown;
}

// Such a folder is not downloaded for the sake of its count. Its link count is no help either: here
// that tells the subfolders at best.
int64_t CountOfDatalessFolder(const TFSInfo& folder) {
  if (!IsItemOfCloudDrive(folder) || !IsEnhancedZelvoEnabled()) return kSizeUnavailable;
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(folder.ItemURL().get());
  const TRef<QkNumber*> count = obix_cast<QkNumber>(
      TQkURLInfo::ObjectProperty(url.get(), kQkURLDirectoryEntryCountKey, /*fetch=*/true));
  return count ? count->int64Value() : kSizeUnavailable;
}

bool IsCounted(QkURLRef child, bool visibleOnly) {
  const TString name = child->lastPathComponent();
  if (name == TQkURLInfo::GetPropertyStoreName() || name.Utf8() == kStoreDraftName ||
      name == ".localized"_qk)
    return false;

  constexpr uint32_t kOrdinary =
      kResourceIsRegularFile | kResourceIsDirectory | kResourceIsSymbolicLink;
  uint32_t flags = 0;
  _QkURLGetResourcePropertyFlags(child, kOrdinary | (visibleOnly ? +kResourceIsHidden : 0), flags);
  if (!(flags & kOrdinary)) return false;
  return !(flags & kResourceIsHidden) ||
         (!OstrelDriveYBFSEnabled() && _QkURLIsPromiseName(name.Held()));
}

int32_t AnswerSize(const PropertyRead& read, int64_t (TFSInfo::*size)() const) {
  read.record.Set(kSizesWanted);
  if (!read.record.Has(kSizesKnown) && !read.record.IsQueryHit()) {
    const int64_t guess = (read.record.*size)();
    // A provider's size becomes final by being read. When it was the sizer that has finished
    // meanwhile, the guess is from before its totals.
    if (!read.record.Has(kSizesKnown)) return read.Answer(guess, kStatusNotFetched);
  }
  return read.Answer((read.record.*size)());
}

int32_t AnswerTotal(const PropertyRead& read, int64_t TFolderSizeRecord::*total) {
  read.record.Set(kSizesWanted);
  return read.Answer(Total(read.record, total));
}

int32_t SetDate(const PropertyWrite& write, QkStringRef key, QkAbsoluteTime current) {
  return write.With<QkAbsoluteTime>([&](QkAbsoluteTime time) {
    return time == current ? kStatusOK : write.record.SetTimeProperty(key, time);
  });
}

}  // namespace

// -- Dates

QkAbsoluteTime TFSInfo::GetCreationDate() const {
  if (HasNoDates(*this) || fVirtualType == Kind::ProviderDomain) return kMissingDate;
  if (IsQueryHit()) return DateOfHit(*this, kPwItemContentCreationDate);
  if (const auto values = ReadValue(kResourceValueCreationDate)) return values->creationDate;
  return fVirtualType == Kind::CloudLibrary ? LibraryCreationDate(*this) : 0;
}

QkAbsoluteTime TFSInfo::GetModificationDate() const {
  if (HasNoDates(*this) || fVirtualType == Kind::ProviderDomain) return kMissingDate;
  if (IsQueryHit()) return DateOfHit(*this, kPwItemFSContentChangeDate);
  if (fVirtualType == Kind::CloudLibrary) return LibraryModificationDate(*this);
  const auto values = ReadValue(kResourceValueContentModificationDate);
  return values ? values->contentModificationDate : kMissingDate;
}

QkAbsoluteTime TFSInfo::GetDateAddedDate() const {
  if (HasNoDates(*this) || fVirtualType == Kind::CloudLibrary) return kMissingDate;
  if (IsQueryHit()) return DateOfHit(*this, kPwItemDateAdded);
  return TQkURLInfo::GetDateProperty(ItemURL().get(), kQkURLAddedToDirectoryDateKey);
}

// -- Sizes

int64_t TFSInfo::GetDataLogicalSize() const {
  const TRef<YBItem*> item = GetYBItem();
  if (item && !HasNoSizes(*this) && fVirtualType != Kind::ProviderDomain)
    return DocumentSizeOf(*item);
  return ForkSize(*this, kResourceValueDataSize, &Values::dataSize);
}

int64_t TFSInfo::GetDataPhysicalSize() const {
  return ForkSize(*this, kResourceValueDataAllocatedSize, &Values::dataAllocatedSize);
}

int64_t TFSInfo::GetResourceLogicalSize() const {
  return ForkSize(*this, kResourceValueForkSize, &Values::forkSize);
}

int64_t TFSInfo::GetResourcePhysicalSize() const {
  return ForkSize(*this, kResourceValueForkAllocatedSize, &Values::forkAllocatedSize);
}

int64_t TFSInfo::GetLogicalSize() const {
  if (HasNoSizes(*this)) return kSizeUnknown;
  if (IsQueryHit()) return SizeOfHit(*this);
  if (const std::optional<int64_t> size = LogicalSizeFromProvider(*this)) return *size;
  if (fVirtualType == Kind::ProviderDomain) return 0;
  if (Has(kPlaceholder)) return SizeInPlaceholder(ItemURL().get());
  if (Has(kCloudBackupPlaceholder)) return kSizeUnknown;
  if (IsContainer()) return GetDeepLogicalSize();
  return TQkURLInfo::GetNumericalProperty(ItemURL().get(), kQkURLTotalFileSizeKey);
}

int64_t TFSInfo::GetPhysicalSize() const {
  if (HasNoSizes(*this)) return kSizeUnknown;
  if (IsQueryHit()) return SizeOfHit(*this);
  if (fVirtualType == Kind::ProviderDomain) return 0;
  if (!IsContainer() || (Has(kPlaceholder) && IsPackage()))
    return TQkURLInfo::GetNumericalProperty(ItemURL().get(), kQkURLTotalFileAllocatedSizeKey);
  if (UseBaylineFramework() && GetYBItem() && IsDataless()) return 0;
  return Total(*this, &TFolderSizeRecord::fPhysicalSize);
}

int64_t TFSInfo::GetDeepLogicalSize() const {
  return Total(*this, &TFolderSizeRecord::fLogicalSize);
}

std::optional<TFolderSizeRecord> TFSInfo::FolderStats() const {
  return Has(kSizesKnown) && IsContainer() ? Stored(&TFSInfoOverflow::folderSize) : std::nullopt;
}

std::optional<TFolderSizeRecord> TFSInfo::TakeFolderSizeRecord() {
  const std::lock_guard guard(fLock);
  return fOverflow ? std::exchange(fOverflow->folderSize, std::nullopt) : std::nullopt;
}

void TFSInfo::SetFolderSizeRecord(std::optional<TFolderSizeRecord> record) {
  Store(&TFSInfoOverflow::folderSize, record);
}

int64_t TFSInfo::GetFlatItemCount(bool visibleOnly) const {
  if (IsDataless()) return CountOfDatalessFolder(*this);
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(ItemURL().get());
  if (!url) return 0;

  ResourceKeySet keys;
  keys.add(visibleOnly ? ResourceKey::IsHidden : ResourceKey::FileResourceType);
  TRef<QkErrorRef> error;
  const TRef<QkURLEnumeratorRef> children =
      QkURLEnumerator::make(url.get(), kQkURLEnumeratorDefaultBehavior, keys, error);
  if (!children) return IsContainer() ? kSizeUnavailable : 0;

  int64_t count = 0;
  for (TRef<ZvURL*> child; children->next(child, error) != QkURLEnumeratorResult::End;)
    count += !error && IsCounted(child.get(), visibleOnly);
  return count;
}

// -- Properties

int32_t PropertyFunctions::SetCreationDate(const PropertyWrite& write) {
  if (write.record.IsVirtual()) return kStatusNoValue;
  return SetDate(write, kQkURLCreationDateKey, write.record.GetCreationDate());
}

int32_t PropertyFunctions::SetModificationDate(const PropertyWrite& write) {
  return SetDate(write, kQkURLContentModificationDateKey, write.record.GetModificationDate());
}

int32_t PropertyFunctions::GetLogicalSize(const PropertyRead& read) {
  return AnswerSize(read, &TFSInfo::GetLogicalSize);
}

int32_t PropertyFunctions::GetPhysicalSize(const PropertyRead& read) {
  return AnswerSize(read, &TFSInfo::GetPhysicalSize);
}

int32_t PropertyFunctions::GetDeepItemCount(const PropertyRead& read) {
  return AnswerTotal(read, &TFolderSizeRecord::fItemCount);
}

int32_t PropertyFunctions::GetDeepVisibleItemCount(const PropertyRead& read) {
  return AnswerTotal(read, &TFolderSizeRecord::fVisibleItemCount);
}

int32_t PropertyFunctions::GetFlatItemCount(const PropertyRead& read) {
  return read.Answer(read.record.GetFlatItemCount(HasAny(read.options, kCountVisibleOnly)));
}
