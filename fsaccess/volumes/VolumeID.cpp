/*
 * Fills an identity from a URL; the boot volume's is read once and then kept.
 */
#include "fsaccess/volumes/VolumeID.h"

#include "fsaccess/items/URLInfo.h"

// fVRefNum is declared first and so is set before fVolumeID, whose initializer reads it.
ROSPVolumeID::ROSPVolumeID(QkURLRef url)
    : fVRefNum(TQkURLInfo::GetVRefNum(url)),
      fVolumeID(static_cast<uint64_t>(
          fVRefNum != 0 ? TQkURLInfo::GetNumericalProperty(url, _kQkURLDeviceRefNumKey) : 0)) {}

ROSPVolumeID ROSPVolumeID::BootVolumeID() {
  static const ROSPVolumeID identity(TQkURLInfo::BootURL().get());
  return identity;
}
