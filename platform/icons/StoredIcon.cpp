#include "platform/icons/StoredIcon.h"

#include <memory>
#include <vector>

#include "platform/files/WholeFile.h"
#include "platform/formats/ResourceFile.h"
#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"

namespace {

// Anybody's removable disk may hold a file of that name, of any size.
constexpr uint64_t kLargestIconFile = 32 << 20;

TRef<IconRef> IconOf(const TRef<QkDataRef>& family) {
  return family ? QkIcon::withFamilyData(family->bytes()) : nullptr;
}

}  // namespace

TRef<QkDataRef> ReadIconResource(const Files::Place& place) {
  std::unique_ptr<ResourceFile> fork;
  if (ResourceFile::open(place, ResourceFile::Fork::Resource, Files::Access::Read, fork))
    return nullptr;
  return fork->resource(kIconFamilyResourceType, kCustomIconResourceID);
}

TRef<QkDataRef> ReadIconFile(const Files::Place& place) {
  OpenFile file;
  std::vector<uint8_t> bytes;
  if (Files::OpenRegularFile(place, Files::Access::Read, Files::Links::RefuseLast, file) ||
      Files::ReadWholeFile(file.descriptor(), kLargestIconFile, bytes))
    return nullptr;
  return ZvData::with(std::move(bytes));
}

TRef<IconRef> ReadStoredIcon(const QkString& path, const ItemFacts& facts) {
  if (facts.kind == ItemKind::File) return IconOf(ReadIconResource(path));
  OpenFile folder;
  if (Files::HoldFolder(path, Files::Links::RefuseLast, folder)) return nullptr;
  return IconOf(facts.flags & kResourceIsVolume
                    ? ReadIconFile({folder.descriptor(), kVolumeIconFileName})
                    : ReadIconResource({folder.descriptor(), kFolderIconFileName}));
}
