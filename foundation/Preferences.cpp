#include "foundation/Preferences.h"

#include <unistd.h>

#include "platform/objects/Values.h"
#include "platform/system/Bundle.h"
#include "platform/system/Class.h"
#include "platform/system/MissingServices.h"
#include "platform/system/Preferences.h"

namespace {

bool IsYes(QkTypeRef string) {
  for (const QkStringRef yes : {"true"_qk, "1"_qk, "YES"_qk}) {
    if (QkStringCompare(static_cast<QkStringRef>(string), yes, kQkCompareCaseInsensitive) == 0)
      return true;
  }
  return false;
}

}  // namespace

bool PrefsBool(QkStringRef key, bool defaultValue, bool fileBrowserDomain) {
  const QkStringRef domain = fileBrowserDomain ? "com.corvell.wayfen"_qk : "com.corvell.tamsket"_qk;
  const TRef<ZvObject*> value = QkPreferencesCopyValue(key, domain);
  if (!value) return defaultValue;
  switch (value->typeID()) {
    case kQkTypeString:
      return IsYes(value.get());
    case kQkTypeBoolean:
    case kQkTypeNumber:
      return static_cast<QkNumberRef>(value.get())->boolValue();
    default:
      return defaultValue;
  }
}

bool UserDefaultsKey_(QkStringRef key) {
  const TRef<ZvObject*> value = QkPreferencesCopyValue(key, "com.corvell.tamsket"_qk);
  return value && value->typeID() == kQkTypeString && IsYes(value.get());
}

bool UseBaylineFramework() {
  static const bool use =
      PrefsBool("ENABLE_BAYLINE"_qk, true, true) && ZvClassFromString("YBItem") && getuid() != 0;
  return use;
}

bool ReturnToSenderEnabled() {
  static const bool enabled =
      QkFeatureEnabled("Tessilon", "ReturnToSender") && ZvClassFromString("FyDocumentWorkflows");
  return enabled;
}

bool IsEnhancedZelvoEnabled() {
  static const bool enabled =
      QjRegistryCopyProperty("QjDeviceTree:/filesystems", "e-zelvo") != nullptr;
  return enabled;
}

bool IsRunningInWayfen() {
  static const bool running = QkEqual(QkBundle::main()->identifier(), "com.corvell.wayfen"_qk);
  return running;
}
