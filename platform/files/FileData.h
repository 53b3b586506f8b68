// Where a file's data lies, the space kept for it, and copying it from file to file. The rules of
// Files.h hold.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/objects/ErrorNumbers.h"

// A piece of a file and its place on the device.
struct FileExtent {
  static constexpr uint64_t kHole = ~uint64_t{0};

  uint64_t fileOffset;
  uint64_t deviceOffset;  // kHole where the file has no data, which then reads as zeros
  uint64_t length;

  bool isHole() const { return deviceOffset == kHole; }
  friend bool operator==(const FileExtent&, const FileExtent&) = default;
};

namespace Files {

// The extents of an open file in order, without gaps, from its start to its end. Data written
// before the call has a place on the device.
//
// Two extents with equal device offsets share their data. Data that has no place of its own (kept
// inside the file's record, compressed, or on a volume that does not tell) gets a number that no
// other extent has, in this process or another.
ErrorNumber ReadExtents(int descriptor, std::vector<FileExtent>& extents);

// Keeps space for the file up to the size, so that writing there cannot fail for lack of it. The
// size of the file stays.
ErrorNumber Preallocate(int descriptor, uint64_t size);

// Gives the space of a range back; it then reads as zeros. The size of the file stays.
ErrorNumber PunchHole(int descriptor, uint64_t offset, uint64_t length);

// Makes an empty file share all data of another until one of them changes. ENOTSUP or EXDEV where
// the volume cannot.
ErrorNumber ShareData(int from, int to);

// Whether files in the folder can do so at all.
bool CanShareData(int folder);

// Copies a range to the same place of another file, and stops at the end of the source. The volume
// may share the data in place of copying it.
ErrorNumber CopyRange(int from, int to, uint64_t offset, uint64_t length, uint64_t& copied);

// Copies all data into an empty file, holes as holes. What others write to the source meanwhile may
// or may not be in the copy.
ErrorNumber CopyData(int from, int to);

// Gives a file other contents. When there is no space for them, it keeps the old ones.
ErrorNumber ReplaceData(int descriptor, std::span<const uint8_t> bytes);

}  // namespace Files
