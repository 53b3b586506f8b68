/*
 * Asks the platform for its UUID on the first call and keeps that string for good.
 */
#include "fsaccess/HardwareID.h"

#include "platform/PlatformUUID.h"

const TString& HardwareID() {
  static const TString& identifier = *new TString(QjPlatformUUID());
  return identifier;
}
