// What an item's record tells of the volume that the item lies on.
#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "platform/volumes/FileSystemKinds.h"
#include "platform/volumes/VolumeCalls.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/Status.h"

namespace {

using Record = VolumeInfoRecord;

// A fixed unit for rounding and for the record. The volume is not asked for its own block size.
constexpr uint64_t kBlockSize = 4096;

// Pairs each flag of the volume with its flag in the record. ReadFlags goes through the table
// twice, to build its request and to translate the answer, so a new row needs no other change
// there.
constexpr struct {
  VolumeFlag source;
  Record::Flag flag;
} kFlags[] = {
    {kVolumeIsLocal, Record::kIsLocal},
    {kVolumeSupportsKernelCopy, Record::kSupportsFileCopy},
    {kVolumeSupportsCloning, Record::kSupportsCloning},
    {kVolumeSupportsHardLinks, Record::kSupportsHardLinks},
    {kVolumeSupportsHiddenFiles, Record::kSupportsHiddenFiles},
    {kVolumeSupportsSymbolicLinks, Record::kSupportsSymbolicLinks},
    {kVolumeIsCaseSensitive, Record::kIsCaseSensitive},
    {kVolumeSupportsAccessLists, Record::kSupportsAccessLists},
    {kVolumeFindsPathsOfIdentifiers, Record::kHasPathsFromIdentifiers},
};

// Fills in the identifier and signature and derives the legacy flags from one of them. If the
// volume cannot be asked, all of these keep their empty values.
int32_t ReadFormat(QkURLRef url, Record& record) {
  constexpr uint16_t kCA = 0x4341;
  constexpr uint16_t kAC = 0x4143;
  constexpr uint16_t kBD = 0x4244;
  FSVolumeInfo info;
  if (const int32_t status = FSGetVolumeInfo(TQkURLInfo::GetVRefNum(url), info)) return status;
  record.filesystemID = info.filesystemID;
  record.signature = info.signature;
  // An identifier of 0 or kSignatureInIdentifier says nothing about the format itself, and the
  // signature decides instead.
  const bool hasIdentifier = info.filesystemID != 0 && info.filesystemID != kSignatureInIdentifier;
  const uint16_t code = hasIdentifier ? info.filesystemID : info.signature;
  if (code == kCA) record.flags |= Record::kIsLegacyCA;
  if (code == kAC) record.flags |= Record::kIsLegacyAC;
  // The combined flag comes on top of the one before: kAC sets both, kBD only this one.
  if (code == kAC || code == kBD) record.flags |= Record::kIsLegacyACOrBD;
  return 0;
}

int32_t ReadFlags(QkURLRef url, Record& record) {
  // This bit stands outside the table because its meaning is turned round: the record's flag is
  // set when the volume's is absent.
  uint64_t mask = kVolumeTellsItsSizes;
  for (const auto& [source, flag] : kFlags) mask |= source;
  uint64_t flags = 0;
  if (const TRef<QkErrorRef> error = _QkURLGetVolumePropertyFlags(url, mask, flags))
    return TranslateQkError(error.get());
  for (const auto& [source, flag] : kFlags) {
    if (flags & source) record.flags |= flag;
  }
  if (!(flags & kVolumeTellsItsSizes)) record.flags |= Record::kHasNoVolumeSizes;
  return 0;
}

int32_t ReadFreeSpace(QkURLRef url, Record& record) {
  TRef<ZvObject*> value;
  if (const TRef<QkErrorRef> error =
          QkURLCopyResourcePropertyForKey(url, kQkURLVolumeAvailableCapacityKey, value))
    return TranslateQkError(error.get());
  const auto available = static_cast<uint64_t>(qk_cast<QkNumberRef>(value.get())->int64Value());
  // Rounds up to whole blocks: 10000 goes down to 8192 and then up to 12288. An exact multiple
  // such as 8192 is kept, where adding a block regardless would give 12288.
  const uint64_t roundedDown = available - available % kBlockSize;
  const uint64_t roundedUp = roundedDown == available ? available : roundedDown + kBlockSize;
  record.blockSize = kBlockSize;
  // Just below the top of the 64-bit range, adding a block wraps round to 0, and the value rounded
  // down is then the larger one.
  record.freeBytes = std::max(roundedUp, roundedDown);  // the smaller one has overflowed
  return 0;
}

}  // namespace

