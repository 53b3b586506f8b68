// What a volume is and can do, found out once when its record is made.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

struct VolumeTraits {
  bool fIsLocal = false;
  bool fIsAutomounted = false;
  bool fIsAutofs = false;
  bool fDontBrowse = false;
  bool fRenameRefused = false;

  bool fIsBootVolume = false;
  bool fOnBootDevice = false;
  bool fIsRemovable = false;
  bool fIsInternal = false;
  bool fIsDiskImage = false;
  bool fIsOpticalMedia = false;
  bool fIsMediaPlayer = false;
  bool fIsMobileBackup = false;
  bool fHasBackupStore = false;

  bool fIsJournaled = false;
  bool fIsCaseSensitive = false;
  bool fHasNoVolumeSizes = false;
  bool fHasNoRootDirectoryTimes = false;
  bool fWritesStores = false;

  bool fSupportsHardLinks = false;
  bool fSupportsCloning = false;
  bool fSupportsExtendedSecurity = false;
  bool fSupportsImmutableFiles = false;
  bool fSupportsAccessPermissions = false;
  bool fSupportsFileReferenceURLs = false;
  bool fSupportsNotifications = false;
  bool fSupportsRemoteEvents = false;  // changes that other machines make are reported

  // Fills what the volume's root tells by its flags and keys. Returns a status.
  int32_t Read(QkURLRef root);
};
