/*
 * Completes a record before anything is copied: it refuses sources of the wrong kind, asks the
 * destination what it can hold, and finds out whether an interrupted copy can go on.
 */
#include "copyengine/CopyRecord.h"

#include "foundation/StatusTranslation.h"
#include "platform/files/CarriedAttributes.h"
#include "tamsket/Status.h"

int32_t CopyRecord::Prepare() {
  if (!source || !source->URL() || !destination || !destination->URL()) return kStatusNoPath;
  // Devices, sockets and pipes end here, with the same status as a missing path.
  if (!source->IsDirectory() && !source->IsSymbolicLink() && !source->IsRegularFile())
    return kStatusNoPath;
  source->GetVolumeInfoRecord(sourceVolume);
  destination->GetVolumeInfoRecord(destinationVolume);
  largestFile = destination->GetNumericalProperty(kQkURLVolumeMaximumFileSizeKey);
  if (const ErrorNumber error = Files::Status(place.folder.descriptor(), destinationStatus))
    return TranslatePOSIXError(error, destination->PathAsCStr());
  keepsAttributes = Files::KeepsAttributes(place.folder.descriptor());
  isSyncedAsWhole = Files::IsSyncedAsWhole(destinationStatus);
  if (resolution == kResolutionNone) return 0;

  TQkURLInfo::Ptr target;
  QkAbsoluteTime time = 0;
  destination->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(
      TString(), ZvString::withFileName(place.name), target);
  // No target, or one that is no interrupted copy of this source, is not an error; the checkpoint
  // just stays unset.
  if (target && target->IsSuspendedCopyOfSource(source, time)) checkpoint = time;
  return 0;
}
