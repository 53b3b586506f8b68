#include "platform/icons/Icon.h"

#include <string>

#include "platform/icons/IconTheme.h"
#include "platform/icons/LastingTable.h"
#include "platform/objects/InternedObjects.h"

Icon::Icon(IconFamily family, bool isCustom)
    : ZvObject(isCustom ? Lifetime::Counted : Lifetime::Endless),
      fFamily(std::move(family)),
      fIsCustom(isCustom) {}

Icon::~Icon() {
  if (fIsCustom) InternedObjects<Icon>::shared().Forget(this);
}

IconRef Icon::withNames(std::span<const std::string_view> names) {
  static auto& icons = *new LastingTable<std::string, Icon>;
  std::string key;
  for (const std::string_view name : names) key.append(name).push_back('\0');
  return icons.findOrMake(key, [names] {
    std::vector<TRef<ZvObject*>> strings;
    for (const std::string_view name : names) strings.push_back(ZvString::withFileName(name));
    return new Icon({.names = ZvArray::with(std::move(strings))}, /*isCustom=*/false);
  });
}

TRef<IconRef> Icon::withFamilyData(std::span<const uint8_t> bytes) {
  std::optional<IconFamily> family = IconFamily::parse(bytes);
  if (!family) return nullptr;
  return InternedObjects<Icon>::shared().Get(std::move(*family));
}

TRef<ZvData*> Icon::familyData() const {
  if (fIsCustom) return fFamily.data();
  return IconFamily{fFamily.names, IconTheme::ofUser().images(*fFamily.names)}.data();
}

TRef<ZvData*> Icon::familyDataWithoutPictures() const {
  return IconFamily{fFamily.names}.data();
}

std::string Icon::description() const {
  if (fIsCustom) return "<custom icon>";
  return "<icon " + names()->description() + ">";
}

TRef<ZvObject*> Icon::copy() const {
  return const_cast<Icon*>(this);
}

TRef<ZvObject*> Icon::valueForKey(std::string_view key) const {
  if (key == "names") return fFamily.names;
  if (key != "pictures") return nullptr;
  std::vector<TRef<ZvObject*>> files;
  for (const TRef<JzImageRef>& image : fFamily.images) files.push_back(image->png()->copy());
  return ZvArray::with(std::move(files));
}
