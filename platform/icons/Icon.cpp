/*
 * Makes two kinds of icons and turns them into family data. Icons made from names stay for ever in
 * a table keyed by the list of names, while custom ones are counted and shared through
 * InternedObjects as long as somebody holds them. A named icon has no pictures of its own and asks
 * IconTheme for them when its data are wanted.
 */
#include "platform/icons/Icon.h"

#include <string>

#include "platform/icons/IconTheme.h"
#include "platform/icons/LastingTable.h"
#include "platform/objects/InternedObjects.h"

QkIcon::QkIcon(IconFamily family, bool isCustom)
    : ZvObject(isCustom ? Lifetime::Counted : Lifetime::Endless),
      fFamily(std::move(family)),
      fIsCustom(isCustom) {}

QkIcon::~QkIcon() {
  // Only custom icons are entered in InternedObjects, so only they have an entry to take out.
  if (fIsCustom) InternedObjects<QkIcon>::shared().Forget(this);
}

IconRef QkIcon::withNames(std::span<const std::string_view> names) {
  static auto& icons = *new LastingTable<std::string, QkIcon>;
  std::string key;
  // The zero byte after each name keeps lists apart: "a", "b" gives a different key from "ab".
  for (const std::string_view name : names) key.append(name).push_back('\0');
  return icons.findOrMake(key, [names] {
    std::vector<TRef<ZvObject*>> strings;
    for (const std::string_view name : names) strings.push_back(ZvString::withFileName(name));
    return new QkIcon({.names = ZvArray::with(std::move(strings))}, /*isCustom=*/false);
  });
}

TRef<IconRef> QkIcon::withFamilyData(std::span<const uint8_t> bytes) {
  std::optional<IconFamily> family = IconFamily::parse(bytes);
  if (!family) return nullptr;
  return InternedObjects<QkIcon>::shared().Get(std::move(*family));
}

TRef<IconRef> QkIcon::withPicture(QkDataRef png) {
  const TRef<JzImageRef> image = JzImage::withPNG(png);
  return image ? InternedObjects<QkIcon>::shared().Get(IconFamily{.images = {image}}) : nullptr;
}

TRef<ZvData*> QkIcon::familyData() const {
  if (fIsCustom) return fFamily.data();
  // The names go along with the pictures, so that a custom icon made from these data still knows
  // them. The theme is looked up anew on each call.
  return IconFamily{fFamily.names, IconTheme::ofUser().images(*fFamily.names)}.data();
}

TRef<ZvData*> QkIcon::familyDataWithoutPictures() const {
  return IconFamily{fFamily.names}.data();
}

std::string QkIcon::description() const {
  if (fIsCustom) return "<custom icon>";
  return "<icon " + names()->description() + ">";
}

TRef<ZvObject*> QkIcon::copy() const {
  // An icon never changes, so it can serve as its own copy.
  return const_cast<QkIcon*>(this);
}

TRef<ZvObject*> QkIcon::valueForKey(std::string_view key) const {
  if (key == "names") return fFamily.names;
  if (key != "pictures") return nullptr;
  std::vector<TRef<ZvObject*>> files;
  for (const TRef<JzImageRef>& image : fFamily.images) files.push_back(image->png()->copy());
  return ZvArray::with(std::move(files));
}
