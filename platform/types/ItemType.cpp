#include "platform/types/ItemType.h"

#include <vector>

#include "platform/files/Files.h"
#include "platform/items/ItemTypes.h"
#include "platform/items/ResourceValues.h"
#include "platform/types/TypeDatabase.h"

ZbType* TypeFromFacts(const QkString& name, const ItemFacts& facts) {
  const TypeDatabase& types = TypeDatabase::shared();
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
  if (facts.flags & kResourceIsAliasFile) return types.fixed(FixedType::Alias);
  if (ZbType* const type = types.globs().typeOfName(name.utf8())) return type;
  // Reading the contents would have them downloaded.
  if (facts.flags & kItemIsDataless) return types.fixed(FixedType::Bytes);
  // This also keeps us from reading the files of /proc, which claim to be empty and may block.
  return facts.size == 0 ? types.fixed(FixedType::Empty) : nullptr;
}

ZbType* TypeFromContents(QkURLRef url) {
  const TypeDatabase& types = TypeDatabase::shared();
  const TRef<ZvString*> path = url->path();
  std::vector<uint8_t> start(types.contentsExtent());
  OpenFile file;
  size_t count = 0;
  if (Files::OpenRegularFile(*path, Files::Access::Read, Files::Links::RefuseLast, file) ||
      Files::Read(file.descriptor(), 0, start, count))
    return types.fixed(FixedType::Bytes);
  return types.typeOfContents({reinterpret_cast<const char*>(start.data()), count});
}
