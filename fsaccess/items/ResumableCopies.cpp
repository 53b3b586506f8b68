/*
 * Stamps an unfinished copy with the inode and volume of its source and with a checkpoint, and
 * later judges from these stamps whether the copy can go on from a given source.
 * WriteCopySourceInfo records the identity, CheckPointIfNeeded renews the time after a sync,
 * IsSuspendedCopyOfSource compares, and RemoveCheckPointAttributes clears stamps and marker alike.
 * The state they share lies in the attributes on disk; AreResumableCopiesActive decides whether an
 * inode without a volume is evidence enough.
 */
#include "fsaccess/items/ResumableCopies.h"

#include "foundation/Cast.h"
#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/items/MetadataAttributes.h"
#include "tamsket/Status.h"

namespace {

// False when there is nothing to move.
bool MoveAttribute(const Files::Place& place, const std::string& from, const std::string& to) {
  std::vector<uint8_t> value;
  // An empty value counts as absent and stays under its old name.
  if (Files::ReadAttribute(place, from, value) != kNoError || value.empty()) return false;
  // The old attribute goes only once the new one is written, so a failed write loses nothing. The
  // answer is true even then, as there was something to move.
  if (Files::WriteAttribute(place, to, value) == kNoError) Files::RemoveAttribute(place, from);
  return true;
}

std::string ReadVolumeStamp(const char* path, bool flagged) {
  constexpr size_t kLongest = 256;
  std::vector<uint8_t> bytes;
  Files::ReadAttribute(path, SourceVolumeUUIDXattrName(flagged), bytes);
  // A stamp of more than 256 bytes comes back as empty text, which the caller cannot tell from an
  // empty stamp.
  return bytes.size() <= kLongest ? std::string(bytes.begin(), bytes.end()) : "";
}

}  // namespace

bool TQkURLInfo::EnableResumableCopies() {
  // Read once for the process; a later change of the preference has no effect until the next
  // start.
  static const bool enabled = PrefsBool("WnEnableResumableCopies"_qk, true, true);
  return enabled;
}

bool AreResumableCopiesActive() {
  // In the helper only its client's wish counts; neither the preference nor the host is asked.
  if (gIsHelperProgram) return gHelperResumesCopies;
  return TQkURLInfo::EnableResumableCopies() && IsRunningInWayfen();
}

double CheckPointInterval() {
  return AreResumableCopiesActive() ? 60 : 120;
}

// -- Writing stamps

bool MigrateResumableCopyAttributes(const TQkURLInfo& item) {
  ReachedItem reached;
  if (item.Reach(reached) != 0) return false;
  const Files::Place place = reached.place();
  // The inode decides. Without a flagged inode the volume stamp stays where it is, and so a second
  // call returns false.
  if (!MoveAttribute(place, SourceInodeXattrName(true), SourceInodeXattrName(false))) return false;
  MoveAttribute(place, SourceVolumeUUIDXattrName(true), SourceVolumeUUIDXattrName(false));
  return true;
}

bool TQkURLInfo::WriteCopySourceInfo(const Ptr& source) {
  ReachedItem item;
  if (!source || Reach(item) != 0) return false;
  // The source may itself bear stamps under the flagged names. Whether it had some makes no
  // difference to this copy, so the result is dropped.
  MigrateResumableCopyAttributes(*source);

  const bool isActive = AreResumableCopiesActive();
  const uint64_t inode = source->GetInode();
  const std::string volume = source->VolumeUUID().Str();
  // While inactive, the two stamps are written as a pair or not at all: inode 0 or an empty volume
  // keeps out both. While active, either may stand alone.
  if (inode != 0 && (isActive || !volume.empty()))
    WriteXattrNumber(item.place(), SourceInodeXattrName(false), inode);
  if (!volume.empty() && (isActive || inode != 0)) {
    Files::WriteAttribute(item.place(), SourceVolumeUUIDXattrName(false),
                          std::vector<uint8_t>(volume.begin(), volume.end()));
  }
  // False is the usual answer while inactive, even when the identity has just been stamped,
  // because no first checkpoint is written then.
  return isActive && WriteXattrNumber(item.place(), CheckPointXattrName(),
                                      QkAbsoluteTimeGetCurrent()) == kNoError;
}

int32_t TQkURLInfo::CheckPointIfNeeded(QkAbsoluteTime time) {
  // RefuseLast makes the open fail on a link, so the checkpoint cannot land on the item that the
  // link points to.
  if (const int32_t status =
          Open(OpenFlags::Read, Symlinks::RefuseLast, nullptr, false, false, false))
    return status;
  // A folder's own sync says nothing of the files in it.
  const ErrorNumber error = Files::SyncVolume(fFile.fDescriptor);
  // Stamped only after the sync has succeeded, for the time vouches for what is on the disk. A
  // failure to write the stamp itself is not reported.
  if (error == kNoError) WriteXattrNumber(fFile.fDescriptor, CheckPointXattrName(), time);
  // Closed whatever the sync said; an error of the sync takes precedence over one of closing.
  const int32_t ofClosing = fFile.Close();
  return error ? TranslatePOSIXError(error, PathAsCStr()) : ofClosing;
}

