/*
 * Answers questions about one volume by asking the platform with the volume's number, and
 * translates the replies. Facts that may change, such as the root URL or the read-only state, are
 * asked for on each call. Others, such as the mount point and the format text, are kept in the
 * record under fLock. Methods that fill such a value ask without holding the lock, so a slow disk
 * holds up no thread that only needs the lock, and two threads may ask at once.
 */
#include "fsaccess/volumes/VolumeInfo.h"

#include "foundation/Cast.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/Identities.h"
#include "platform/formats/PropertyList.h"
#include "platform/system/MissingServices.h"
#include "platform/volumes/VolumeCalls.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/Status.h"

namespace {

TString ReadSystemVersion(TRef<QkURLRef> place) {
  for (ZvString* name : {"System"_qk, "Library"_qk, "Mornbase"_qk, "SystemVersion.plist"_qk}) {
    if (place) place = ZvURL::fileURL(place.get(), name, false);
  }
  const TRef<QkDictionaryRef> values = place ? QkPropertyListReadDictionary(place.get()) : nullptr;
  if (!values) return {};
  const auto text = [&](QkStringRef key) {
    return qk_cast<QkStringRef>(values->objectForKey(key));
  };
  const QkStringRef version = text("ProductUserVisibleVersion"_qk);
  if (!version || !gIsInternalBuild) return version;
  return TString(version) + " (" + text("BuildVersion"_qk) + ")";
}

AccountKind KindOfAccount(bool isGroup) {
  return isGroup ? AccountKind::Group : AccountKind::User;
}

}  // namespace

// A new URL, whose values are read when they are asked for. Null when the volume is gone.
TRef<QkURLRef> TFSVolumeInfo::CurrentRoot() const {
  FSVolumeInfo info;
  FSGetVolumeInfo(VRefNum(), info);
  return info.root;
}

TRef<QkURLRef> TFSVolumeInfo::CopyVolumeURLForVRefnum(int16_t vRefNum) {
  FSVolumeInfo info;
  if (FSGetVolumeInfo(vRefNum, info) != 0) return nullptr;
  return QkURLCreateFileReferenceURL(info.root.get());
}

int32_t TFSVolumeInfo::VolumeSuitableAsBackupTarget(QkURLRef url, int16_t vRefNum,
                                                    bool caseSensitive) {
  FSVolumeInfo info;
  if (const int32_t status = FSGetVolumeInfo(vRefNum, info)) return status;
  uint64_t flags = 0;
  if (const TRef<QkErrorRef> error =
          _QkURLGetVolumePropertyFlags(url, kVolumeIsCaseSensitive | kVolumeIsJournaled, flags))
    return TranslateQkError(error.get());
  // Unjournaled volumes with the native signature come out as kFormatUnjournaled and are refused
  // here. The format is judged before the case, so a volume that fails both gets this status.
  if (FormatOfSignature(info.signature, info.filesystemID, flags & kVolumeIsJournaled) !=
      kVolumeFormatNative)
    return kStatusWrongVolumeFormat;
  return ((flags & kVolumeIsCaseSensitive) != 0) == caseSensitive ? 0 : kStatusWrongVolumeCase;
}

TString TFSVolumeInfo::BSDName() const {
  if (!fContainerDevice) return {};
  // ParseDeviceName() drops what follows the index, so a device "/dev/disk0s2s1" is named
  // "disk0s2" here.
  return fContainerDevice->container + "s" + std::to_string(fContainerDevice->index);
}

TString TFSVolumeInfo::GetMountPoint() const {
  const std::lock_guard guard(fLock);
  return fMountPoint;
}

void TFSVolumeInfo::SetMountPoint() {
  const TRef<QkURLRef> root = CurrentRoot();
  if (!root) return;
  const TString path = root->path();
  const std::lock_guard guard(fLock);
  fMountPoint = path;
  // The trash path may belong to the old place. Both change under one lock, so whoever sees the
  // new mount point no longer finds the old trash path.
  fTrashPath.reset();
}

bool TFSVolumeInfo::IsReadOnly() const {
  using enum FSInfoVirtualType;
  switch (fVirtualType) {
    case None:
      return IsVolumeReadOnly(VRefNum());
    case AllCloudAccounts:
    case AllCloudLibraries:
    case AllDataSeparatedCloudLibraries:
    case CloudLibrariesInBackup:
      return true;
    default:
      return false;
  }
}

bool TFSVolumeInfo::IsIgnoreOwnership() const {
  // A virtual volume is never asked and so reports that it ignores owners.
  bool arePermissionsInUse = false;
  if (!IsVirtual()) _FSGetVolumePermissions(VRefNum(), arePermissionsInUse);
  return !arePermissionsInUse;
}

bool TFSVolumeInfo::IsSSD() const {
  std::unique_lock guard(fLock);
  if (fIsSSD) return *fIsSSD;
  guard.unlock();
  const bool isSSD = IsVolumeOnSolidState(VRefNum());
  guard.lock();
  return fIsSSD.emplace(isSSD);
}

