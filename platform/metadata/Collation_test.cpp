/*
 * Compares the keys of pairs of tag names, to pin down which differences in spelling make a
 * different tag.
 */
#include "platform/metadata/Collation.h"

#include <gtest/gtest.h>

namespace {

bool SameKey(const char* a, const char* b, unsigned options = kPwCollationOfTagNames) {
  return QkEqual(_PwStringCopyCollationData(ZvString::withFileName(a).get(), options).get(),
                 _PwStringCopyCollationData(ZvString::withFileName(b).get(), options).get());
}

TEST(CollationTest, TagNamesIgnoreCaseAndAccents) {
  EXPECT_TRUE(SameKey("Work", "wORK"));
  EXPECT_TRUE(SameKey("R\u00E9sum\u00E9", "resume"));
  EXPECT_TRUE(SameKey("Stra\u00DFe", "STRASSE"));
  EXPECT_TRUE(SameKey("", ""));
}

TEST(CollationTest, DifferentWordsStayApart) {
  EXPECT_FALSE(SameKey("Work", "Work "));
  // The second word decomposes to the first plus the voicing mark U+3099, which lies outside the
  // range of accents that are dropped.
  EXPECT_FALSE(SameKey("\u304B\u304D", "\u304B\u304E"));  // Japanese "kaki" and "kagi"
  // Two different invalid bytes must not collapse into one replacement character.
  EXPECT_FALSE(SameKey("a\xFE", "a\xFF"));
}

TEST(CollationTest, WithoutOptionsOnlyTheNormalFormIsIgnored) {
  EXPECT_TRUE(SameKey("\u00E9", "e\u0301", 0));
  EXPECT_FALSE(SameKey("\u00E9", "e", 0));
  EXPECT_FALSE(SameKey("E", "e", 0));
}

}  // namespace
