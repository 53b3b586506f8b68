// Asks udisks2 to do with a disk what the kernel allows only to root.
//
// The service may ask the user for a password, and a slow disk may take minutes to finish writing,
// so a call waits as long as it takes. Any thread may call.
//
// Devices go by the kernel's name, "sdb1". EPERM means that there is no service, that it does not
// know the device, or that it refuses too; EBUSY that the device is in use; EIO any other failure.
#pragma once

#include <string>

#include "platform/objects/ErrorNumbers.h"

namespace DiskService {

// Removes one mount of the device. When there are several, the service chooses.
ErrorNumber Unmount(const std::string& device);

// Each takes a whole disk.
ErrorNumber DetachImage(const std::string& disk);
ErrorNumber EjectMedium(const std::string& disk);
ErrorNumber PowerOff(const std::string& disk);

}  // namespace DiskService
