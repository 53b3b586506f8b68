/*
 * Records the length needed, gives the grow function one chance to make room, and moves bytes only
 * once they fit.
 */
#include "foundation/Blob.h"

#include <cstring>
#include <limits>

#include "tamsket/Status.h"

int32_t ReserveBlob(Blob& blob, uint64_t length, const BlobGrow& grow) {
  const bool fits = length <= std::numeric_limits<uint32_t>::max();
  blob.length = fits ? static_cast<uint32_t>(length) : 0;
  if (!fits) return kStatusBufferTooSmall;
  if (blob.capacity < blob.length && grow) grow(blob, blob.length);
  // Looks at the blob again, since the grow function may have left it too small.
  return blob.HasBytes() ? 0 : kStatusBufferTooSmall;
}

int32_t CopyBlob(const Blob& source, Blob& destination, const BlobGrow& grow) {
  if (&source == &destination) return 0;
  if (!source.HasBytes()) return kStatusNoValue;
  // An empty value skips ReserveBlob, so the destination needs no buffer for it.
  if (source.length == 0) {
    destination.length = 0;
    return 0;
  }
  const int32_t status = ReserveBlob(destination, source.length, grow);
  if (status == 0) std::memmove(destination.buffer, source.buffer, source.length);
  return status;
}

bool operator==(const Blob& a, const Blob& b) {
  if (a.length != b.length) return false;
  // Without all its bytes a blob cannot go to memcmp, which would read past the buffer.
  if (a.capacity < a.length || b.capacity < b.length) return a.capacity == b.capacity;
  if (a.buffer == b.buffer) return true;
  return a.buffer && b.buffer && std::memcmp(a.buffer, b.buffer, a.length) == 0;
}
