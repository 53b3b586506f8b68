/*
 * Turns the names of items into the text that is shown, with slashes for colons. The extension
 * goes only when the item is marked to hide it and the preference does not show all of them; the
 * split into components looks at neither.
 */
#include "platform/items/DisplayName.h"

#include <algorithm>

#include "platform/system/Preferences.h"

namespace {

TRef<ZvString*> WithSlashes(const QkString& text) {
  // Without a colon there is nothing to replace, and no buffer of units is built.
  if (!text.find(*":"_qk, text.fullRange())) return static_cast<ZvString*>(text.copy().get());
  std::u16string units = text.characters(text.fullRange());
  std::ranges::replace(units, u':', u'/');
  return ZvString::withCharacters(units);
}

TRef<ZvString*> WithoutExtension(const QkString& name) {
  const size_t extension = name.pathExtension()->length();
  // For "report.txt" the length is 10 and the extension 3, so 6 units stay and the dot goes too.
  return extension ? name.substring({0, name.length() - extension - 1}) : WithSlashes(name);
}

}  // namespace

bool _XjGetShowAllExtensionsPreference() {
  return QkPreferencesGetInteger("ShowAllExtensions"_qk, "com.corvell.rivenset"_qk) != 0;
}

TRef<ZvString*> DisplayName(const QkString& name, bool hasHiddenExtension) {
  const bool hides = hasHiddenExtension && !_XjGetShowAllExtensionsPreference();
  return WithSlashes(hides ? *WithoutExtension(name) : name);
}

TRef<ZvArray*> DisplayNameComponents(const QkString& name) {
  std::vector<TRef<ZvObject*>> parts = {WithSlashes(*WithoutExtension(name))};
  const TRef<ZvString*> extension = name.pathExtension();
  if (extension->length() > 0) parts.push_back(WithSlashes(*extension));
  return ZvArray::with(std::move(parts));
}
