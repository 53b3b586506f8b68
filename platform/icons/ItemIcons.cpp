#include "platform/icons/ItemIcons.h"

#include <array>
#include <vector>

#include "platform/icons/LastingTable.h"
#include "platform/icons/StoredIcon.h"
#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"
#include "platform/types/ItemType.h"
#include "platform/types/TypeCodes.h"

namespace {

IconRef IconOfDeclaredType(const ZbType* type) {
  // These share the generic icons, so that a provisional icon that was right is seen as no change.
  if (type == ZbTypeDirectory()) return SystemIcon(kGenericFolderIcon);
  if (type == ZbTypeApplication()) return SystemIcon(kGenericApplicationIcon);
  if (type == ZbTypeItem() || type == ZbTypeData()) return SystemIcon(kGenericDocumentIcon);

  static auto& icons = *new LastingTable<const ZbType*, QkIcon>;
  return icons.findOrMake(type, [type] {
    const std::vector<std::string_view> names(type->iconNames().begin(), type->iconNames().end());
    return QkIcon::withNames(names);
  });
}

IconRef SidebarVariant(IconRef icon) {
  static auto& icons = *new LastingTable<IconRef, QkIcon>;
  return icons.findOrMake(icon, [icon] {
    const size_t count = icon->names()->count();
    std::vector<std::string> names(2 * count);
    for (size_t i = 0; i < count; ++i) {
      names[count + i] = static_cast<QkStringRef>(icon->names()->objectAtIndex(i))->utf8();
      names[i] = SymbolicIconName(names[count + i]);
    }
    return QkIcon::withNames(std::vector<std::string_view>(names.begin(), names.end()));
  });
}

// Null for a file whose type only its contents tell.
IconRef IconFromFacts(QkURLRef url, const ItemFacts& facts) {
  if (facts.flags & kResourceIsVolume) {
    return SystemIcon(facts.flags & kItemIsOnLocalVolume ? kGenericHardDiskIcon
                                                         : kGenericFileServerIcon);
  }
  const ZbType* const type = TypeFromFacts(*url->lastPathComponent(), facts);
  return type ? IconOfType(type) : nullptr;
}

IconRef PlainIcon(QkURLRef url, const ItemFacts& facts) {
  const IconRef icon = IconFromFacts(url, facts);
  return icon ? icon : IconOfType(TypeFromContents(url));
}

bool HasCustomIcon(const ItemFacts& facts) {
  return WayfenFlags(facts.wayfenInfo) & kWayfenHasCustomIcon;
}

VKStatus CachedIcon(QkURLRef url, TRef<IconRef>& icon) {
  ItemFacts facts;
  url->knownValues().getFacts(facts);
  if ((facts.known & kTypeFacts) != kTypeFacts || HasCustomIcon(facts)) return kStatusIconNotCached;
  const IconRef known = IconFromFacts(url, facts);
  if (!known) return kStatusIconNotCached;
  icon = known;
  return kStatusOK;
}

}  // namespace

IconRef SystemIcon(uint32_t type) {
  struct Row {
    uint32_t type;
    IconRef icon;
  };
  static const std::array<Row, 9> kRows = {{
      {kGenericDocumentIcon, QkIcon::withNames({"text-x-generic"})},
      {kGenericFolderIcon, QkIcon::withNames({"folder"})},
      {kGenericApplicationIcon, QkIcon::withNames({"application-x-executable"})},
      {kGenericHardDiskIcon, QkIcon::withNames({"drive-harddisk"})},
      {kGenericFileServerIcon, QkIcon::withNames({"folder-remote", "network-server"})},
      {kComputerIcon, QkIcon::withNames({"computer"})},
      {kQueryIcon, QkIcon::withNames({"folder-saved-search", "system-search"})},
      {kPlaceholderIcon, QkIcon::withNames({"content-loading", "image-loading"})},
      {kSearchIndexItemIcon, QkIcon::withNames({"emblem-shared", "text-x-generic"})},
  }};
  for (const Row& row : kRows) {
    if (row.type == type) return row.icon;
  }
  return kRows.front().icon;
}

IconRef IconOfType(const ZbType* type, IconVariant variant) {
  const IconRef icon =
      type ? IconOfDeclaredType(type->nearestDeclaredType()) : SystemIcon(kGenericDocumentIcon);
  return variant == IconVariant::Sidebar ? SidebarVariant(icon) : icon;
}

IconRef IconOfTypeIdentifier(QkStringRef identifier, IconVariant variant) {
  return IconOfType(identifier ? ZbType::typeWithIdentifier(identifier).get() : nullptr, variant);
}

std::string SymbolicIconName(std::string_view name) {
  constexpr std::string_view kEnding = "-symbolic";
  return std::string(name).append(name.ends_with(kEnding) ? "" : kEnding);
}

IconRef _XjBindingCreateWithTypeInfo(uint32_t /*creator*/, uint32_t type, QkStringRef suffix) {
  if (suffix) {
    const TRef<ZbType*> bySuffix = ZbType::typeWithFilenameExtension(suffix, ZbTypeItem());
    if (bySuffix && bySuffix->isDeclared()) return IconOfType(bySuffix.get());
  }
  if (type == 0) return SystemIcon(kGenericDocumentIcon);
  const TRef<ZvString*> identifier = ZbTypeCreatePreferredIdentifierForTag(
      kZbTagClassOSType, ZbCreateStringForOSType(type).get(), kZbTypeData);
  return ZbTypeIsDynamic(identifier.get()) ? SystemIcon(type)
                                           : IconOfTypeIdentifier(identifier.get());
}

IconRef PlainIconOfItem(QkURLRef url) {
  ItemFacts facts;
  if (KnowFacts(url, kTypeFacts, facts) != kNoError) return SystemIcon(kGenericDocumentIcon);
  return PlainIcon(url, facts);
}

TRef<IconRef> CustomIconOfItem(QkURLRef url) {
  ItemFacts facts;
  if (KnowFacts(url, kTypeFacts, facts) != kNoError || !HasCustomIcon(facts)) return nullptr;
  return ReadStoredIcon(*url->path(), facts);
}

VKStatus _XjGetIconRefForURL(QkURLRef url, uint32_t flags, TRef<IconRef>& icon) {
  if (!_QkURLIsFileURL(url)) return kStatusBadParameter;
  if (flags & kIconRequestCachedOnly) return CachedIcon(url, icon);

  ItemFacts facts;
  if (KnowFacts(url, kTypeFacts, facts) != kNoError) return kStatusIOError;
  icon = HasCustomIcon(facts) ? ReadStoredIcon(*url->path(), facts) : nullptr;
  if (!icon) icon = PlainIcon(url, facts);
  return kStatusOK;
}
