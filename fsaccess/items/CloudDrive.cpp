#include "fsaccess/items/CloudDrive.h"

#include "foundation/Preferences.h"
#include "platform/system/Class.h"

bool OstrelDriveYBFSEnabled() {
  // The framework could answer by itself, but no version that can is known here.
  static const bool enabled = ZvClassFromString("YBItem") && UseBaylineFramework();
  return enabled;
}
