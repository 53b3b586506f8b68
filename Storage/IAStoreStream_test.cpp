#include <gtest/gtest.h>

#include "Storage/IAException.h"
#include "Storage/PropertyStream.h"
#include "foundation/FourCharCode.h"

namespace {

template <class F>
int32_t CodeOf(F&& failing) {
  try {
    failing();
  } catch (const IAException& exception) {
    return exception.GetCode();
  }
  return 0;
}

TEST(IAStoreStream, KeepsNumbersWithTheHighestByteFirst) {
  TPropertyStream stream(std::vector<uint8_t>(64));
  stream.SetPosition(32, 32);
  stream.WriteUInt32(0x01020304);
  stream.WriteUInt16(0xABCD);
  stream.WriteUInt64(256);
  stream.Flush();
  const std::vector<uint8_t> written(stream.Image().begin() + 32, stream.Image().begin() + 46);
  EXPECT_EQ(written, (std::vector<uint8_t>{1, 2, 3, 4, 0xAB, 0xCD, 0, 0, 0, 0, 0, 0, 1, 0}));

  stream.SetPosition(32, 32);
  EXPECT_EQ(stream.ReadUInt32(), 0x01020304u);
  EXPECT_EQ(stream.ReadUInt16(), 0xABCDu);
  EXPECT_EQ(stream.ReadUInt64(), 256u);
  EXPECT_EQ(stream.BytesLeft(), 18u);
}

TEST(IAStoreStream, CarriesBlocksThatAreLargerThanItsWindow) {
  TPropertyStream stream({});
  std::vector<uint8_t> bytes(8192);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7 + i / 256);
  stream.SetPosition(8192, 8192);
  stream.WriteBytes(bytes.data(), bytes.size());
  stream.Flush();
  EXPECT_EQ(stream.GetEOF(), 16384u);

  std::vector<uint8_t> read(bytes.size());
  stream.SetPosition(8192, 8192);
  stream.ReadBytes(read.data(), read.size());
  EXPECT_EQ(read, bytes);
}

TEST(IAStoreStream, NeverLeavesItsBlock) {
  TPropertyStream stream(std::vector<uint8_t>(4096));
  stream.SetPosition(64, 32);
  for (int i = 0; i < 33; ++i) stream.WriteUInt8(1);
  EXPECT_EQ(CodeOf([&] { stream.Flush(); }), static_cast<int32_t>("QSPB"_4cc));

  TPropertyStream reading(std::vector<uint8_t>(4096));
  reading.SetPosition(64, 32);
  for (int i = 0; i < 32; ++i) reading.ReadUInt8();
  EXPECT_EQ(CodeOf([&] { reading.ReadUInt8(); }), static_cast<int32_t>("QSPB"_4cc));
  uint8_t bytes[4];
  EXPECT_EQ(CodeOf([&] { reading.Read(4094, bytes, 4); }), -19);
}

TEST(IAException, CutsTextsThatAreTooLong) {
  const std::string text(300, 'x');
  const IAException exception(text.c_str(), text.c_str(), 7);
  EXPECT_EQ(std::string(exception.what()).size(), 249u);
  EXPECT_EQ(std::string(exception.GetLocation()).size(), 49u);
}

}  // namespace
