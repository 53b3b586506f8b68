// Who owns an item, what the user may do with it, and what the system forbids.
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/items/ExtendedAccess.h"

using enum RecordFlag;

namespace {

constexpr std::pair<ExtendedAccess, RecordFlag> kFlagsOfAccess[] = {
    {kMayAddFiles, kCanAddFiles},
    {kMayAddFolders, kCanAddFolders},
    {kMayDeleteFolder, kCanDelete},
    {kMayAddAndDeleteChildren, kCanAddAndDeleteChildren},
};
constexpr uint32_t kAllAccess =
    kMayAddFiles | kMayAddFolders | kMayDeleteFolder | kMayAddAndDeleteChildren;

template <class T>
T SecurityField(const TFSInfo& item, std::optional<T> QkFileSecurity::*field) {
  const TRef<QkFileSecurityRef> security = item.CopyPermissions();
  return security ? ((*security).*field).value_or(0) : 0;
}

// Writes this field alone. The record's other three may be old, and would undo later changes; and
// its mode would give a program back the set-user-ID bit that a new owner takes away.
template <class T>
int32_t SetSecurityField(const TFSInfo& item, std::optional<T> QkFileSecurity::*field, T value) {
  _QkURLFilePropertyValues known;
  uint64_t returned = 0;
  if (const int32_t status = TQkURLInfo::CopyPropertyValues(
          item.ItemURL().get(), kResourceValueSecurity, returned, &known))
    return status;
  item.Set(kPermissionsFetched);
  if ((*known.security).*field == value) return kStatusOK;

  const TRef<QkFileSecurityRef> change = QkFileSecurity::make();
  (*change).*field = value;
  return item.SetProperty(kQkURLFileSecurityKey, change.get());
}

// Only a real folder can refuse any of the four.
bool HasAccessOfItsOwn(const TFSInfo& item) {
  return !item.IsVirtual() && item.IsContainer() && item.QkURL();
}

}  // namespace

// -- Owner, group and mode

TRef<QkFileSecurityRef> TFSInfo::CopyPermissions() const {
  if (!ItemURL()) return nullptr;
  const auto values = ReadValue(kResourceValueSecurity);
  Set(kPermissionsFetched);
  return values ? values->security : nullptr;
}

uint32_t TFSInfo::GetOwner() const {
  return SecurityField(*this, &QkFileSecurity::owner);
}

uint32_t TFSInfo::GetUserGroups() const {
  return SecurityField(*this, &QkFileSecurity::group);
}

uint16_t TFSInfo::GetMode() const {
  return static_cast<uint16_t>(SecurityField(*this, &QkFileSecurity::mode));
}

int32_t TFSInfo::SetOwner(uint32_t owner) {
  return SetSecurityField(*this, &QkFileSecurity::owner, owner);
}

int32_t TFSInfo::SetUserGroups(uint32_t group) {
  return SetSecurityField(*this, &QkFileSecurity::group, group);
}

int32_t TFSInfo::SetModeDetails(uint16_t mode) {
  constexpr mode_t kPermissionBits = 07777;
  return SetSecurityField(*this, &QkFileSecurity::mode, mode & kPermissionBits);
}

// -- The user's rights

uint32_t TFSInfo::GetUserID() {
  return TQkURLInfo::GetUserID();
}

uint16_t TFSInfo::GetUserAccess() const {
  const RecordFlags flags = Flags();
  return (flags.Has(kReadable) ? kUserMayRead : 0) | (flags.Has(kWritable) ? kUserMayWrite : 0) |
         (flags.Has(kSearchable) ? kUserMaySearch : 0);
}

bool TFSInfo::UserCanChangeLock() const {
  if (!IsVirtual() && !UserIsRoot() && !UserIsOwner()) return false;
  return !Has(kSystemLocked);
}

bool TFSInfo::IsDropBox() const {
  return IsContainer() && !Has(kReadable) && Has(kWritable) && Has(kSearchable);
}

