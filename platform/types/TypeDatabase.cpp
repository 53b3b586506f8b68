/*
 * Builds the graph of declared types from the text files of the shared MIME database and answers
 * lookups by identifier, extension and contents. The order in the constructor matters: the fixed
 * types take the first places, where fixed() finds them by index, then come the other types with
 * their aliases, the icons, the parents, which depend on the icon names, and the globs, which need
 * the types. Magic rules and descriptions are read only when asked for. Where nothing declared
 * fits, a lookup by extension makes up a dynamic type, which the database does not keep.
 */
#include "platform/types/TypeDatabase.h"

#include <algorithm>
#include <ranges>

#include "platform/files/Files.h"
#include "platform/files/MachineText.h"
#include "platform/items/ItemTypes.h"
#include "platform/objects/Locale.h"
#include "platform/system/BaseFolders.h"
#include "platform/types/MimeComment.h"

namespace {

// The identifier of a dynamic type is one of these and its extension, so it can be made again.
constexpr std::string_view kDynamicData = "x-dynamic/data.";
constexpr std::string_view kDynamicPackage = "x-dynamic/package.";

constexpr size_t kTextTestExtent = 256;

// Bytes from 0x80 up pass, so UTF-8 counts as text, while a NUL does not. A control byte beyond
// the extent goes unseen.
bool LooksLikeText(std::string_view start) {
  constexpr std::string_view kControlsOfText = "\b\t\n\v\f\r\033";
  return std::ranges::none_of(start.substr(0, kTextTestExtent), [&](char byte) {
    return static_cast<uint8_t>(byte) < ' ' && kControlsOfText.find(byte) == start.npos;
  });
}

// "text/plain" has the icon "text-plain".
std::string OwnIconName(std::string_view identifier) {
  // Parameters are cut off first: "text/plain;charset=utf-8" gives "text-plain" too.
  std::string name(TakeField(identifier, ';'));
  std::ranges::replace(name, '/', '-');
  return name;
}

// Empty when there is no such regular file.
std::string ReadFile(const std::string& dataFolder, const std::string& name) {
  const std::string path = dataFolder + "/mime/" + name;
  OpenFile file;
  if (Files::OpenRegularFile(path, Files::Access::Read, Files::Links::Follow, file)) return {};
  return Files::ReadMachineText(file.descriptor());
}

// Splits each line at its first separator: "a/one a/two" gives "a/one" and "a/two". A line with
// nothing after the separator is passed over. Both views point into `text`, so a visitor must copy
// what it keeps.
template <class Visit>
void ForEachPair(std::string_view text, char separator, Visit visit) {
  while (!text.empty()) {
    std::string_view second = TakeField(text, '\n');
    const std::string_view first = TakeField(second, separator);
    if (!second.empty()) visit(first, second);
  }
}

}  // namespace

const TypeDatabase& TypeDatabase::shared() {
  // Never deleted, so plain pointers to declared types stay valid even while other static objects
  // are destroyed at exit.
  static const auto& database = *new TypeDatabase(DataFolders());
  return database;
}

TypeDatabase::TypeDatabase(std::vector<std::string> dataFolders)
    : fDataFolders(std::move(dataFolders)) {
  for (const FixedTypeRow& row : kFixedTypes) declare(row.identifier);
  readTypes();
  readIcons();
  readParents();
  fGlobs = MimeGlobs(readFiles("globs2"), [this](auto name) { return declared(name); });
}

// -- Reading

std::vector<std::string> TypeDatabase::readFiles(const std::string& name) const {
  std::vector<std::string> files;
  // A folder without the file adds an empty string. The order of the folders is kept, as it tells
  // which file overrides which.
  for (const std::string& folder : fDataFolders) files.push_back(ReadFile(folder, name));
  return files;
}

// From the system's folder to the user's, so that a package which adds to a type under one of its
// aliases ("text/xml") does not make a second type of it.
void TypeDatabase::readTypes() {
  for (const std::string& folder : std::views::reverse(fDataFolders)) {
    const std::string types = ReadFile(folder, "types");
    for (std::string_view text = types; !text.empty();) declare(TakeField(text, '\n'));
    // Aliases follow the types of their folder, because one whose target is not declared yet is
    // dropped. emplace() keeps an entry that is there, so an alias cannot take over the name of a
    // type.
    ForEachPair(ReadFile(folder, "aliases"), ' ',
                [&](std::string_view alias, std::string_view identifier) {
                  if (ZbType* const type = declared(identifier)) fByIdentifier.emplace(alias, type);
                });
  }
}

