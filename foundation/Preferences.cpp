#include "foundation/Preferences.h"

#include "platform/Preferences.h"
#include "platform/Values.h"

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
    case QkTypeID::String:
      return IsYes(value.get());
    case QkTypeID::Boolean:
    case QkTypeID::Number:
      return static_cast<QkNumberRef>(value.get())->boolValue();
    default:
      return defaultValue;
  }
}

bool UserDefaultsKey_(QkStringRef key) {
  const TRef<ZvObject*> value = QkPreferencesCopyValue(key, "com.corvell.tamsket"_qk);
  return value && value->typeID() == QkTypeID::String && IsYes(value.get());
}
