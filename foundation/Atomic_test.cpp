/*
 * Checks how flag numbers map to bits, and that each operation reports the state before it.
 */
#include "foundation/Atomic.h"

#include <gtest/gtest.h>

namespace {

TEST(Atomic, FlagsCountFromTheHighestBitOfTheFirstByte) {
  unsigned char bits[2] = {};
  EXPECT_FALSE(TAtomic::TestAndSetFlag(0, bits));
  // Flag 9 lies in byte 9 / 8 = 1 under the mask 0x80 >> (9 % 8) = 0x40.
  EXPECT_FALSE(TAtomic::TestAndSetFlag(9, bits));
  EXPECT_TRUE(TAtomic::TestAndSetFlag(9, bits));
  EXPECT_EQ(bits[0], 0x80);
  EXPECT_EQ(bits[1], 0x40);

  EXPECT_TRUE(TAtomic::TestAndClearFlag(0, bits));
  EXPECT_FALSE(TAtomic::TestAndClearFlag(0, bits));
  EXPECT_EQ(bits[0], 0);
  EXPECT_EQ(bits[1], 0x40);
}

TEST(Atomic, IncrementGivesTheValueBefore) {
  int value = 7;
  EXPECT_EQ(TAtomic::Increment(&value), 7);
  EXPECT_EQ(value, 8);
}

}  // namespace
