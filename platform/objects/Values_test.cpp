/*
 * Checks the value objects where equality, order and text have edge cases: mixed number types,
 * NaN, times out of range and malformed identifiers. The last two tests cover the name components,
 * which are compared part by part and read by key.
 */
#include "platform/objects/Values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "platform/objects/PersonNameComponents.h"

namespace {

TEST(Number, OrderKeepsToTheValueWhateverTheTypes) {
  // As doubles, this value and the one below it both round to 2^63, so a comparison through
  // doubles would find the last three entries equal.
  constexpr int64_t kBig = std::numeric_limits<int64_t>::max();
  const TRef<ZvNumber*> rising[] = {
      ZvNumber::with(std::nan("")), ZvNumber::with(-HUGE_VAL), ZvNumber::with(-2.5),
      ZvNumber::with(int16_t{-2}),  ZvNumber::with(0.5),       ZvNumber::with(1),
      ZvNumber::with(kBig - 1),     ZvNumber::with(kBig),      ZvNumber::with(0x1p63),
  };
  for (const auto& a : rising) {
    for (const auto& b : rising) {
      // The array rises strictly, so the positions give the expected sign. Each pair is tried in
      // both orders, and each number against itself, NaN included.
      const int order = &a < &b ? -1 : &a > &b ? 1 : 0;
      EXPECT_EQ(QkNumberCompare(a.get(), b.get()), order)
          << a->description() << " and " << b->description();
    }
  }
}

TEST(Number, EqualNumbersHaveEqualHashes) {
  const TRef<ZvNumber*> integer = ZvNumber::with(3), real = ZvNumber::with(3.0);
  EXPECT_TRUE(QkEqual(integer.get(), real.get()));
  EXPECT_EQ(integer->hash(), real->hash());
  // Both hold the integer 1, but their types differ.
  EXPECT_FALSE(QkEqual(ZvNumber::with(1).get(), kQkBooleanTrue));
}

TEST(Date, DescribesEveryTime) {
  EXPECT_EQ(ZvDate::with(0)->description(), "2001-01-01 00:00:00 +0000");
  // Half a second before the reference time belongs to the second before it, and so to the
  // previous year.
  EXPECT_EQ(ZvDate::with(-0.5)->description(), "2000-12-31 23:59:59 +0000");
  EXPECT_EQ(ZvDate::with(1e300)->description(), "<date>");
  EXPECT_EQ(ZvDate::with(std::nan(""))->description(), "<date>");
}

TEST(UUID, ReadsItsOwnText) {
  const TRef<QkUUID*> made = QkUUID::random();
  EXPECT_TRUE(QkEqual(QkUUID::withText(made->description()).get(), made.get()));
  // Wrong in length, in the second digit of the last pair, and in the first separator.
  for (const char* wrong :
       {"", "00000000-0000-0000-0000-00000000000g", "00000000+0000-0000-0000-000000000000"})
    EXPECT_EQ(QkUUID::withText(wrong), nullptr) << wrong;
}

TEST(PersonNameComponents, AreEqualByTheirParts) {
  const auto person = [](ZvString* given, ZvString* family) {
    return ZvPersonNameComponents::with({.givenName = given, .familyName = family});
  };
  EXPECT_TRUE(QkEqual(person("Ann"_qk, nullptr).get(), person("Ann"_qk, nullptr).get()));
  EXPECT_FALSE(QkEqual(person("Ann"_qk, nullptr).get(), person("Ann"_qk, "Lee"_qk).get()));
}

TEST(PersonNameComponents, GiveClientsEachPartByItsKey) {
  const auto person = ZvPersonNameComponents::with({.familyName = "Lee"_qk, .nickname = "Al"_qk});
  EXPECT_TRUE(QkEqual(person->valueForKey("familyName").get(), "Lee"_qk));
  EXPECT_TRUE(QkEqual(person->valueForKey("nickname").get(), "Al"_qk));
  // The first key is valid but its part was not given, while the second is no key at all. Both
  // give null.
  for (const char* none : {"givenName", "name"}) EXPECT_FALSE(person->valueForKey(none)) << none;
}

}  // namespace
