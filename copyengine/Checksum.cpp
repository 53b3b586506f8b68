#include "copyengine/Checksum.h"

#include <array>
#include <vector>

#include "platform/files/FileAttributes.h"

// A CRC is the remainder of a polynomial, whose coefficients are the bits of the data, the first
// being the highest. A further byte multiplies what came before by x^8.

namespace {

constexpr uint32_t kGenerator = 0x04C11DB7;  // without its x^32

constexpr uint32_t TimesX(uint32_t a) {
  return (a << 1) ^ (a >> 31 ? kGenerator : 0);
}

constexpr uint32_t Times(uint32_t a, uint32_t b) {
  uint32_t product = 0;
  for (int bit = 31; bit >= 0; --bit) product = TimesX(product) ^ (b >> bit & 1 ? a : 0);
  return product;
}

// kTables[n][b] is the CRC of the byte b with n zeros behind it, so that eight bytes can be looked
// up at once: none has to wait for the one before it.
constexpr auto kTables = [] {
  std::array<std::array<uint32_t, 256>, 8> tables{};
  for (uint32_t byte = 0; byte < 256; ++byte) {
    uint32_t crc = byte << 24;
    for (auto& table : tables) {
      for (int bit = 0; bit < 8; ++bit) crc = TimesX(crc);
      table[byte] = crc;
    }
  }
  return tables;
}();

uint32_t Feed(uint32_t crc, uint8_t byte) {
  return (crc << 8) ^ kTables[0][(crc >> 24) ^ byte];
}

uint32_t FeedEight(uint32_t crc, const uint8_t* bytes) {
  return kTables[7][bytes[0] ^ (crc >> 24)] ^ kTables[6][bytes[1] ^ (crc >> 16 & 0xFF)] ^
         kTables[5][bytes[2] ^ (crc >> 8 & 0xFF)] ^ kTables[4][bytes[3] ^ (crc & 0xFF)] ^
         kTables[3][bytes[4]] ^ kTables[2][bytes[5]] ^ kTables[1][bytes[6]] ^ kTables[0][bytes[7]];
}

void Finish(uint32_t crc, uint64_t fed, ChecksumInfo& state) {
  state.crc = ~crc;
  state.length += fed;
  for (uint64_t rest = state.length; rest != 0; rest >>= 8)
    crc = Feed(crc, static_cast<uint8_t>(rest));
  state.checksum = ~crc;
}

}  // namespace

void ChecksumComputeBuffer(std::span<const uint8_t> bytes, ChecksumInfo& state) {
  uint32_t crc = ~state.crc;
  std::span<const uint8_t> rest = bytes;
  for (; rest.size() >= 8; rest = rest.subspan(8)) crc = FeedEight(crc, rest.data());
  for (const uint8_t byte : rest) crc = Feed(crc, byte);
  Finish(crc, bytes.size(), state);
}

void ChecksumComputeZeros(uint64_t count, ChecksumInfo& state) {
  uint32_t crc = ~state.crc;
  uint32_t power = 1u << 8;  // x^8, then its square, and so on
  for (uint64_t rest = count; rest != 0; rest >>= 1) {
    if (rest & 1) crc = Times(crc, power);
    power = Times(power, power);
  }
  Finish(crc, count, state);
}

bool ChecksumComputeForFileDescriptor(int descriptor, uint32_t& checksum) {
  ChecksumInfo state;
  std::array<uint8_t, 16 * 1024> buffer;
  size_t count = 0;
  do {
    if (Files::Read(descriptor, state.length, buffer, count) != kNoError) return false;
    ChecksumComputeBuffer(std::span(buffer).first(count), state);
  } while (count == buffer.size());

  std::vector<uint8_t> fork;
  const ErrorNumber error = Files::ReadAttribute(descriptor, Files::kResourceForkName, fork);
  if (error != kNoError && error != kENOATTR && error != kENOTSUP) return false;
  ChecksumComputeBuffer(fork, state);
  checksum = state.checksum;
  return true;
}
