// Numbers in memory with their highest byte first, as stored files have them.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <vector>

// Compilers make one load and one swap of these loops.
template <std::unsigned_integral T>
T LoadBigEndian(const uint8_t* bytes) {
  T value = 0;
  for (size_t i = 0; i < sizeof(T); ++i) value = static_cast<T>(value << 8 | bytes[i]);
  return value;
}

template <std::unsigned_integral T>
void StoreBigEndian(uint8_t* bytes, T value) {
  for (size_t i = 0; i < sizeof(T); ++i) {
    bytes[i] = static_cast<uint8_t>(value >> 8 * (sizeof(T) - 1 - i));
  }
}

template <std::unsigned_integral T>
void AppendBigEndian(std::vector<uint8_t>& bytes, T value) {
  bytes.resize(bytes.size() + sizeof(T));
  StoreBigEndian(&bytes[bytes.size() - sizeof(T)], value);
}
