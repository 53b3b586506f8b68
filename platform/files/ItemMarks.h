// Marks on items that Linux has no place for: a creation date that somebody set, hidden items and
// extensions, and the locks of ordinary users.
//
// They are kept with the item in one small extended attribute, which no list shows and which copies
// leave behind: a copy of an item that is marked as busy is not busy itself. Nobody else's tools
// know of them.
//
// The attribute: one byte for the version, one for the flags below, then the creation date as a
// double in little-endian order when flag 0x80 is set.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/objects/Values.h"

struct ItemMarks {
  enum Flag : uint8_t {
    kHidden = 0x1,
    kHiddenExtension = 0x2,
    kUserLocked = 0x4,
    kUserAppendOnly = 0x8,
  };

  std::optional<QkAbsoluteTime> created;  // in place of the birth time, which cannot be set
  uint8_t flags = 0;

  bool has(Flag flag) const { return flags & flag; }
  void set(Flag flag, bool value) {
    flags = static_cast<uint8_t>(value ? flags | flag : flags & ~flag);
  }
  friend bool operator==(const ItemMarks&, const ItemMarks&) = default;

  // No bytes when there are no marks. Bytes that are no marks read as none.
  std::vector<uint8_t> bytes() const;
  static ItemMarks fromBytes(std::span<const uint8_t> bytes);
};
