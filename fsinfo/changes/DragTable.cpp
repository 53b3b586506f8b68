/*
 * Turns the bytes of a drag table into entries and back. Both ways copy fixed structs with memcpy,
 * so numbers have the machine's byte order, and the unused fields are dropped on reading and zero
 * on writing.
 */
#include "fsinfo/changes/DragTable.h"

#include <algorithm>
#include <cstring>

namespace {

// 4 + 10 + 2 bytes, so the count is at offset 14.
struct StoredHeader {
  uint32_t version = 1;
  uint8_t unused[10] = {};
  int16_t count = 0;
};
static_assert(sizeof(StoredHeader) == DragTable::kHeaderSize);

struct StoredEntry {
  uint32_t type = 0;
  uint16_t unused = 0;
  int16_t id = 0;
  uint64_t alsoUnused = 0;
};
static_assert(sizeof(StoredEntry) == 16);

constexpr size_t OffsetOfEntry(size_t index) {
  return sizeof(StoredHeader) + index * sizeof(StoredEntry);
}

}  // namespace

std::optional<DragTable> DragTable::Parse(std::span<const uint8_t> bytes) {
  StoredHeader header;
  if (bytes.size() < sizeof header) return std::nullopt;
  std::memcpy(&header, bytes.data(), sizeof header);
  // A negative count is taken as none.
  const size_t counted = static_cast<size_t>(std::max<int16_t>(header.count, 0));
  // Rounds down, so a partial entry is left out: 47 bytes hold (47 - 16) / 16 = 1.
  const size_t present = (bytes.size() - sizeof header) / sizeof(StoredEntry);

  DragTable table;
  table.isCutShort = present < counted;
  for (size_t i = 0; i < std::min(counted, present); ++i) {
    StoredEntry entry;
    std::memcpy(&entry, &bytes[OffsetOfEntry(i)], sizeof entry);
    table.entries.push_back({entry.type, entry.id});
  }
  return table;
}

std::vector<uint8_t> DragTable::Bytes() const {
  std::vector<uint8_t> bytes(OffsetOfEntry(entries.size()));
  // More than kMaxEntries would not fit the count.
  const StoredHeader header = {.count = static_cast<int16_t>(entries.size())};
  std::memcpy(bytes.data(), &header, sizeof header);
  for (size_t i = 0; i < entries.size(); ++i) {
    const StoredEntry entry = {.type = entries[i].type, .id = entries[i].id};
    std::memcpy(&bytes[OffsetOfEntry(i)], &entry, sizeof entry);
  }
  return bytes;
}
