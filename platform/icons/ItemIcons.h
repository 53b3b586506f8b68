// Finds the icon of a type or of an item. Any thread may call.
//
// What returns a plain IconRef gives an icon of the theme: never null, alive for ever, and found
// without allocation once it has been asked for.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/icons/Icon.h"
#include "platform/items/URL.h"
#include "tamsket/Status.h"

class ZbType;

// -- The system's own icons

enum SystemIconType : uint32_t {
  kPlaceholderIcon = 0x756E6673,         // 'unfs'
  kGenericDocumentIcon = 0x646F6375,     // 'docu'
  kGenericApplicationIcon = 0x4150504C,  // 'APPL'
  kGenericFolderIcon = 0x666C6472,       // 'fldr'
  kGenericHardDiskIcon = 0x6864736B,     // 'hdsk'
  kGenericFileServerIcon = 0x73727672,   // 'srvr'
  kComputerIcon = 0x726F6F74,            // 'root'
  kQueryIcon = 0x71657279,               // 'qery'
  kSearchIndexItemIcon = 0x756E7573,     // 'unus'
};
// Any other code gives the generic document icon.
IconRef SystemIcon(uint32_t type);

// -- Icons of types. No type, or one that is not known, gives the generic document icon.

enum class IconVariant : uint32_t {
  Normal = 0x40000000,
  Sidebar = 0x400000,  // the symbolic names, then the normal ones
};
IconRef IconOfType(const ZbType* type, IconVariant variant = IconVariant::Normal);
IconRef IconOfTypeIdentifier(QkStringRef identifier, IconVariant variant = IconVariant::Normal);

std::string SymbolicIconName(std::string_view name);

// -- Bindings. What an icon is found by leads to it at once, so a binding is the icon itself.
// It needs no validation token either: icons that show the same picture are one object.

inline IconRef _XjBindingCreateWithZBO(const ZbType* type) {
  return IconOfType(type);
}
// By the suffix, else by the file type. No application brings icons, so the creator says nothing.
IconRef _XjBindingCreateWithTypeInfo(uint32_t creator, uint32_t type, QkStringRef suffix);

// -- Icons of items

// The icon that the item has without a custom one. Reads the disk where the URL does not know
// enough, and gives the generic document icon when that fails.
IconRef PlainIconOfItem(QkURLRef url);
// Null when the item has none, or one that is damaged or cannot be read.
TRef<IconRef> CustomIconOfItem(QkURLRef url);

// The other flags of a request ask for sizes and badges. Nothing is drawn, so they change nothing.
inline constexpr uint32_t kIconRequestCachedOnly = 0x10000000;

// The custom icon, else the plain one. kStatusIconNotCached when a cached-only request would have
// to read the disk, kStatusIOError when the item cannot be read. A failure leaves `icon` as it is.
VKStatus _XjGetIconRefForURL(QkURLRef url, uint32_t flags, TRef<IconRef>& icon);
