// Icons. The library draws nothing: an icon tells a client what to draw, by names of the desktop's
// icon theme or by pictures of its own.
//
// Equal icons are one object while anyone holds it, so pointers are compared. An icon never
// changes, and any thread may use it. ItemIcons.h finds the icons of types and items.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/icons/IconFamily.h"
#include "platform/objects/Collections.h"

class QkIcon final : public ZvObject {
 public:
  // The icon of these theme names, the best first. It lives for ever and costs nothing to hold.
  static IconRef withNames(std::span<const std::string_view> names);
  static IconRef withNames(std::initializer_list<std::string_view> names) {
    return withNames(std::span(names.begin(), names.size()));
  }
  // A custom icon from icon family data. Null when the bytes are damaged.
  static TRef<IconRef> withFamilyData(std::span<const uint8_t> bytes);
  // Null when the data are no PNG file.
  static TRef<IconRef> withPicture(QkDataRef png);

  bool isCustom() const { return fIsCustom; }
  // Strings. A custom icon has names only when it was made from an icon of the theme.
  QkArrayRef names() const { return fFamily.names.get(); }
  // The PNG file of a custom icon; null when it has only names.
  QkDataRef largestPicture() const {
    return fFamily.images.empty() ? nullptr : fFamily.images.back()->png();
  }

  // The names and the pictures of every size, as IconFamily.h stores them. Reads the theme's files
  // unless the icon is custom.
  TRef<ZvData*> familyData() const;
  TRef<ZvData*> familyDataWithoutPictures() const;

  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  // "names", and "pictures": the PNG files of a custom icon as data, the smallest first.
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  template <class>
  friend class InternedObjects;

  explicit QkIcon(IconFamily family, bool isCustom = true);
  ~QkIcon() override;

  const IconFamily& value() const { return fFamily; }
  static size_t KeyOf(const IconFamily& family) { return family.hash(); }

  const IconFamily fFamily;
  const bool fIsCustom;
};
