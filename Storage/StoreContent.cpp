#include "Storage/StoreContent.h"

#include <new>

#include "Storage/BigEndian.h"
#include "Storage/FileStream.h"
#include "Storage/StoreImage.h"

namespace {

StoreContent ReadOnce(int descriptor, uint64_t size, TPropertyRecords& records) {
  uint8_t prefix[kStorePrefixSize];
  size_t count = 0;
  if (Files::Read(descriptor, 0, prefix, count) != kNoError) return StoreContent::Unreadable;
  if (count < sizeof prefix || size > UINT32_MAX) return StoreContent::Damaged;
  if (LoadBigEndian<uint32_t>(prefix) != kStorePrefix) return StoreContent::Foreign;

  const uint32_t imageSize = static_cast<uint32_t>(size) - kStorePrefixSize;
  switch (DecodeStoreImage(std::make_unique<TFileStream>(descriptor, kStorePrefixSize, imageSize),
                           records)) {
    case StoreImageState::Sound:
      return StoreContent::Sound;
    case StoreImageState::Damaged:
      return StoreContent::Damaged;
    case StoreImageState::Unreadable:
      break;
  }
  return StoreContent::Unreadable;
}

}  // namespace

StoreContent ReadStoreContent(int descriptor, TPropertyRecords& records,
                              StoreFileVersion& version) {
  // Other systems overwrite the file where it lies. What was read meanwhile says nothing.
  constexpr int kAttempts = 3;
  FileStatus status;
  if (Files::Status(descriptor, status) != kNoError) return StoreContent::Unreadable;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    version = StoreFileVersion(status);
    records = {};
    const StoreContent content = ReadOnce(descriptor, status.size, records);
    if (Files::Status(descriptor, status) != kNoError) return StoreContent::Unreadable;
    if (version.IsSameFile(StoreFileVersion(status))) return content;
  }
  return StoreContent::Unreadable;
}

std::vector<uint8_t> ReadStoreImage(int descriptor, StoreFileVersion& version) try {
  constexpr uint64_t kLargestFile = 64 << 20;
  FileStatus status;
  if (Files::Status(descriptor, status) != kNoError) return {};
  if (status.size < kStorePrefixSize || status.size > kLargestFile) return {};
  version = StoreFileVersion(status);

  uint8_t prefix[kStorePrefixSize] = {};
  std::vector<uint8_t> image;
  image.reserve(status.size + status.size / 8);  // edited pages get new blocks
  image.resize(status.size - kStorePrefixSize);
  size_t count = 0;
  if (Files::Read(descriptor, 0, prefix, count) != kNoError ||
      LoadBigEndian<uint32_t>(prefix) != kStorePrefix ||
      Files::Read(descriptor, kStorePrefixSize, image, count) != kNoError || count < image.size() ||
      Files::Status(descriptor, status) != kNoError ||
      !version.IsSameFile(StoreFileVersion(status)))
    return {};
  return image;
} catch (const std::bad_alloc&) {
  return {};
}

ErrorNumber OpenRegularFile(const Files::Place& place, Files::Access access, Files::Lock lock,
                            OpenFile& file) {
  OpenFile found;
  if (const ErrorNumber error = Files::Open(place, {.access = Files::Access::Watch}, found))
    return error;
  FileStatus status;
  if (const ErrorNumber error = Files::Status(found.descriptor(), status)) return error;
  if (status.kind != ItemKind::File) return kEINVAL;
  // The very file that was looked at, whatever stands in its place by now.
  const ErrorNumber error =
      Files::Open(Files::DescriptorPath(found.descriptor()),
                  {.access = access, .links = Files::Links::Follow, .lock = lock}, file);
  // Without /proc. A flush that took the file for missing would replace it.
  return error == kENOENT ? kEIO : error;
}
