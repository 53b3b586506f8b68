#include "platform/items/ItemTypes.h"

namespace {

constexpr uint32_t kApplicationType = 0x4150504C;  // 'APPL'

bool HasApplicationExtension(const QkString& name) {
  const TRef<ZvString*> extension = name.pathExtension();
  const auto is = [&](QkStringRef other) {
    return QkStringCompare(extension.get(), other, kQkCompareCaseInsensitive) == 0;
  };
  return is("app"_qk) || is("service"_qk);
}

}  // namespace

bool IsPackage(const QkString& name, const ItemFacts& facts) {
  return facts.kind == ItemKind::Folder &&
         (WayfenFlags(facts.wayfenInfo) & kWayfenIsPackage || HasApplicationExtension(name));
}

bool IsApplication(const QkString& name, const ItemFacts& facts) {
  // Other systems keep settings in plain files with one of these extensions.
  if (facts.kind == ItemKind::Folder) return HasApplicationExtension(name);
  return facts.kind == ItemKind::File && WayfenType(facts.wayfenInfo) == kApplicationType;
}