int32_t TQkURLInfo::GetVolumeInfoRecord(QkURLRef url, VolumeInfoRecord& record) {
  // Reset before anything can fail, so that an old record never passes for a new answer.
  record = {};
  if (!url) return kStatusNoItem;
  // This status is held back while the rest is read, so a volume with an unknown format still gets
  // its flags and free space. A failure in one of the later steps ends the work and is returned in
  // its place.
  const int32_t formatStatus = ReadFormat(url, record);
  if (const int32_t status = ReadFlags(url, record)) return status;
  if (const int32_t status = ReadFreeSpace(url, record)) return status;
  return formatStatus;
}

int32_t TQkURLInfo::GetVolumeInfoRecord(VolumeInfoRecord& record) const {
  return GetVolumeInfoRecord(CreateQkURLRef().get(), record);
}

int16_t TQkURLInfo::GetVRefNum(QkURLRef url) {
  // 0 is the answer for every failure, and a null URL is not even logged. The rest of the method,
  // after the value is returned, only serves the log and does not change the result.
  if (!url) return 0;
  TRef<ZvObject*> value;
  const TRef<QkErrorRef> error =
      QkURLCopyResourcePropertyForKey(url, _kQkURLVolumeRefNumKey, value);
  if (value) return static_cast<int16_t>(qk_cast<QkNumberRef>(value.get())->int64Value());

  if (!LogWithVantlogEnabled()) return 0;
  if (error) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "TQkURLInfo::GetVRefNum error %@ for URL %{public}@", error, SanitizedURL(url));
  }
  // Mount triggers and URLs that are not files may lack a number without a message. For other URLs
  // this can follow the error message above, so one call may write two lines.
  if (url->isFileURL() && !GetBooleanProperty(url, kQkURLIsMountTriggerKey)) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "No _kQkURLVolumeRefNumKey property for URL %{public}@", SanitizedURL(url));
  }
  return 0;
}

bool TQkURLInfo::VolumeIsAll(QkURLRef url, uint64_t mask) {
  uint64_t flags = 0;
  // All the asked flags must be set, not just some. With an empty mask this is true whenever the
  // volume can be asked, and an error always gives false.
  return !_QkURLGetVolumePropertyFlags(url, mask, flags) && flags == mask;
}

bool TQkURLInfo::IsLocalVolume() const {
  return GetBooleanProperty(kQkURLVolumeIsLocalKey);
}

bool TQkURLInfo::IsQuarantinedVolume() const {
  return GetBooleanProperty(_kQkURLVolumeIsQuarantinedKey);
}

bool TQkURLInfo::SupportsCompression() const {
  return VolumeIsAll(URL(), kVolumeSupportsCompression);
}

TRef<QkURLRef> TQkURLInfo::CopyVolumeURL() const {
  // Null if the value is missing or could not be fetched.
  return qk_cast<QkURLRef>(ObjectProperty(URL(), kQkURLVolumeURLKey, true).get());
}

// -- The system's own volume

bool TQkURLInfo::AreOnSameVolume(const Ptr& a, const Ptr& b) {
  return a->GetVRefNum() == b->GetVRefNum();
}

bool TQkURLInfo::IsOnSystemVolume() const {
  return GetVRefNum() == GetBootVRefNum();
}

bool TQkURLInfo::IsSystemRestricted() const {
  // The item's flag counts only on the system volume. The same flag on another disk has no effect
  // here or in IsNoUnlink.
  return GetBooleanProperty(_kQkURLIsRestrictedKey) && IsOnSystemVolume();
}

bool TQkURLInfo::IsNoUnlink() const {
  return GetBooleanProperty(_kQkURLIsSystemNoUnlinkKey) && IsOnSystemVolume();
}

// A system volume that is in no group holds the users' files too, and is open to them.
bool TQkURLInfo::IsSystemRestrictionEffective() const {
  // There are two separate ways to be restricted. The first goes by the item's own flag. The
  // second covers everything on the system volume, flagged or not, as long as the volume is in a
  // unified group and is not writable.
  return (SkorrinEnabled() && IsSystemRestricted()) ||
         (HasUnifiedVolumeGroup() && !ROSPIsReadWrite() && IsOnSystemVolume());
}