bool TFSVolumeInfo::ShouldUseReadDir() const {
  if (!CanUseReadDir() || !fRootInfo || fRootInfo->VirtualType() != FSInfoVirtualType::None ||
      fFormat == kVolumeFormatNone || fFormat == kVolumeFormatNFS || fTraits.fIsAutofs)
    return false;
  // An SMB volume on the network qualifies only here, while no stores are written to it; with
  // stores on, its format fails the test below. NFS was already ruled out above.
  if (!fTraits.fIsLocal && !ShouldWriteNetworkPropertyStores()) return true;
  return fFormat == kFormatOldNative || fFormat == kFormatUnjournaled ||
         fFormat == kVolumeFormatNative;
}

const TString& TFSVolumeInfo::SystemBuildVersion() const {
  // Runs once for the life of the record, so an empty result stays too, and the returned reference
  // can be read without a lock.
  std::call_once(fSystemBuildVersionIsRead, [&] {
    if (!fTraits.fIsAutofs && !fTraits.fIsAutomounted && !IsVirtual() &&
        FormatIsOfTheSystem(fFormat))
      fSystemBuildVersion = ReadSystemVersion(CurrentRoot());
  });
  return fSystemBuildVersion;
}

bool TFSVolumeInfo::SetIsNetworkRemoteDisk(bool on) {
  // exchange() lets only the thread that really flips the flag touch the count. With two volumes
  // switched on and then off, the four calls return true, false, false, true.
  if (fIsNetworkRemoteDisk.exchange(on) == on) return false;
  return on ? ++gMountedNetworkRemoteDisks == 1 : --gMountedNetworkRemoteDisks == 0;
}

// -- The description of the format

TString TFSVolumeInfo::VolumeFormatString() const {
  const TString format =
      TQkURLInfo::StringProperty(CurrentRoot().get(), kQkURLVolumeLocalizedFormatDescriptionKey);
  // Never empty, because an empty fFormatString means that nothing was read yet.
  return format.IsEmpty() ? TString("?"_qk) : format;
}

bool TFSVolumeInfo::VolumeFormatFetched() const {
  const std::lock_guard guard(fLock);
  return !fFormatString.IsEmpty();
}

TString TFSVolumeInfo::GetVolumeFormatString() const {
  const TString format = VolumeFormatFetched() ? TString() : VolumeFormatString();
  const std::lock_guard guard(fLock);
  // The first answer stored wins, so threads that asked at the same time return the same text.
  if (fFormatString.IsEmpty()) fFormatString = format;
  return fFormatString;
}

bool TFSVolumeInfo::SyncVolumeProperties(std::set<Property>& changed) {
  if (!VolumeFormatFetched()) return false;
  const TString format = VolumeFormatString();
  const std::lock_guard guard(fLock);
  if (std::exchange(fFormatString, format) == format) return false;
  changed.insert(prVolumeFormatString);
  return true;
}

// -- Hidden names

bool TFSVolumeInfo::MayHaveHiddenList() const {
  return fRootInfo && fRootInfo->QkURL() && !fTraits.fIsAutofs && !fTraits.fIsAutomounted &&
         !IsVirtual();
}

void TFSVolumeInfo::ReadHiddenListFile() {
  if (!MayHaveHiddenList()) return;
  if (const TRef<QkURLRef> root = CurrentRoot()) fHiddenNames.ReadFileIn(root.get());
}

bool TFSVolumeInfo::IsHiddenFile(const TString& name) const {
  // The conditions come first, so a volume that may have no list hides nothing by name, not even
  // the names that HiddenNames knows without a file.
  return MayHaveHiddenList() && fHiddenNames.Contains(name);
}

// -- Users and groups

int32_t TFSVolumeInfo::MapUserOrGroupUUIDToName(bool isGroup, QkUUIDRef uuid,
                                                TRef<ZvString*>& name) const {
  return _FSMapUUIDToName(KindOfAccount(isGroup), uuid, name);
}

int32_t TFSVolumeInfo::MapNameToUserOrGroupUUID(bool isGroup, QkStringRef name,
                                                TRef<QkUUID*>& uuid) const {
  return _FSMapNameToUUID(KindOfAccount(isGroup), name, uuid);
}

int32_t TFSVolumeInfo::MapUserOrGroupIDToName(bool isGroup, uint32_t id, TString& name) const {
  // The answer goes through a local, so 'name' keeps its old value when the lookup fails.
  TRef<ZvString*> found;
  const int32_t status = _FSMapIDToName(KindOfAccount(isGroup), id, found);
  if (status == 0) name = found.get();
  return status;
}

int32_t TFSVolumeInfo::MapNameToUserOrGroupID(bool isGroup, const TString& name,
                                              uint32_t& id) const {
  return _FSMapNameToID(KindOfAccount(isGroup), name.Held(), id);
}
