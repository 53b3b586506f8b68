#include "platform/icons/Icon.h"

#include <mutex>
#include <string>
#include <unordered_map>

#include "platform/icons/IconTheme.h"
#include "platform/icons/LastingTable.h"
#include "platform/objects/ObjectSide.h"

namespace {

// The custom icons that somebody holds.
class CustomIcons {
 public:
  // The icon that has this family already, else the candidate, which is then remembered.
  template <class HasFamily>
  TRef<IconRef> share(size_t hash, TRef<IconRef> candidate, HasFamily hasFamily) {
    const std::lock_guard guard(fLock);
    for (auto [entry, end] = fIcons.equal_range(hash); entry != end; ++entry) {
      TRef<IconRef> icon = entry->second.get();
      if (icon && hasFamily(*icon)) return icon;
    }
    if (fIcons.size() >= fSizeOfNextSweep) {
      std::erase_if(fIcons, [](const auto& entry) { return !entry.second.get(); });
      fSizeOfNextSweep = 2 * fIcons.size() + kSmallestSweep;
    }
    fIcons.emplace(hash, TWeakRef<IconRef>(candidate.get()));
    return candidate;
  }

 private:
  static constexpr size_t kSmallestSweep = 32;

  std::mutex fLock;                                           // guards both fields
  std::unordered_multimap<size_t, TWeakRef<IconRef>> fIcons;  // by the hash of their family
  size_t fSizeOfNextSweep = kSmallestSweep;
};

}  // namespace

Icon::Icon(IconFamily family, bool isCustom)
    : ZvObject(isCustom ? Lifetime::Counted : Lifetime::Endless),
      fFamily(std::move(family)),
      fIsCustom(isCustom) {}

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
  static auto& icons = *new CustomIcons;
  const TAutoRef<IconRef> made(new Icon(std::move(*family), /*isCustom=*/true));
  return icons.share(made->fFamily.hash(), made,
                     [&made](const Icon& other) { return other.fFamily == made->fFamily; });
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
