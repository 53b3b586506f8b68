// Letters without their case, each UTF-16 unit in its place, for the whole of Unicode 15.
//
// Stored files are sorted by this table: it never changes.
#pragma once

#include <cstdint>

#include "platform/objects/Unicode.h"

// The distance from a character below U+20000 to its form without case, modulo 2^16: blocks of 64
// characters, of which many are alike.
extern const uint8_t kLetterCaseBlocks[2048];
extern const uint16_t kLetterCaseDistances[][64];

inline char16_t DistanceToFolded(char32_t character) {
  return kLetterCaseDistances[kLetterCaseBlocks[character >> 6]][character & 63];
}

// The unit, which may be half of a pair, without its case. The unit before it is 0 at the start.
inline char16_t FoldLetterCase(char16_t unit, char16_t before) {
  char32_t character = unit;
  if (IsLowSurrogate(unit) && IsHighSurrogate(before)) {
    character = 0x10000 + ((before & 0x3FFu) << 10) + (unit & 0x3FFu);
    if (character >= 0x20000) return unit;
  }
  return static_cast<char16_t>(unit + DistanceToFolded(character));
}
