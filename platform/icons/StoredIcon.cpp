#include "platform/icons/StoredIcon.h"

#include <memory>
#include <vector>

#include "platform/files/Files.h"
#include "platform/formats/ResourceFile.h"

namespace {

// Anybody's removable disk may hold a file of that name, of any size.
constexpr uint64_t kLargestIconFile = 32 << 20;

TRef<IconRef> IconInResourceFork(const Files::Place& place) {
  std::unique_ptr<ResourceFile> fork;
  if (ResourceFile::open(place, ResourceFile::Fork::Resource, Files::Access::Read, fork))
    return nullptr;
  const QkDataRef data = fork->resource(kIconFamilyResourceType, kCustomIconResourceID);
  return data ? Icon::withFamilyData(data->bytes()) : nullptr;
}

TRef<IconRef> IconInData(const Files::Place& place) {
  OpenFile file;
  FileStatus status;
  if (Files::OpenRegularFile(place, Files::Access::Read, Files::Links::RefuseLast, file) ||
      Files::Status(file.descriptor(), status) || status.size > kLargestIconFile)
    return nullptr;
  std::vector<uint8_t> bytes(status.size);
  size_t count = 0;
  if (Files::Read(file.descriptor(), 0, bytes, count)) return nullptr;
  return Icon::withFamilyData(std::span(bytes).first(count));
}

}  // namespace

TRef<IconRef> ReadStoredIcon(const QkString& path, ItemKind kind) {
  if (kind == ItemKind::File) return IconInResourceFork(path);
  OpenFile folder;
  FileStatus status;
  if (Files::HoldFolder(path, Files::Links::RefuseLast, folder) ||
      Files::Status(folder.descriptor(), status))
    return nullptr;
  return status.isMountPoint ? IconInData({folder.descriptor(), kVolumeIconFileName})
                             : IconInResourceFork({folder.descriptor(), kFolderIconFileName});
}
