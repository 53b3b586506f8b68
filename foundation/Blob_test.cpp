/*
 * Checks copying, growth and equality of blobs, mostly where a buffer is missing or smaller than
 * its length.
 */
#include "foundation/Blob.h"

#include <gtest/gtest.h>

#include "tamsket/Status.h"

namespace {

TEST(Blob, CopyNeedsRoom) {
  uint8_t bytes[] = {1, 2, 3, 4};
  uint8_t room[4] = {};
  const Blob source{4, 4, bytes};

  Blob small{2, 0, room};
  EXPECT_EQ(CopyBlob(source, small, nullptr), kStatusBufferTooSmall);
  // The failed copy leaves the 4 bytes it needs as the length and writes nothing into the buffer.
  EXPECT_EQ(small.length, 4u);
  EXPECT_EQ(room[0], 0);

  const auto grow = [&](Blob& blob, uint32_t length) { blob = {4, length, room}; };
  EXPECT_EQ(CopyBlob(source, small, grow), 0);
  EXPECT_TRUE(small == source);
}

TEST(Blob, CopyOfNothing) {
  uint8_t bytes[1];
  // The length of 7 tells a target that was left alone from one that was set to 0.
  Blob target{0, 7, nullptr};
  EXPECT_EQ(CopyBlob(Blob{}, target, nullptr), kStatusNoValue);
  EXPECT_EQ(CopyBlob(Blob{1, 2, bytes}, target, nullptr), kStatusNoValue);  // lacks its bytes
  EXPECT_EQ(target.length, 7u);
  EXPECT_EQ(CopyBlob(Blob{1, 0, bytes}, target, nullptr), 0);
  EXPECT_EQ(target.length, 0u);
}

TEST(Blob, RefusesMoreThanItsLengthCanTell) {
  Blob blob;
  const auto grow = [](Blob&, uint32_t) { FAIL() << "there is no buffer of this size"; };
  // Cut to 32 bits this length would be 4, and the request would look like a small one.
  EXPECT_EQ(ReserveBlob(blob, 0x1'0000'0004, grow), kStatusBufferTooSmall);
}

TEST(Blob, EqualityOfThoseWithoutTheirBytes) {
  uint8_t a[] = {1, 2};
  uint8_t b[] = {3, 4};
  EXPECT_TRUE((Blob{2, 4, a} == Blob{2, 4, b}));
  EXPECT_FALSE((Blob{2, 4, a} == Blob{3, 4, a}));
  EXPECT_FALSE((Blob{2, 2, a} == Blob{2, 2, b}));
  EXPECT_FALSE((Blob{2, 2, a} == Blob{2, 2, nullptr}));
}

}  // namespace
