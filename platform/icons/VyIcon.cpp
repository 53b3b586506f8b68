#include "platform/icons/VyIcon.h"

#include <string>
#include <vector>

#include "platform/icons/ItemIcons.h"
#include "platform/icons/LastingTable.h"

// -- XqSymbol

TRef<XqSymbol*> XqSymbol::ofIcon(IconRef icon) {
  if (!icon || icon->names()->count() == 0) return nullptr;
  const auto name = static_cast<QkStringRef>(icon->names()->objectAtIndex(0));
  return TAutoRef<XqSymbol*>(new XqSymbol(ZvString::withFileName(SymbolicIconName(name->utf8()))));
}

bool XqSymbol::isEqual(QkTypeRef other) const {
  const auto* const symbol = dynamic_cast<const XqSymbol*>(other);
  return symbol && fName->isEqualToString(*symbol->fName);
}

size_t XqSymbol::hash() const {
  return fName->hash();
}

std::string XqSymbol::description() const {
  return "<symbol " + fName->description() + ">";
}

TRef<ZvObject*> XqSymbol::valueForKey(std::string_view key) const {
  return key == "name" ? fName : nullptr;
}

// -- VyIconDecoration

TRef<VyIconDecoration*> VyIconDecoration::withIdentifier(ZvString* identifier) {
  return TAutoRef<VyIconDecoration*>(new VyIconDecoration(identifier));
}

bool VyIconDecoration::isEqual(QkTypeRef other) const {
  const auto* const decoration = dynamic_cast<const VyIconDecoration*>(other);
  return decoration && fIdentifier->isEqualToString(*decoration->fIdentifier);
}

size_t VyIconDecoration::hash() const {
  return fIdentifier->hash();
}

std::string VyIconDecoration::description() const {
  return "<badge " + fIdentifier->description() + ">";
}

TRef<ZvObject*> VyIconDecoration::valueForKey(std::string_view key) const {
  return key == "identifier" ? fIdentifier : nullptr;
}

// -- VyIcon

VyIcon::VyIcon(Lifetime lifetime, IconRef icon, TRef<XqSymbol*> symbol, TRef<ZvArray*> decorations)
    : ZvObject(lifetime),
      fIcon(icon),
      fSymbol(std::move(symbol)),
      fDecorations(std::move(decorations)) {}

TRef<VyIcon*> VyIcon::withBinding(IconRef icon) {
  if (!icon) return nullptr;
  if (icon->isCustom()) {
    return TAutoRef<VyIcon*>(new VyIcon(Lifetime::Counted, icon, XqSymbol::ofIcon(icon)));
  }
  static auto& shared = *new LastingTable<IconRef, VyIcon>;
  return shared.findOrMake(
      icon, [icon] { return new VyIcon(Lifetime::Endless, icon, XqSymbol::ofIcon(icon)); });
}

TRef<VyIcon*> VyIcon::withType(const ZbType* type) {
  return withBinding(IconOfType(type));
}

TRef<VyIcon*> VyIcon::withTypeCode(uint32_t code) {
  return withBinding(SystemIcon(code));
}

TRef<VyIcon*> VyIcon::withFileExtension(QkStringRef extension) {
  return withBinding(_XjBindingCreateWithTypeInfo(/*creator=*/0, /*type=*/0, extension));
}

TRef<VyIcon*> VyIcon::withURL(QkURLRef url) {
  const IconRef plain = PlainIconOfItem(url);
  const TRef<IconRef> custom = CustomIconOfItem(url);
  if (!custom) return withBinding(plain);
  return TAutoRef<VyIcon*>(new VyIcon(Lifetime::Counted, custom.get(), XqSymbol::ofIcon(plain)));
}

TRef<VyIcon*> VyIcon::addingDecoration(VyIconDecoration* decoration) const {
  if (fDecorations->containsObject(decoration)) return const_cast<VyIcon*>(this);
  std::vector<TRef<ZvObject*>> decorations(fDecorations->begin(), fDecorations->end());
  decorations.emplace_back(decoration);
  return TAutoRef<VyIcon*>(
      new VyIcon(Lifetime::Counted, icon(), fSymbol, ZvArray::with(std::move(decorations))));
}

bool VyIcon::isEqual(QkTypeRef other) const {
  const auto* const value = dynamic_cast<const VyIcon*>(other);
  return value && fIcon == value->fIcon && ObjectEqual()(fSymbol, value->fSymbol) &&
         fDecorations->isEqual(value->decorations());
}

size_t VyIcon::hash() const {
  return fIcon->hash();
}

std::string VyIcon::description() const {
  return fIcon->description();
}

TRef<ZvObject*> VyIcon::valueForKey(std::string_view key) const {
  if (key == "icon") return fIcon;
  if (key == "symbol") return fSymbol;
  if (key == "decorations") return fDecorations;
  return nullptr;
}
