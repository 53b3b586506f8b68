#include <gtest/gtest.h>

#include "platform/objects/LetterCases.h"
#include "platform/objects/String.h"

namespace {

int Compare(const char* a, const char* b, unsigned options) {
  return QkStringCompare(ZvString::withUTF8(a).get(), ZvString::withUTF8(b).get(), options);
}

TEST(StringCompare, OrdersByUnitsUnlessToldOtherwise) {
  EXPECT_EQ(Compare("Z", "a", kQkCompareLiteral), -1);
  EXPECT_EQ(Compare("a", "ab", kQkCompareLiteral), -1);
  EXPECT_EQ(Compare("é", "z", kQkCompareLiteral), 1);
  EXPECT_EQ(Compare("é", "e\u0301", kQkCompareLiteral), 1);
}

TEST(StringCompare, CanIgnoreLetterCase) {
  const struct {
    const char *a, *b;
    int order;
  } cases[] = {
      {"Letter from Anna.TXT", "letter from anna.txt", 0},
      {"Letter from Anna.TXT", "letter from Bert.txt", -1},
      {"Letter from [", "letter from a", -1},
      {"Letter[from", "letterAfrom", -1},
      {"letter_", "LETTERA", -1},
      {"ÄÖÜ ПУТЬ", "äöü путь", 0},
      {"\u212A", "k", 0},               // the sign of the unit kelvin
      {"\U0001E900", "\U0001E922", 0},  // a pair of units each
      {"straße", "STRASSE", 1},         // no letter becomes two
      {"\U0001E900a", "\U0001E922B", -1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Compare(c.a, c.b, kQkCompareCaseInsensitive), c.order) << c.a;
    EXPECT_EQ(Compare(c.b, c.a, kQkCompareCaseInsensitive), -c.order) << c.a;
  }
}

TEST(StringCompare, NamesInStoredFilesDifferWhenOnlyTheirCaseDoes) {
  const auto order = [](ZvString* a, ZvString* b) { return _QkStringCompareForBrinda(a, b, 513); };
  EXPECT_EQ(order("readme"_qk, "README"_qk), 1);
  EXPECT_EQ(order("README"_qk, "readme2"_qk), -1);
  EXPECT_EQ(order("readme"_qk, "readme"_qk), 0);
}

// Other letter cases would sort the records of existing files in another order, and lookups would
// miss them. If this fails, mend the table, never the number.
TEST(StringCompare, TheOrderOfStoredFilesNeverChanges) {
  uint64_t sum = 0;
  for (char32_t character = 0; character < 0x20000; ++character) {
    sum = (sum ^ DistanceToFolded(character)) * 0x100000001b3;
  }
  EXPECT_EQ(sum, 13849924733449769059u);
}

}  // namespace
