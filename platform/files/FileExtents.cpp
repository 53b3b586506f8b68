#include <linux/fiemap.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <random>

#include "platform/files/FileCalls.h"
#include "platform/files/FileData.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

namespace Files {
namespace {

// Flags of extents whose device offset does not tell where the data is.
constexpr uint32_t kHasNoPlace = FIEMAP_EXTENT_UNKNOWN | FIEMAP_EXTENT_DELALLOC |
                                 FIEMAP_EXTENT_ENCODED | FIEMAP_EXTENT_NOT_ALIGNED |
                                 FIEMAP_EXTENT_DATA_INLINE | FIEMAP_EXTENT_DATA_TAIL;

// A range of numbers for data without a place. They lie above every device and begin anywhere, for
// lists are stored and later compared with those of another process.
uint64_t UniqueOffset(uint64_t length) {
  static std::atomic<uint64_t> next = [] {
    std::random_device source;
    const uint64_t random = uint64_t{source()} << 32 | source();
    return uint64_t{1} << 62 | random >> 3;
  }();
  return next.fetch_add(length);
}

// Collects extents from a file's start to its end and fills what lies between with holes.
class ExtentList {
 public:
  explicit ExtentList(uint64_t fileSize) : fFileSize(fileSize) {}

  uint64_t end() const { return fEnd; }
  bool isComplete() const { return fEnd >= fFileSize; }

  void AddHoleUpTo(uint64_t offset) {
    offset = std::min(offset, fFileSize);
    if (offset > fEnd) Add(FileExtent::kHole, offset - fEnd);
  }
  // Data that begins at the current end.
  void AddData(uint64_t deviceOffset, uint64_t length) {
    length = std::min(length, fFileSize - std::min(fEnd, fFileSize));
    if (length > 0) Add(deviceOffset, length);
  }

  std::vector<FileExtent> fExtents;

 private:
  void Add(uint64_t deviceOffset, uint64_t length) {
    if (deviceOffset == FileExtent::kHole && !fExtents.empty() && fExtents.back().isHole()) {
      fExtents.back().length += length;
    } else {
      fExtents.push_back({fEnd, deviceOffset, length});
    }
    fEnd += length;
  }

  uint64_t fFileSize;
  uint64_t fEnd = 0;
};

// False when the volume does not tell, or stopped telling half-way.
bool ReadMap(int descriptor, ExtentList& list) {
  constexpr uint32_t kBatch = 256;
  std::vector<uint64_t> memory((sizeof(fiemap) + kBatch * sizeof(fiemap_extent)) / 8 + 1);
  auto* const map = reinterpret_cast<fiemap*>(memory.data());
  while (!list.isComplete()) {
    std::memset(map, 0, sizeof *map);
    map->fm_start = list.end();
    map->fm_length = FIEMAP_MAX_OFFSET - map->fm_start;
    map->fm_flags = FIEMAP_FLAG_SYNC;
    map->fm_extent_count = kBatch;
    if (Repeated([&] { return ioctl(descriptor, FS_IOC_FIEMAP, map); }) != 0) return false;
    const uint64_t before = list.end();
    bool isLast = map->fm_mapped_extents == 0;
    for (uint32_t i = 0; i < map->fm_mapped_extents; ++i) {
      const fiemap_extent& extent = map->fm_extents[i];
      isLast = isLast || extent.fe_flags & FIEMAP_EXTENT_LAST;
      list.AddHoleUpTo(extent.fe_logical);
      if (list.isComplete()) break;  // space may be kept behind the end of the file
      if (extent.fe_flags & FIEMAP_EXTENT_UNWRITTEN) {  // kept but not used, it reads as zeros
        list.AddHoleUpTo(extent.fe_logical + extent.fe_length);
        continue;
      }
      // The first one may begin before the place asked for.
      const uint64_t skipped = list.end() - extent.fe_logical;
      if (skipped >= extent.fe_length) continue;
      const uint64_t length = extent.fe_length - skipped;
      list.AddData(
          extent.fe_flags & kHasNoPlace ? UniqueOffset(length) : extent.fe_physical + skipped,
          length);
    }
    if (isLast) list.AddHoleUpTo(FIEMAP_MAX_OFFSET);
    if (list.end() == before) return false;
  }
  return true;
}

// Only data and holes. False when the volume does not tell them apart.
bool ReadHoles(int descriptor, ExtentList& list) {
  while (!list.isComplete()) {
    const off_t data = lseek(descriptor, static_cast<off_t>(list.end()), SEEK_DATA);
    if (data < 0 && errno != ENXIO) return false;
    if (data < 0) {
      list.AddHoleUpTo(FIEMAP_MAX_OFFSET);
      return true;
    }
    list.AddHoleUpTo(static_cast<uint64_t>(data));
    const off_t hole = lseek(descriptor, data, SEEK_HOLE);
    if (hole <= data) return false;
    const auto length = static_cast<uint64_t>(hole) - list.end();
    list.AddData(UniqueOffset(length), length);
  }
  return true;
}

}  // namespace

ErrorNumber ReadExtents(int descriptor, std::vector<FileExtent>& extents) {
  FileStatus status;
  if (const ErrorNumber error = Status(descriptor, status)) return error;

  ExtentList list(status.size);
  if (!ReadMap(descriptor, list)) {
    list = ExtentList(status.size);
    // A hole is believed only when all data is on the disk.
    if (Sync(descriptor) != kNoError || !ReadHoles(descriptor, list)) {
      list = ExtentList(status.size);
      list.AddData(UniqueOffset(status.size), status.size);
    }
  }
  extents = std::move(list.fExtents);
  return kNoError;
}

}  // namespace Files