template <class Visit>
void TypeDatabase::forEachPair(const std::string& name, char separator, Visit visit) const {
  for (const std::string& file : readFiles(name)) ForEachPair(file, separator, visit);
}

// Passes over a name that does not have exactly one slash or that starts with a dot. "../outside"
// has one slash, but would name a file above the "mime" folder.
void TypeDatabase::declare(std::string_view identifier) {
  // The identifier is also the path of the type's file.
  if (std::ranges::count(identifier, '/') != 1 || identifier.starts_with('.')) return;
  // A name known from the fixed types, another folder or an alias keeps the object it has.
  if (declared(identifier)) return;
  // Each type is allocated by itself, so its address holds while fTypes grows; fByIdentifier and
  // the parent links rely on that.
  fTypes.emplace_back(new ZbType(identifier, *this));
  fByIdentifier.emplace(identifier, fTypes.back().get());
}

void TypeDatabase::readIcons() {
  const auto read = [&](const std::string& file) {
    std::unordered_map<const ZbType*, std::string> icons;
    forEachPair(file, ':', [&](std::string_view identifier, std::string_view icon) {
      // The first entry for a type stays, and so the user's folder wins. Entries for unknown types
      // gather under the null key, which no type looks up.
      icons.emplace(declared(identifier), icon);
    });
    return icons;
  };
  const auto icons = read("icons");
  auto genericIcons = read("generic-icons");
  // Entered after the files, so a generic icon from the database takes precedence over the
  // built-in one.
  for (size_t i = 0; i < std::size(kFixedTypes); ++i)
    genericIcons.emplace(fTypes[i].get(), kFixedTypes[i].genericIcon);

  for (const auto& type : fTypes) {
    std::string_view identifier = type->identifier()->utf8();
    std::vector<std::string>& names = type->fIconNames;
    if (const auto icon = icons.find(type.get()); icon != icons.end())
      names.push_back(icon->second);
    names.push_back(OwnIconName(identifier));
    const auto generic = genericIcons.find(type.get());
    // Without an entry the part before the slash decides: "text/three" gets "text-x-generic".
    names.push_back(generic != genericIcons.end()
                        ? generic->second
                        : std::string(TakeField(identifier, '/')) + "-x-generic");
    // Drops a name that repeats the one before it. The last name is still the generic icon, which
    // readParents() relies on.
    names.erase(std::unique(names.begin(), names.end()), names.end());
  }
}

void TypeDatabase::readParents() {
  // Adds a link unless a type is unknown, the link would close a circle or the type already lies
  // below the parent. Given "a/one a/two" and then "a/two a/one", the second is dropped, since
  // a/one already conforms to a/two. A type conforms to itself, so it cannot become its own parent
  // either.
  const auto derive = [](ZbType* type, const ZbType* parent) {
    if (type && parent && !parent->conformsToType(type) && !type->conformsToType(parent))
      type->fParents.push_back(parent);
  };
  // The fixed links go in first, so a line in "subclasses" that contradicts them is the one that
  // is dropped.
  for (size_t i = 0; i < std::size(kFixedTypes); ++i)
    derive(fTypes[i].get(), fixed(kFixedTypes[i].parent));
  forEachPair("subclasses", ' ', [&](std::string_view identifier, std::string_view parent) {
    derive(declared(identifier), declared(parent));
  });

  // What the database takes for granted. It has no common parent for fonts, only a common icon.
  for (size_t i = std::size(kFixedTypes); i < fTypes.size(); ++i) {
    ZbType* const type = fTypes[i].get();
    const std::string_view identifier = type->identifier()->utf8();
    if (identifier.starts_with("text/")) derive(type, fixed(FixedType::PlainText));
    // The last icon name is the generic one, so readIcons() must have run before.
    if (type->fIconNames.back() == "font-x-generic") derive(type, fixed(FixedType::Font));
    // This comes last because derive() then adds nothing for a type that a closer parent has
    // already put there.
    derive(type, fixed(identifier.starts_with("inode/") ? FixedType::Item : FixedType::Bytes));
  }
}

