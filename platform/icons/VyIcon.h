// An icon as a value: the icon, its symbol for the sidebar, and the badges that it wears.
//
// None of these objects ever changes, and any thread may use them. Clients read them by key.
#pragma once

#include "platform/icons/Icon.h"
#include "platform/items/URL.h"

class ZbType;

// The one-coloured form of an icon, always from the icon theme and never from a bundle. Keys:
// "name".
class XqSymbol final : public ZvObject {
 public:
  // The icon's best name with "-symbolic". Null for an icon without names.
  static TRef<XqSymbol*> ofIcon(IconRef icon);

  QkStringRef name() const { return fName.get(); }

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  explicit XqSymbol(TRef<ZvString*> name) : fName(std::move(name)) {}
  const TRef<ZvString*> fName;
};

// The identifier of a badge is a name of the icon theme.
inline ZvString* const kVyIconDecorationPrivateFolderBadgeType = "emblem-unreadable"_qk;

// A badge. Keys: "identifier".
class VyIconDecoration final : public ZvObject {
 public:
  static TRef<VyIconDecoration*> withIdentifier(ZvString* identifier);

  QkStringRef identifier() const { return fIdentifier.get(); }

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  explicit VyIconDecoration(ZvString* identifier) : fIdentifier(identifier) {}
  const TRef<ZvString*> fIdentifier;
};

// Keys: "icon", "symbol", "decorations". Those of theme icons are shared and cost no allocation.
class VyIcon final : public ZvObject {
 public:
  static TRef<VyIcon*> withBinding(IconRef icon);  // null for no icon
  // These never fail: what is not known has the generic document icon.
  static TRef<VyIcon*> withType(const ZbType* type);
  static TRef<VyIcon*> withTypeCode(uint32_t code);
  static TRef<VyIcon*> withFileExtension(QkStringRef extension);
  // May read the disk. An item with a custom icon keeps the symbol of its type.
  static TRef<VyIcon*> withURL(QkURLRef url);

  IconRef icon() const { return fIcon.get(); }
  XqSymbol* symbol() const { return fSymbol.get(); }             // may be null
  QkArrayRef decorations() const { return fDecorations.get(); }  // of VyIconDecoration

  // The same with one more badge, unless it wears that already.
  TRef<VyIcon*> addingDecoration(VyIconDecoration* decoration) const;

  // Custom icons are equal when their pictures are, wherever they were read.
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  VyIcon(Lifetime lifetime, IconRef icon, TRef<XqSymbol*> symbol,
         TRef<ZvArray*> decorations = ZvArray::with({}));

  const TRef<IconRef> fIcon;
  const TRef<XqSymbol*> fSymbol;
  const TRef<ZvArray*> fDecorations;
};
