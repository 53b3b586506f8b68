// The 32-bit numbers of PNG files and icon families.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The caller has checked that four bytes are there.
inline uint32_t BigEndian32At(std::span<const uint8_t> bytes, size_t offset) {
  uint32_t number = 0;
  for (const uint8_t byte : bytes.subspan(offset, 4)) number = number << 8 | byte;
  return number;
}

inline void AppendBigEndian32(std::vector<uint8_t>& bytes, uint32_t number) {
  for (const int shift : {24, 16, 8, 0}) bytes.push_back(static_cast<uint8_t>(number >> shift));
}
