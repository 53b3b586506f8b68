// The drag table: the resource that lists the other resources of a clipping or location file. See
// docs/clipping-files.md.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "foundation/FourCharCode.h"

struct DragTable {
  static constexpr uint32_t kResourceType = "drag"_4cc;
  static constexpr int16_t kResourceID = 128;
  static constexpr size_t kHeaderSize = 16;
  static constexpr size_t kMaxEntries = INT16_MAX;

  struct Entry {
    uint32_t type;
    int16_t id;
    friend bool operator==(const Entry&, const Entry&) = default;
  };

  // The bytes may come from anywhere. Nothing when they are too few for a header.
  static std::optional<DragTable> Parse(std::span<const uint8_t> bytes);
  std::vector<uint8_t> Bytes() const;  // of at most kMaxEntries

  std::vector<Entry> entries;
  bool isCutShort = false;  // the header counts more entries than the bytes hold
};
