/*
 * Compares the running checksum with what the machine's own cksum program prints for the same
 * bytes, so no expected numbers are written down here. The bytes go in as buffers of several
 * sizes, as holes, or as a file through its descriptor.
 */
#include "copyengine/Checksum.h"

#include <cstdio>
#include <optional>

#include "fsaccess/items/ItemTest.h"

namespace {

class ChecksumTest : public ItemTest {
 protected:
  // What the machine's own program says.
  uint32_t Expected(const std::string& bytes) const {
    // The bytes reach cksum by standard input. Its output begins with the checksum, and fscanf
    // takes just that first number.
    const std::string command = "cksum < '" + Write("expected", bytes) + "'";
    FILE* const pipe = popen(command.c_str(), "r");
    uint32_t checksum = 0;
    EXPECT_EQ(std::fscanf(pipe, "%u", &checksum), 1);
    pclose(pipe);
    return checksum;
  }
  static std::optional<uint32_t> OfFile(const std::string& path,
                                        Files::Access access = Files::Access::Read) {
    OpenFile file;
    EXPECT_EQ(Files::Open(path, {.access = access}, file), kNoError);
    uint32_t checksum = 0;
    const bool isRead = ChecksumComputeForFileDescriptor(file.descriptor(), checksum);
    return isRead ? std::optional(checksum) : std::nullopt;
  }
  static void Feed(const std::string& bytes, ChecksumInfo& state) {
    ChecksumComputeBuffer({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, state);
  }
  static std::string Bytes(size_t length) {
    std::string bytes(length, 0);
    // Squares alone would repeat every 128 bytes once cut to eight bits. The quotient breaks that
    // up: byte 1 is 1, but byte 257 is 2.
    for (size_t i = 0; i < length; ++i) bytes[i] = static_cast<char>(i * i + i / 251);
    return bytes;
  }
};

TEST_F(ChecksumTest, IsWhatCksumPrints) {
  // cksum prints 4294967295 for empty input, so a state that was fed nothing must already hold
  // ~0u.
  EXPECT_EQ(ChecksumInfo().checksum, Expected(""));
  for (const size_t length : {1, 7, 8, 9, 255, 256, 70'001}) {
    const std::string bytes = Bytes(length);
    const uint32_t expected = Expected(bytes);
    // Whole, then in parts of 3 and 20 bytes. 256 bytes by 20 end with a part of 16, which substr
    // cuts to length.
    for (const size_t part : {length, size_t{3}, size_t{20}}) {
      ChecksumInfo state;
      for (size_t at = 0; at < length; at += part) Feed(bytes.substr(at, part), state);
      EXPECT_EQ(state.checksum, expected) << length << " bytes by " << part;
    }
  }
}

TEST_F(ChecksumTest, AHoleCountsAsItsZeros) {
  for (const size_t hole : {0, 1, 300, 1 << 20}) {
    ChecksumInfo state;
    Feed("before", state);
    ChecksumComputeZeros(hole, state);
    Feed("behind", state);
    EXPECT_EQ(state.checksum, Expected("before" + std::string(hole, 0) + "behind")) << hole;
  }
}

TEST_F(ChecksumTest, OfAFileCoversItsDataAndItsSecondFork) {
  for (const size_t length : {0, 16 * 1024, 40'000}) {
    const std::string data = Bytes(length);
    File("a", data);
    EXPECT_EQ(OfFile(At("a")), Expected(data)) << length;
  }
  // The loop's last round left 40'000 bytes in the file, and the fork's bytes must count right
  // behind them.
  SetAttribute("a", Files::kResourceForkName, "fork");
  EXPECT_EQ(OfFile(At("a")), Expected(Bytes(40'000) + "fork"));
  EXPECT_EQ(OfFile(At("a"), Files::Access::Write), std::nullopt);
}

}  // namespace
