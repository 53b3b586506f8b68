// A block of bytes in a buffer of the caller's, and how values are written into one.
//
// A writer sets the length to what it needs. When the buffer is smaller, it calls the grow
// function, if there is one, and gives up with -8063 when that did not help: the length then tells
// the caller what to provide.
#pragma once

#include <cstdint>
#include <functional>

struct Blob {
  uint32_t capacity = 0;
  uint32_t length = 0;  // exceeds the capacity after a failure
  uint8_t* buffer = nullptr;

  bool HasBytes() const { return buffer && length <= capacity; }
};

// Gives the blob a buffer of at least the length and sets its capacity. May be empty.
using BlobGrow = std::function<void(Blob& blob, uint32_t length)>;

// Makes the blob ready to receive `length` bytes: 0 or -8063. Even no bytes need a buffer. For more
// than a blob can hold, its length becomes 0.
int32_t ReserveBlob(Blob& blob, uint64_t length, const BlobGrow& grow);

// 0, -8063, or -8072 for a source without its bytes.
int32_t CopyBlob(const Blob& source, Blob& destination, const BlobGrow& grow);

// Equality of the bytes. Blobs that are too small for their bytes are equal when their capacities
// are.
bool operator==(const Blob& a, const Blob& b);