bool TFSInfo::IsIgnoreOwnership() const {
  if (Has(kMountTrigger)) return false;
  const Volume volume =
      TFSVolumeInfo::GetVolumeInfoForNoSync(TFSVolumeInfo::GetMapKey(GetVolumeID(), fVirtualType));
  return volume && volume->IsIgnoreOwnership();
}

bool TFSInfo::HasExtendedUserAccess() const {
  RecordFlags assumed = kExtendedAccessFlags;
  if (!HasAccessOfItsOwn(*this)) assumed.Set(kExtendedAccessFetched);

  // In one step, so that the assumption never replaces what another thread has just found out.
  uint64_t old = fFlags;
  do {
    if (RecordFlags(old).Has(kExtendedAccessFetched)) return true;
  } while (!fFlags.compare_exchange_weak(old, old | assumed.Bits()));
  return assumed.Has(kExtendedAccessFetched);
}

bool TFSInfo::SetExtendedUserAccess() const {
  uint32_t access = kAllAccess;
  if (HasAccessOfItsOwn(*this) && _URLGetExtendedUserAccess(QkURL().get(), kAllAccess, access))
    access = 0;

  RecordFlags granted;
  for (const auto& [right, flag] : kFlagsOfAccess) granted.Set(flag, access & right);
  const bool changes = granted != (Flags() & kExtendedAccessFlags);
  ReplaceFlags(kExtendedAccessFlags, granted | kExtendedAccessFetched);
  return changes;
}

// -- What the system forbids even the administrator

bool TFSInfo::IsSystemRestricted() const {
  return !Has(kNeverFetched) &&
         TQkURLInfo::GetBooleanProperty(ItemURL().get(), _kQkURLIsRestrictedKey);
}

bool TFSInfo::IsSystemRestrictionEffective() const {
  return TQkURLInfo::SkorrinEnabled() && IsSystemRestricted() &&
         TQkURLInfo::IsVolumePelkProtected(GetVRefNum());
}

bool TFSInfo::IsNoUnlink() const {
  return !Has(kNeverFetched) &&
         TQkURLInfo::GetBooleanProperty(ItemURL().get(), _kQkURLIsSystemNoUnlinkKey) &&
         TQkURLInfo::IsVolumePelkProtected(GetVRefNum());
}

bool TFSInfo::IsNoUnlinkEffective() const {
  return TQkURLInfo::SkorrinEnabled() && IsNoUnlink();
}

// -- Properties

int32_t PropertyFunctions::SetOwner(const PropertyWrite& write) {
  return write.With<int32_t>(
      [&](int32_t owner) { return write.record.SetOwner(static_cast<uint32_t>(owner)); });
}

int32_t PropertyFunctions::SetUserGroups(const PropertyWrite& write) {
  return write.With<int32_t>(
      [&](int32_t group) { return write.record.SetUserGroups(static_cast<uint32_t>(group)); });
}

int32_t PropertyFunctions::SetMode(const PropertyWrite& write) {
  return write.With<int16_t>(
      [&](int16_t mode) { return write.record.SetModeDetails(static_cast<uint16_t>(mode)); });
}

int32_t PropertyFunctions::SetPermissions(const PropertyWrite& write) {
  return write.With<QkFileSecurityRef>([&](QkFileSecurityRef security) {
    return write.record.SetProperty(kQkURLFileSecurityKey, security);
  });
}

int32_t PropertyFunctions::SetIsLocked(const PropertyWrite& write) {
  return write.With<bool>([&](bool locked) {
    const TFSInfo& item = write.record;
    // A record that was never fetched does not know of a lock.
    if (locked == item.IsLocked() && !item.Has(kNeverFetched)) return kStatusOK;
    return item.SetProperty(kQkURLIsUserImmutableKey, QkBooleanWith(locked));
  });
}
