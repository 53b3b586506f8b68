/*
 * Finds an item's type in two stages. TypeFromFacts() answers from the name and known facts, and
 * returns null when a file has contents that must be looked at. TypeFromContents() then reads the
 * start of the file, and falls back on the name when it cannot. Both take their candidates from
 * the glob rules, where one candidate settles the matter and several leave it open.
 */
#include "platform/types/ItemType.h"

#include <vector>

#include "platform/files/Files.h"
#include "platform/files/RawAttributes.h"
#include "platform/items/ItemTypes.h"
#include "platform/items/ResourceValues.h"
#include "platform/types/TypeDatabase.h"
#include "tamsket/Sources.h"

namespace {

ZbType* Likeliest(std::span<ZbType* const> named, FixedType otherwise) {
  return named.empty() ? TypeDatabase::shared().fixed(otherwise) : named.front();
}

// A URL's facts may be those of a listing from before the provider took the contents away.
bool IsDatalessNow(const Files::Place& place) {
  size_t size = 0;
  // Only whether the attribute exists matters; its size is not used.
  return Files::RawAttributeSize(place, tamsket::kDatalessAttribute, size) == kNoError;
}

}  // namespace

ZbType* TypeFromFacts(const QkString& name, const ItemFacts& facts) {
  const TypeDatabase& types = TypeDatabase::shared();
  // Comes before the switch, or an application that is a folder would be taken for a package or a
  // plain directory.
  if (IsApplication(name, facts)) return types.fixed(FixedType::Application);
  switch (facts.kind) {
    case ItemKind::Folder:
      return types.fixed(IsPackage(name, facts) ? FixedType::Package : FixedType::Directory);
    case ItemKind::Link:
      return types.fixed(FixedType::Link);
    case ItemKind::Pipe:
      return types.fixed(FixedType::Pipe);
    case ItemKind::Socket:
      return types.fixed(FixedType::Socket);
    case ItemKind::BlockDevice:
      return types.fixed(FixedType::BlockDevice);
    case ItemKind::CharacterDevice:
      return types.fixed(FixedType::CharacterDevice);
    case ItemKind::File:
      break;
  }
  // Looked at before the name, so an alias file called "photo.png" is an alias and not an image.
  if (facts.flags & kResourceIsAliasFile) return types.fixed(FixedType::Alias);
  const std::span<ZbType* const> named = types.globs().typesOfName(name.utf8());
  // With no candidate or several, the name has not decided, and the facts below are tried.
  if (named.size() == 1) return named.front();
  // Reading the contents would have them downloaded.
  if (facts.flags & kItemIsDataless) return Likeliest(named, FixedType::Bytes);
  // This also keeps us from reading the files of /proc, which claim to be empty and may block.
  return facts.size == 0 ? Likeliest(named, FixedType::Empty) : nullptr;
}

ZbType* TypeFromContents(QkURLRef url) {
  const TypeDatabase& types = TypeDatabase::shared();
  const TRef<ZvString*> path = url->path();
  const std::span<ZbType* const> named =
      types.globs().typesOfName(url->lastPathComponent()->utf8());
  std::vector<uint8_t> start(types.contentsExtent());
  OpenFile file;
  size_t count = 0;
  // The order matters: opening or reading a dataless file could start a download, so that is ruled
  // out first. The other two calls return an error number, where anything but zero means failure.
  if (IsDatalessNow(*path) ||
      Files::OpenRegularFile(*path, Files::Access::Read, Files::Links::RefuseLast, file) ||
      Files::Read(file.descriptor(), 0, start, count))
    return Likeliest(named, FixedType::Bytes);
  // Passes on only the `count` bytes that were read, as the file may be shorter than the buffer.
  return types.typeOfContents({reinterpret_cast<const char*>(start.data()), count}, named);
}
