#include "foundation/Format.h"

#include <gtest/gtest.h>

#include "foundation/FourCharCode.h"
#include "tests/Unredacted.h"

namespace {

constexpr unsigned int kNumber = 0xBEEF;

TEST(DiagnosticFormat, ShowsPublicAndHexadecimalValues) {
  EXPECT_EQ(Format("%{public}s (%s)", "prType", "asty"), "prType (<private>)");
  EXPECT_EQ(Format("0x%x %d %{public}u", kNumber, kNumber, 7u), "0xbeef <private> 7");
  const Unredacted unredacted;
  EXPECT_EQ(Format("%s %d", "asty", 7u), "asty 7");
}

TEST(DiagnosticFormat, PrintsOnlyWhatPrintfCanTake) {
  EXPECT_EQ(Format("%{public}x %08llX %p", kNumber, kNumber, kNumber), "beef 0000BEEF 0xbeef");
  EXPECT_EQ(Format("%*f %.1Lf %{private}.*e", 7u, 7u, 7u), "7.000000 7.0 7.000000e+00");
  EXPECT_EQ(Format("%{public}n%{public}*d", 7u, 8u), "78");
  EXPECT_EQ(Format("%f%x", "text", "text"), "??? (hex)");
  EXPECT_EQ(Format("%900x", 1u).size(), 99u);
}

TEST(DiagnosticFormat, ArgumentsAndSpecifiersMustMatch) {
  EXPECT_EQ(Format("%x", 1u, 2u), "");
  EXPECT_EQ(Format("%x %y", 1u, 2u), "");
  EXPECT_EQ(Format("%x %s {a}%%", 1u),
            "1 (extra format specifier '%s') (extra format specifier '{a}')%");
  EXPECT_EQ(Format("%x %y %s", 1u), "1 (invalid & extra format specifier: '%y %s')");
  EXPECT_EQ(Format("%%{{%x}}", 1u), "%{1}");
}

TEST(DiagnosticFormat, ExtendedSpecifiersDecorateLines) {
  EXPECT_EQ(Format("{Size: > %x<}", kNumber), " > beef<");
  EXPECT_EQ(Format("{%x}", kNumber), "beef");
  const Unredacted unredacted;
  EXPECT_EQ(Format("{> %s;}", "a\nb"), "> a;\n> b;");
}

TEST(DiagnosticFormat, TakesLongTexts) {
  const std::string text(100'000, 'x');
  EXPECT_EQ(Format(("%x" + text).c_str(), 1u), "1" + text);
}

TEST(DiagnosticFormat, ShowsFourCharacterCodes) {
  EXPECT_EQ(OSTypeAsString("pnam"_4cc), "pnam");
  EXPECT_EQ(OSTypeAsString(0), "%00%00%00%00");
  EXPECT_EQ(OSTypeAsString("a b%"_4cc), "a%20b%%");
}

}  // namespace
