// The types of items. An identifier is a MIME name, and the types come from the desktop's shared
// MIME database, which is read when the first one is asked for.
//
// Types never change, and any thread may use them. A declared type is one object that lives as long
// as the process: a plain pointer holds it, and counting it writes nothing. A dynamic type is made
// up for an extension or a code that nobody declares. It is counted, since there is no end to such
// extensions: hold it by its TRef, and compare with QkEqual.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "platform/objects/String.h"

class TypeDatabase;

class ZbType final : public ZvObject {
 public:
  // Null when no type has the identifier, or has it as an alias.
  static TRef<ZbType*> typeWithIdentifier(QkStringRef identifier);
  // The extension is without its dot. One that names no such type gives a dynamic type right below
  // `conformingTo`, which is ZbTypeData, ZbTypePackage or ZbTypeItem. Null for an empty extension.
  static TRef<ZbType*> typeWithFilenameExtension(QkStringRef extension, const ZbType* conformingTo);
  // The likeliest declared type for a file's whole name ("a.tar.gz", "Makefile"), or null.
  // Allocates nothing for a known extension.
  static ZbType* typeWithFileName(std::string_view name);

  ZvString* identifier() const { return fIdentifier.get(); }
  bool isDynamic() const { return !fDatabase; }
  bool isDeclared() const { return !isDynamic(); }
  // The type itself, or the parent of a dynamic one. A key for what is kept for each type.
  const ZbType* nearestDeclaredType() const { return isDynamic() ? fParents.front() : this; }
  // Whether it is the other type or lies below it.
  bool conformsToType(const ZbType* other) const;

  // What the user reads, in the user's language; never null. The first call reads a small file.
  ZvString* localizedDescription() const;
  ZvString* _kindString() const { return localizedDescription(); }

  // Names of icons in an icon theme, the most exact one first; never empty.
  const std::vector<std::string>& iconNames() const { return nearestDeclaredType()->fIconNames; }

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;  // "identifier"

  ~ZbType() override;

 private:
  friend class TypeDatabase;
  ZbType(std::string_view identifier, const TypeDatabase& database);  // declared
  ZbType(std::string_view identifier, const ZbType* parent);          // dynamic

  const TRef<ZvString*> fIdentifier;
  const TypeDatabase* const fDatabase = nullptr;
  std::vector<const ZbType*> fParents;  // never in a circle
  std::vector<std::string> fIconNames;

  mutable std::once_flag fDescriptionOnce;
  mutable TRef<ZvString*> fDescription;
};

// The fixed types, which exist without a database too:
//
//   item > data > "application/octet-stream" > every type of a file's contents
//   item > directory > package > application
ZbType* ZbTypeItem();
ZbType* ZbTypeData();
ZbType* ZbTypeDirectory();  // "inode/directory", also the type of a plain folder
ZbType* ZbTypePackage();
ZbType* ZbTypeApplication();
ZbType* ZbTypeFont();
ZbType* ZbTypeUTF8PlainText();  // below "text/plain", which may be in any encoding
ZbType* ZbTypeRTF();
