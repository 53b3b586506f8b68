#include "fsaccess/volumes/VolumeTraits.h"

#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/system/SpecialFolders.h"
#include "platform/volumes/VolumeValues.h"

int32_t VolumeTraits::Read(QkURLRef root) {
  fSupportsImmutableFiles =
      TQkURLInfo::GetBooleanProperty(root, kQkURLVolumeSupportsImmutableFilesKey);
  fSupportsAccessPermissions =
      TQkURLInfo::GetBooleanProperty(root, kQkURLVolumeSupportsAccessPermissionsKey);

  uint64_t flags = 0;
  if (const TRef<QkErrorRef> error = _QkURLGetVolumePropertyFlags(root, ~uint64_t{0}, flags))
    return TranslateQkError(error.get());
  fIsLocal = flags & kVolumeIsLocal;
  fIsAutomounted = flags & kVolumeIsAutomounted;
  fDontBrowse = flags & (kVolumeIsNotBrowsed | kVolumeIsMobileBackup);
  fRenameRefused = !(flags & kVolumeCanBeRenamed) || _QkURLIsProtectedDirectory(root);
  fIsRemovable = flags & kVolumeIsRemovable;
  fIsInternal = flags & kVolumeIsInternal;
  fIsDiskImage = flags & kVolumeIsDiskImage;
  fIsOpticalMedia = flags & kVolumeIsOptical;
  fIsMediaPlayer = flags & kVolumeIsMediaPlayer;
  fIsMobileBackup = flags & kVolumeIsMobileBackup;
  fIsJournaled = flags & kVolumeIsJournaled;
  fIsCaseSensitive = flags & kVolumeIsCaseSensitive;
  fHasNoVolumeSizes = !(flags & kVolumeTellsItsSizes);
  fHasNoRootDirectoryTimes = flags & kVolumeHasNoRootDates;
  fSupportsHardLinks = flags & kVolumeSupportsHardLinks;
  fSupportsCloning = flags & kVolumeSupportsCloning && !UserDefaultsKey_("DisableCloning"_qk);
  fSupportsExtendedSecurity = flags & kVolumeSupportsAccessLists;
  fSupportsRemoteEvents = flags & kVolumeReportsRemoteEvents && !fIsAutomounted;
  return 0;
}
