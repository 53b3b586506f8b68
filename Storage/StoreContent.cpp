/*
 * Opens, locks and reads store files, and tells a sound image from a damaged, foreign or
 * unreadable one. Both ways of reading compare the file's status before and after, and accept the
 * bytes when it has not changed between. ReadStoreContentAndLetGo first tries for a copy in memory
 * and falls back to decoding from the descriptor. WaitUntilAtRest belongs before either, because
 * the lock it takes goes when the file is closed.
 */
#include "Storage/StoreContent.h"

#include <new>

#include "Storage/FileStream.h"
#include "Storage/PropertyStream.h"
#include "Storage/StoreImage.h"
#include "Storage/WaitingForOthers.h"
#include "platform/formats/BigEndian.h"

namespace {

StoreContent ContentOf(StoreImageState state) {
  switch (state) {
    case StoreImageState::Sound:
      return StoreContent::Sound;
    case StoreImageState::Damaged:
      return StoreContent::Damaged;
    case StoreImageState::Unreadable:
      break;
  }
  return StoreContent::Unreadable;
}

StoreContent ReadOnce(int descriptor, uint64_t size, TPropertyRecords& records) {
  uint8_t prefix[kStorePrefixSize];
  size_t count = 0;
  if (Files::Read(descriptor, 0, prefix, count) != kNoError) return StoreContent::Unreadable;
  // A file shorter than the prefix counts as damaged and not as foreign, which matters to
  // ReadRecords: it removes foreign files.
  if (count < sizeof prefix || size > UINT32_MAX) return StoreContent::Damaged;
  if (LoadBigEndian<uint32_t>(prefix) != kStorePrefix) return StoreContent::Foreign;

  const uint32_t imageSize = static_cast<uint32_t>(size) - kStorePrefixSize;
  return ContentOf(DecodeStoreImage(
      std::make_unique<TFileStream>(descriptor, kStorePrefixSize, imageSize), records));
}

}  // namespace

StoreContent ReadStoreContent(int descriptor, TPropertyRecords& records,
                              StoreFileVersion& version) {
  // Other systems overwrite the file where it lies. What was read meanwhile says nothing.
  constexpr int kAttempts = 3;
  FileStatus status;
  if (Files::Status(descriptor, status) != kNoError) return StoreContent::Unreadable;
  // The status that closes one attempt opens the next, so a change between two attempts cannot
  // slip through. The records are emptied each time, or those of a discarded attempt could remain.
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
  // The zeroed prefix cannot match after a short read, whose last byte would still be 0 where
  // kStorePrefix has 1.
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

StoreContent ReadStoreContentAndLetGo(OpenFile& file, TPropertyRecords& records,
                                      StoreFileVersion& version) {
  std::vector<uint8_t> image = ReadStoreImage(file.descriptor(), version);
  // An empty image stands for several cases: foreign, too large, changing, or just the four bytes
  // of the prefix. Reading from the descriptor tells them apart.
  if (image.empty()) return ReadStoreContent(file.descriptor(), records, version);
  file = OpenFile();
  records = {};
  return ContentOf(DecodeStoreImage(std::make_unique<TPropertyStream>(std::move(image)), records));
}

ErrorNumber OpenStoreFile(const Files::Place& place, Files::Access access, Files::Lock lock,
                          OpenFile& file) {
  OpenFile opened;
  ErrorNumber error = Files::OpenRegularFile(place, access, Files::Links::RefuseLast, opened);
  if (error == kNoError) error = Files::TryLock(opened.descriptor(), lock);
  if (error == kNoError) file = std::move(opened);
  return error;
}

bool WaitUntilAtRest(int descriptor) {
  // Far longer than an overwriting pauses, and short enough to be paid at every reading: anybody
  // who may read the file can hold its lock for ever.
  constexpr std::chrono::milliseconds kPatience{250};
  FileStatus before, after;
  if (Files::Status(descriptor, before) != kNoError) return false;
  const auto lock = [&] { return Files::TryLock(descriptor, Files::Lock::Shared); };
  // Any other error: the volume has no locks.
  if (WaitForOthers(lock, kPatience) != kEAGAIN) return true;
  // The lock was still taken after the whole wait. A file whose status stayed the same meanwhile
  // counts as at rest, so somebody who merely holds the lock does not stop readers.
  return Files::Status(descriptor, after) == kNoError &&
         StoreFileVersion(before).IsSameFile(StoreFileVersion(after));
}