const MimeMagic& TypeDatabase::magic() const {
  std::call_once(fMagicOnce, [this] {
    fMagic = MimeMagic(readFiles("magic"), [this](auto name) { return declared(name); });
  });
  return fMagic;
}

std::string TypeDatabase::readDescription(const ZbType& type) const {
  const std::string_view identifier = type.identifier()->utf8();
  // Newer databases write the names of these files in lower case.
  for (const std::string& name : {AsciiLower(identifier), std::string(identifier)}) {
    // Goes through the folders from the user's to the system's and stops at the first comment that
    // is not empty. A missing file just counts as one without a comment.
    for (const std::string& file : readFiles(name + ".xml")) {
      std::string comment = MimeComment(file, PreferredLanguages());
      if (!comment.empty()) return comment;
    }
  }
  // A fixed type has a built-in description, and for others the identifier stands in.
  const auto* const row = std::ranges::find(kFixedTypes, identifier, &FixedTypeRow::identifier);
  return std::string(row != std::end(kFixedTypes) ? row->description : identifier);
}

// -- Looking up

ZbType* TypeDatabase::declared(std::string_view identifier) const {
  const auto found = fByIdentifier.find(identifier);
  return found == fByIdentifier.end() ? nullptr : found->second;
}

TRef<ZbType*> TypeDatabase::typeWithIdentifier(std::string_view identifier) const {
  if (ZbType* const type = declared(identifier)) return type;
  // The prefix alone tells the parent, so an identifier that was stored earlier gives an equal
  // type again.
  const bool isPackage = identifier.starts_with(kDynamicPackage);
  if (!isPackage && !identifier.starts_with(kDynamicData)) return nullptr;
  return TAutoRef<ZbType*>(
      new ZbType(identifier, fixed(isPackage ? FixedType::Package : FixedType::Data)));
}

TRef<ZbType*> TypeDatabase::typeWithExtension(std::string_view extension,
                                              const ZbType* conformingTo) const {
  if (extension.empty()) return nullptr;
  // Globs are not asked for packages: "png" gives "x-dynamic/package.png" here, not the type of an
  // image.
  if (conformingTo == fixed(FixedType::Package)) {
    if (IsApplicationExtension(extension)) return fixed(FixedType::Application);
    return typeWithIdentifier(std::string(kDynamicPackage) + AsciiLower(extension));
  }
  ZbType* const type = fGlobs.typeOfExtension(extension);
  // A type that the globs know but that lies outside `conformingTo` is set aside, and the
  // extension becomes dynamic.
  if (type && type->conformsToType(conformingTo)) return type;
  // An application is a directory and not data, so its extension counts here only when any item
  // will do.
  if (conformingTo == fixed(FixedType::Item) && IsApplicationExtension(extension))
    return fixed(FixedType::Application);
  // Lower case makes "FOO" and "foo" one type. dynamicType() itself leaves case alone, since it
  // matters in four-character codes.
  return dynamicType(AsciiLower(extension));
}

TRef<ZbType*> TypeDatabase::dynamicType(std::string_view tag) const {
  return typeWithIdentifier(std::string(kDynamicData).append(tag));
}

size_t TypeDatabase::contentsExtent() const {
  // The text test needs its bytes even when no magic rule looks that far.
  return std::max(magic().extent(), kTextTestExtent);
}

ZbType* TypeDatabase::typeOfContents(std::string_view start,
                                     std::span<ZbType* const> contenders) const {
  ZbType* told = start.empty() ? fixed(FixedType::Empty) : magic().typeOfContents(start);
  if (!told) told = fixed(LooksLikeText(start) ? FixedType::PlainText : FixedType::Bytes);
  // The type told by the contents wins if it is a contender. Otherwise the first contender below
  // it is taken, and failing that the first of all. With a/two and text/three to choose from,
  // contents told as "text/plain" give text/three.
  if (contenders.empty() || std::ranges::find(contenders, told) != contenders.end()) return told;
  const auto fitting = std::ranges::find_if(
      contenders, [&](const ZbType* type) { return type->conformsToType(told); });
  return fitting != contenders.end() ? *fitting : contenders.front();
}
