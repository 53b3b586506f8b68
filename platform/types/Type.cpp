/*
 * Answers questions about one type from its own identifier and parent links, and hands lookups of
 * types to the one shared TypeDatabase. A declared type is known by its database pointer and a
 * dynamic one by the lack of it, which decides how a type is compared and where its description
 * comes from. Conformance climbs the parent links, which the database fills in for declared types
 * and the second constructor for dynamic ones.
 */
#include "platform/types/Type.h"

#include <algorithm>

#include "platform/types/TypeDatabase.h"

ZbType::ZbType(std::string_view identifier, const TypeDatabase& database)
    : ZvObject(Lifetime::Endless),
      fIdentifier(ZvString::withFileName(identifier)),
      fDatabase(&database) {}

// Leaves fDatabase null, which is what makes the type dynamic. The parent must be a declared type,
// since nearestDeclaredType() returns it without looking further.
ZbType::ZbType(std::string_view identifier, const ZbType* parent)
    : fIdentifier(ZvString::withFileName(identifier)), fParents{parent} {}

ZbType::~ZbType() = default;

TRef<ZbType*> ZbType::typeWithIdentifier(QkStringRef identifier) {
  if (!identifier) return nullptr;
  return TypeDatabase::shared().typeWithIdentifier(identifier->utf8());
}

TRef<ZbType*> ZbType::typeWithFilenameExtension(QkStringRef extension, const ZbType* conformingTo) {
  if (!extension) return nullptr;
  return TypeDatabase::shared().typeWithExtension(extension->utf8(), conformingTo);
}

ZbType* ZbType::typeWithFileName(std::string_view name) {
  return TypeDatabase::shared().globs().typeOfName(name);
}

bool ZbType::conformsToType(const ZbType* other) const {
  // Tries each path upwards, as a type may have several parents. It comes to an end because
  // parents never form a circle. A null `other` gives false.
  return isEqual(other) || std::ranges::any_of(fParents, [&](const ZbType* parent) {
           return parent->conformsToType(other);
         });
}

ZvString* ZbType::localizedDescription() const {
  // This has to come first: a dynamic type has no database to read from below.
  if (isDynamic()) return nearestDeclaredType()->localizedDescription();
  std::call_once(fDescriptionOnce, [this] {
    fDescription = ZvString::withFileName(fDatabase->readDescription(*this));
  });
  return fDescription.get();
}

bool ZbType::isEqual(QkTypeRef other) const {
  if (other == this) return true;
  // Each lookup of a dynamic type makes a new object, so two of them are equal when their
  // identifiers are.
  const auto* const type = isDynamic() ? dynamic_cast<const ZbType*>(other) : nullptr;
  return type && fIdentifier->isEqualToString(*type->fIdentifier);
}

size_t ZbType::hash() const {
  return fIdentifier->hash();
}

std::string ZbType::description() const {
  return fIdentifier->description();
}

TRef<ZvObject*> ZbType::valueForKey(std::string_view key) const {
  return key == "identifier" ? fIdentifier : nullptr;
}

ZbType* ZbTypeItem() {
  return TypeDatabase::shared().fixed(FixedType::Item);
}

ZbType* ZbTypeData() {
  return TypeDatabase::shared().fixed(FixedType::Data);
}

ZbType* ZbTypeDirectory() {
  return TypeDatabase::shared().fixed(FixedType::Directory);
}

ZbType* ZbTypePackage() {
  return TypeDatabase::shared().fixed(FixedType::Package);
}

ZbType* ZbTypeApplication() {
  return TypeDatabase::shared().fixed(FixedType::Application);
}

ZbType* ZbTypeFont() {
  return TypeDatabase::shared().fixed(FixedType::Font);
}

ZbType* ZbTypeUTF8PlainText() {
  return TypeDatabase::shared().fixed(FixedType::UTF8PlainText);
}

ZbType* ZbTypeRTF() {
  return TypeDatabase::shared().fixed(FixedType::RTF);
}
