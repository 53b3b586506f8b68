// The checksum that a copied file can carry in an extended attribute (ChecksumXattrName): what the
// POSIX program `cksum` prints for the file's data, followed by its second fork.
//
// A state belongs to one thread at a time. It can always be fed more.
#pragma once

#include <cstdint>
#include <span>

struct ChecksumInfo {
  uint32_t checksum = ~0u;  // of all bytes so far
  uint32_t crc = ~0u;       // the same, but without their number at the end
  uint64_t length = 0;
};

void ChecksumComputeBuffer(std::span<const uint8_t> bytes, ChecksumInfo& state);
// As a buffer of that many zeros, in no time: for the holes of sparse files.
void ChecksumComputeZeros(uint64_t count, ChecksumInfo& state);

// Of an open file from its start, whatever its position. False when it cannot be read.
bool ChecksumComputeForFileDescriptor(int descriptor, uint32_t& checksum);
