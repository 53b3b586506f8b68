#include "fsaccess/items/HardwareID.h"

#include "platform/system/PlatformUUID.h"

const TString& HardwareID() {
  static const TString& identifier = *new TString(QjPlatformUUID());
  return identifier;
}
