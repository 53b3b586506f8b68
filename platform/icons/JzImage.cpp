#include "platform/icons/JzImage.h"

#include <algorithm>
#include <cstring>

#include "platform/formats/BigEndian.h"

namespace {

// The signature, and the length and name of the first chunk. Width and height follow.
constexpr char kStart[] = "\x89PNG\r\n\x1a\n\0\0\0\rIHDR";
constexpr size_t kWidthOffset = sizeof kStart - 1;
constexpr size_t kHeightOffset = kWidthOffset + 4;

}  // namespace

TRef<JzImageRef> JzImage::withPNG(QkDataRef png) {
  if (!png || png->length() < kHeightOffset + 4) return nullptr;
  const std::span<const uint8_t> bytes = png->bytes();
  if (std::memcmp(bytes.data(), kStart, kWidthOffset) != 0) return nullptr;
  const uint32_t width = LoadBigEndian<uint32_t>(&bytes[kWidthOffset]);
  const uint32_t height = LoadBigEndian<uint32_t>(&bytes[kHeightOffset]);
  if (width == 0 || height == 0) return nullptr;
  const TRef<ZvObject*> immutable = png->copy();
  return TAutoRef<JzImageRef>(
      new JzImage(static_cast<QkDataRef>(immutable.get()), std::max(width, height)));
}
