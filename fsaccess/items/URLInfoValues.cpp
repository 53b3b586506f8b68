// Single values of an item, and the predicates that stand on them.
#include "foundation/Cast.h"
#include "foundation/CompareObjects.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Status.h"

namespace {

constexpr int64_t kDatalessFlag = 0x40000000;

// The temporary that holds the value lives until the returned reference has been made, so the raw
// pointer in between stays valid.
TRef<QkDateRef> DateProperty(QkURLRef url, QkStringRef key) {
  return qk_cast<QkDateRef>(TQkURLInfo::ObjectProperty(url, key, true).get());
}

// Each caller picks what stands for a missing date: kZeroCreationDate in GetDateProperty, 0 for
// the dates of creation and modification.
QkAbsoluteTime TimeOr(QkAbsoluteTime missing, const TRef<QkDateRef>& date) {
  return date ? date->absoluteTime() : missing;
}

// A value that is not a number counts as 0, so callers cannot tell it from a stored 0.
int64_t NumberOrZero(QkTypeRef value) {
  const auto* const number = obix_cast<QkNumber>(value);
  return number ? number->int64Value() : 0;
}

}  // namespace

// -- By key

TRef<ZvObject*> TQkURLInfo::ObjectProperty(QkURLRef url, QkStringRef key, bool fetch) {
  // Without fetching, only the URL's cache is asked, and null may just mean that the value was
  // never read. With fetching, the error is dropped, so a null URL, a failure and a missing value
  // all look alike.
  if (!fetch) return _QkURLCopyResourcePropertyForKeyFromCache(url, key);
  TRef<ZvObject*> value;
  if (url) QkURLCopyResourcePropertyForKey(url, key, value);
  return value;
}

bool TQkURLInfo::GetBooleanProperty(QkURLRef url, QkStringRef key) {
  // Only a true value counts. One that is missing or could not be read gives false.
  return QkEqual(ObjectProperty(url, key, true).get(), kQkBooleanTrue);
}

int64_t TQkURLInfo::GetNumericalProperty(QkURLRef url, QkStringRef key) {
  return NumberOrZero(ObjectProperty(url, key, true).get());
}

TString TQkURLInfo::StringProperty(QkURLRef url, QkStringRef key) {
  return qk_cast<QkStringRef>(ObjectProperty(url, key, true).get());
}

QkAbsoluteTime TQkURLInfo::GetDateProperty(QkURLRef url, QkStringRef key) {
  return TimeOr(kZeroCreationDate, DateProperty(url, key));
}

int16_t TQkURLInfo::CachedBooleanProperty(QkURLRef url, QkStringRef key) {
  // This bit separates "known to be false" from "not in the cache": 0 is unknown, 0x100 is false
  // and 0x101 is true.
  constexpr int16_t kIsKnown = 0x100;
  const TRef<ZvObject*> value = ObjectProperty(url, key, false);
  return value ? kIsKnown | QkEqual(value.get(), kQkBooleanTrue) : 0;
}

int32_t TQkURLInfo::SetResourcePropertyForKey(QkURLRef url, QkStringRef key, QkTypeRef value) {
  // One variable serves both steps. If no path URL can be made, it holds the reason and nothing is
  // set. Otherwise the result of setting the value replaces it.
  TRef<QkErrorRef> error;
  if (const TRef<ZvURL*> other = QkURLCreateFilePathURL(url, &error))
    error = QkURLSetResourcePropertyForKey(other.get(), key, value);
  return TranslateQkError(error.get());
}

int32_t TQkURLInfo::CopyPropertyValues(QkURLRef url, uint64_t requested, uint64_t& returned,
                                       _QkURLFilePropertyValues* values) {
  // Cleared before the check for null, so that a caller who looks at the bits after a failure does
  // not find old ones.
  returned = 0;
  if (!url) return kStatusNoItem;
  uint32_t flags = 0;
  return TranslateQkError(
      _QkURLCopyResourcePropertyValuesAndFlags(url, requested, returned, values, 0, flags).get());
}

int64_t TQkURLInfo::StatFlags() const {
  return GetNumericalProperty(_kQkURLFileFlagsKey);
}

// -- Dates

QkAbsoluteTime TQkURLInfo::MissingDateValue() {
  return kMissingDate;
}

QkAbsoluteTime TQkURLInfo::GetModificationDate() const {
  // 0 is also a real point in time. Callers who must know whether there is a date should use
  // CopyModificationDate and test for null, and likewise for the creation date.
  return TimeOr(0, CopyModificationDate());
}

QkAbsoluteTime TQkURLInfo::GetCreationDate() const {
  return TimeOr(0, CopyCreationDate());
}

TRef<QkDateRef> TQkURLInfo::CopyModificationDate() const {
  return DateProperty(URL(), kQkURLContentModificationDateKey);
}

TRef<QkDateRef> TQkURLInfo::CopyCreationDate() const {
  return DateProperty(URL(), kQkURLCreationDateKey);
}

QkDateRef TQkURLInfo::GetZeroCreationDate() {
  // Made once, at the first call, and never released, since detach gives up the reference that
  // would free it. Callers therefore share one object and must not release it.
  static const QkDateRef date = ZvDate::with(kZeroCreationDate).detach();
  return date;
}

QkDateRef TQkURLInfo::GetMagicBusyCreationDate() {
  static const QkDateRef date = ZvDate::with(kBusyFolderDate).detach();
  return date;
}

