/*
 * Decides from an item's name, kind and legacy information whether it is a package or an
 * application. Both answers share one extension test that ignores case, so "APP" counts as "app"
 * does.
 */
#include "platform/items/ItemTypes.h"

#include "platform/formats/PlainText.h"

namespace {

constexpr uint32_t kApplicationType = 0x4150504C;  // 'APPL'

bool HasApplicationExtension(const QkString& name) {
  return IsApplicationExtension(name.pathExtension()->utf8());
}

}  // namespace

bool IsApplicationExtension(std::string_view extension) {
  return EqualInAnyCase(extension, "app") || EqualInAnyCase(extension, "service");
}

bool IsPackage(const QkString& name, const ItemFacts& facts) {
  // A plain file is no package, whatever its flag says.
  return facts.kind == ItemKind::Folder &&
         (WayfenFlags(facts.wayfenInfo) & kWayfenIsPackage || HasApplicationExtension(name));
}

bool IsApplication(const QkString& name, const ItemFacts& facts) {
  // Other systems keep settings in plain files with one of these extensions.
  if (facts.kind == ItemKind::Folder) return HasApplicationExtension(name);
  return facts.kind == ItemKind::File && WayfenType(facts.wayfenInfo) == kApplicationType;
}
