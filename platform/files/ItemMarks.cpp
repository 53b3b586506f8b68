#include "platform/files/ItemMarks.h"

#include <bit>
#include <cmath>
#include <cstring>

static_assert(std::endian::native == std::endian::little);

namespace {
constexpr uint8_t kVersion = 1;
constexpr uint8_t kHasCreationDate = 0x80;
constexpr size_t kDateOffset = 2;
}  // namespace

std::vector<uint8_t> ItemMarks::bytes() const {
  if (*this == ItemMarks()) return {};
  std::vector<uint8_t> bytes = {kVersion, flags};
  if (created) {
    bytes[1] |= kHasCreationDate;
    bytes.resize(kDateOffset + sizeof *created);
    std::memcpy(&bytes[kDateOffset], &*created, sizeof *created);
  }
  return bytes;
}

ItemMarks ItemMarks::fromBytes(std::span<const uint8_t> bytes) {
  ItemMarks marks;
  if (bytes.size() < kDateOffset || bytes[0] != kVersion) return marks;
  marks.flags = bytes[1] & static_cast<uint8_t>(~kHasCreationDate);
  if (!(bytes[1] & kHasCreationDate)) return marks;
  QkAbsoluteTime date;
  if (bytes.size() < kDateOffset + sizeof date) return marks;
  std::memcpy(&date, &bytes[kDateOffset], sizeof date);
  if (std::isfinite(date)) marks.created = date;
  return marks;
}