// -- Ownership, type and identity

TRef<QkFileSecurityRef> TQkURLInfo::CopySecurity() const {
  return obix_cast<QkFileSecurity>(ObjectProperty(URL(), kQkURLFileSecurityKey, true));
}

uint32_t TQkURLInfo::GetOwner() const {
  const TRef<QkFileSecurityRef> security = CopySecurity();
  // A missing security and an unset owner both give 0, which is root's number too. CopySecurity is
  // the way to tell them apart.
  return security ? security->owner.value_or(0) : 0;
}

uint32_t TQkURLInfo::GetUserGroups() const {
  const TRef<QkFileSecurityRef> security = CopySecurity();
  return security ? security->group.value_or(0) : 0;
}

uint16_t TQkURLInfo::GetMode() const {
  const TRef<QkFileSecurityRef> security = CopySecurity();
  return security ? static_cast<uint16_t>(security->mode.value_or(0)) : 0;
}

WayfenInfo TQkURLInfo::CopyWayfenInfo() const {
  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  CopyPropertyValues(URL(), kResourceValueWayfenInfo, returned, &values);
  return values.wayfenInfo;
}

uint32_t TQkURLInfo::GetType() const {
  return WayfenType(CopyWayfenInfo());
}

uint32_t TQkURLInfo::GetCreator() const {
  return WayfenCreator(CopyWayfenInfo());
}

TString TQkURLInfo::VolumeUUID() const {
  return StringProperty(URL(), kQkURLVolumeUUIDStringKey);
}

uint64_t TQkURLInfo::GetInode() const {
  return static_cast<uint64_t>(GetNumericalProperty(_kQkURLInodeNumberKey));
}

uint64_t TQkURLInfo::GetObjectIdentifier() const {
  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  CopyPropertyValues(URL(), kResourceValueFile, returned, &values);
  return values.file;
}

// -- Predicates

bool TQkURLInfo::UserIsOwner() const {
  return GetUserID() == GetOwner();
}

bool TQkURLInfo::IsTrash() const {
  // Goes by the name alone, wherever the item lies.
  const TString name = Name();
  return name == ".Trash"_qk || name == ".Trashes"_qk;
}

bool TQkURLInfo::IsRootItem() const {
  // True for items directly inside the root folder of a volume, as it is the parent that is asked
  // about.
  return GetBooleanProperty(_kQkURLParentDirectoryIsVolumeRootKey);
}

bool TQkURLInfo::IsHardlink() const {
  // A file with a single name has a count of 1, and an unreadable count reads as 0, so neither
  // passes.
  return GetNumericalProperty(kQkURLLinkCountKey) >= 2;
}

bool TQkURLInfo::IsDataless() const {
  return StatFlags() & kDatalessFlag;
}

bool TQkURLInfo::IsClientHandleableFault() {
  // A folder without its data is left out here, but a folder that is itself a fault still counts.
  return IsFault() || (IsDataless() && !IsDirectory());
}

bool TQkURLInfo::IsDropBox() {
  // A folder that one may enter and put things into but not list. With mode 0733, that is what
  // everyone but the owner sees.
  return IsDirectory() && !IsReadable() && IsWritable() && IsExecutable();
}

bool TQkURLInfo::ShouldSkip(int64_t maxSize, bool skipUnreadable) {
  // The order matters: folders are never skipped, whatever their type or readability, and the size
  // is asked for last. A limit below 1 means no limit. With a limit of 100, a file of 100 bytes
  // stays and one of 101 is skipped.
  if (IsDirectory()) return false;
  if (skipUnreadable && !IsReadable()) return true;
  // Lock files are passed over, except in a package, where they are part of its contents.
  if (GetType() == kLockFileType && !IsInPackage()) return true;
  return maxSize >= 1 && GetNumericalProperty(kQkURLTotalFileSizeKey) > maxSize;
}

bool TQkURLInfo::EffectiveUserCanRead(bool* isOwner) {
  // Without a place for the second answer nothing is looked up, so false does not mean unreadable
  // in that case. Otherwise the owner is filled in even if the item cannot be read.
  if (!isOwner) return false;
  const bool isReadable = IsReadable();
  *isOwner = GetOwner() == GetuidToUse();
  return isReadable;
}

int64_t TQkURLInfo::SablewickLogicalSize() const {
  // This reference keeps the dictionary alive while the cast pointer below is used. An item
  // without a placeholder gives 0, not its ordinary size.
  const TRef<ZvObject*> value =
      ObjectProperty(URL(), _kQkURLStratafilePlaceholderDictionaryKey, true);
  const auto placeholder = qk_cast<QkDictionaryRef>(value.get());
  return placeholder ? NumberOrZero(placeholder->objectForKey(ZvURLFileSizeKey)) : 0;
}

bool TQkURLInfo::LessThan(const Ptr& other) const {
  // Sorts by name only, so items with equal names in different folders are equivalent in this
  // order, though the operator below, which compares URLs, tells them apart.
  return Name().StringCompare(other->Name()) < 0;
}

bool TQkURLInfo::operator==(const TQkURLInfo& other) const {
  return CompareQkObjects(URL(), other.URL());
}

TRef<QkDictionaryRef> TQkURLInfo::CopyDictFromDataFork(QkURLRef url) {
  return QkPropertyListReadDictionary(url);
}