int32_t TQkURLInfo::RemoveCheckPointAttributes() {
  const char* const path = PathAsCStr();
  if (!path) return kStatusNoPath;
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  for (const std::string& name :
       {SourceInodeXattrName(false), SourceVolumeUUIDXattrName(false), SourceInodeXattrName(true),
        SourceVolumeUUIDXattrName(true), CheckPointXattrName()}) {
    // The machine refuses a link or a read-only file before it looks whether there is anything.
    size_t size = 0;
    ErrorNumber error = Files::AttributeSize(item.place(), name, size);
    if (error == kNoError) error = Files::RemoveAttribute(item.place(), name);
    // A missing attribute is passed over. Any other error ends the loop, so that the names after
    // it and the marker stay.
    if (error != kNoError && error != kENOATTR) return TranslatePOSIXError(error, path);
  }
  RemoveMetadataAttributes(item.place(), ZvArray::with({kPwItemResumableCopy}).get());
  return 0;
}

// -- Reading them

bool TQkURLInfo::IsSuspendedCopyOfSource(const char* destination, const Ptr& source,
                                         QkAbsoluteTime& checkpoint) {
  // Cleared first, so that a copy without a checkpoint, or one refused for its inode, leaves 0 and
  // not the caller's old value.
  checkpoint = 0;
  auto inode = ReadXattrNumber<uint64_t>(destination, SourceInodeXattrName(false));
  // The form found here also picks the name of the volume stamp below, so that stamps of the two
  // forms are not mixed.
  const bool isOlderForm = !inode;
  if (isOlderForm) inode = ReadXattrNumber<uint64_t>(destination, SourceInodeXattrName(true));
  // Inode 0 stands for "unknown" and matches nothing, not even a source whose own inode is 0.
  if (!source || inode.value_or(0) == 0 || inode != source->GetInode()) return false;

  if (const auto time = ReadXattrNumber<QkAbsoluteTime>(destination, CheckPointXattrName())) {
    // The negated comparison refuses a NaN as well as a time that is now or in the future.
    if (!(*time < QkAbsoluteTimeGetCurrent())) return false;
    checkpoint = *time;
  }
  const std::string volume = ReadVolumeStamp(destination, isOlderForm);
  // An inode without a volume is enough only while copies are resumed; a volume that is present
  // must match in either case.
  return volume.empty() ? AreResumableCopiesActive() : volume == source->VolumeUUID().Utf8();
}

bool TQkURLInfo::IsSuspendedCopyOfSource(const Ptr& source, QkAbsoluteTime& checkpoint) const {
  return IsSuspendedCopyOfSource(PathAsCStr(), source, checkpoint);
}

TString TQkURLInfo::SourcePathForResumableCopy(QkURLRef url) {
  const TString marker =
      qk_cast<QkStringRef>(_PwItemCopyExAttrWithURL(url, kPwItemResumableCopy).get());
  const int64_t slash = marker.IndexOf(u'/');
  // With the HardwareID "ab" and the source /x/y the marker is "ab/x/y": the slash at 2 divides
  // it, and the path keeps that slash. A marker with no slash, or with one at 0, names no machine
  // and gives an empty path.
  return slash > 0 && marker.SubString(0, slash) == HardwareID() ? marker.SubStringFrom(slash)
                                                                 : TString();
}

// Counts the plain names only, so a copy with flagged stamps does not pass until they have been
// migrated.
bool TQkURLInfo::IsSuspendedCopyAndHasRequiredAttributes() const {
  return !SourcePathForResumableCopy(URL()).IsEmpty() &&
         XattrSize(PathAsCStr(), SourceInodeXattrName(false)) > 0u &&
         XattrSize(PathAsCStr(), SourceVolumeUUIDXattrName(false)) > 0u;
}

bool TQkURLInfo::ModifiedAfterCheckPoint(QkAbsoluteTime checkpoint, bool& withinInterval) const {
  const QkAbsoluteTime changed = GetDateProperty(URL(), kQkURLAttributeModificationDateKey);
  // With a checkpoint of 1000 and an interval of 60, a change at 1059 is within and one at 1060 is
  // not. A change before the checkpoint is within too, so the flag means little unless the result
  // is true.
  withinInterval = changed < checkpoint + CheckPointInterval();
  return changed > checkpoint;
}
