/*
 * Reserves, frees, shares and copies the contents of open files through Linux calls. CopyData
 * chooses the way: a file without missing space is copied as one range, one with holes extent by
 * extent. Both use CopyRange, which lets the kernel do the work and continues through a buffer in
 * memory where the kernel copies nothing.
 */
#include "platform/files/FileData.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

namespace Files {
namespace {

// Longer than any file, so that copying ends where the source does.
constexpr uint64_t kUpToTheEnd = ~uint64_t{0};
constexpr size_t kFirstBlock = 4096;  // less may be kept in a file's record, which is not shared

// Copies through memory what the machine does not copy by itself. Stops at the end of the source.
ErrorNumber CopyThroughMemory(int from, int to, uint64_t offset, uint64_t length,
                              uint64_t& copied) {
  std::vector<uint8_t> buffer(1024 * 1024);
  while (copied < length) {
    const size_t wanted = std::min<uint64_t>(buffer.size(), length - copied);
    size_t count = 0;
    if (const ErrorNumber error = Read(from, offset + copied, {buffer.data(), wanted}, count))
      return error;
    if (count == 0) return kNoError;
    if (const ErrorNumber error = Write(to, offset + copied, {buffer.data(), count})) return error;
    copied += count;
  }
  return kNoError;
}

}  // namespace

ErrorNumber Preallocate(int descriptor, uint64_t size) {
  return Done(
      [&] { return fallocate(descriptor, FALLOC_FL_KEEP_SIZE, 0, static_cast<off_t>(size)); });
}

ErrorNumber PunchHole(int descriptor, uint64_t offset, uint64_t length) {
  return Done([&] {
    return fallocate(descriptor, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE,
                     static_cast<off_t>(offset), static_cast<off_t>(length));
  });
}

ErrorNumber ShareData(int from, int to) {
  return Done([&] { return ioctl(to, FICLONE, from); });
}

// Tries it on two unnamed files, which O_TMPFILE keeps out of the folder's listing and which
// vanish when closed. A failure at any step counts as no.
bool CanShareData(int folder) {
  constexpr char kText[kFirstBlock] = "shared";
  OpenFile files[2];
  for (OpenFile& file : files) {
    const std::string path = DescriptorPath(folder);
    file = OpenFile(Repeated(
        [&] { return open(path.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR); }));
    if (!file) return false;
  }
  const int from = files[0].descriptor();
  return Write(from, 0, {reinterpret_cast<const uint8_t*>(kText), sizeof kText}) == kNoError &&
         ShareData(from, files[1].descriptor()) == kNoError;
}

ErrorNumber CopyRange(int from, int to, uint64_t offset, uint64_t length, uint64_t& copied) {
  // Bounds each call, since the length may be kUpToTheEnd, which is more than off_t can hold.
  constexpr uint64_t kStep = 1024 * 1024 * 1024;
  copied = 0;
  while (copied < length) {
    auto in = static_cast<off_t>(offset + copied);
    off_t out = in;
    const size_t wanted = std::min(kStep, length - copied);
    const ssize_t count = Repeated([&] { return copy_file_range(from, &in, to, &out, wanted, 0); });
    // These errors would stop the copying through memory as well, so they are reported at once.
    if (count < 0 && (errno == ENOSPC || errno == EDQUOT || errno == EFBIG || errno == EIO))
      return LastErrorNumber();
    // Some volumes cannot, and files that the machine makes up as they are read seem empty.
    if (count <= 0) return CopyThroughMemory(from, to, offset, length, copied);
    copied += static_cast<size_t>(count);
  }
  return kNoError;
}

ErrorNumber CopyData(int from, int to) {
  FileStatus status;
  if (const ErrorNumber error = Status(from, status)) return error;
  uint64_t copied = 0;
  // A file of 10 MiB with 2 MiB allocated goes on to its extents. One that reports 0 for both
  // sizes, as files in /proc do, is copied here until reading gives nothing more.
  if (status.allocatedSize >= status.size) return CopyRange(from, to, 0, kUpToTheEnd, copied);

  std::vector<FileExtent> extents;
  if (const ErrorNumber error = ReadExtents(from, extents)) return error;
  for (const FileExtent& extent : extents) {
    if (extent.isHole()) continue;
    if (const ErrorNumber error = CopyRange(from, to, extent.fileOffset, extent.length, copied))
      return error;
    if (copied < extent.length) return kEIO;  // the source was cut short meanwhile
  }
  // A hole at the end is not written, so only setting the size gives the copy its full length.
  return extents.empty() ? kNoError
                         : SetSize(to, extents.back().fileOffset + extents.back().length);
}

ErrorNumber ReplaceData(int descriptor, std::span<const uint8_t> bytes) {
  // A full disk must show before the old contents are touched.
  const ErrorNumber error = Preallocate(descriptor, bytes.size());
  if (error != kNoError && error != kENOTSUP) return error;
  if (const ErrorNumber failed = Write(descriptor, 0, bytes)) return failed;
  // Cuts off what is left of longer old contents: after 10 bytes written over 30, the last 20 are
  // still there until this call.
  return SetSize(descriptor, bytes.size());
}

}  // namespace Files
