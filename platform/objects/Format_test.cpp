/*
 * Checks the formatter's promises: the argument decides what is printed, the specifier only shapes
 * it, surplus specifiers stay as text, and privacy hides what is not public.
 */
#include "platform/objects/Format.h"

#include <gtest/gtest.h>

#include "platform/objects/Values.h"

namespace {

TEST(Format, ArgumentsDecideWhatIsPrinted) {
  const auto number = ZvNumber::with(int32_t{7});
  EXPECT_EQ(FormatText("%@ and %d items", {"joe"_qk, 3}), "joe and 3 items");
  // Formatted text is not scanned again, so the "%s" inside the argument stays.
  EXPECT_EQ(FormatText("%s %@ %d", {number, std::string("a%sb"), "c"}), "7 a%sb c");
  EXPECT_EQ(
      FormatText("%@ %s", {static_cast<ZvString*>(nullptr), static_cast<const char*>(nullptr)}),
      "(null) (null)");
}

TEST(Format, NumbersFollowTheirSpecifier) {
  EXPECT_EQ(FormatText("%x %08llX %#x", {-1, uint64_t{0xBEEF}, int16_t{-2}}),
            "ffffffff 0000BEEF 0xfffe");
  EXPECT_EQ(FormatText("%d %u %lld", {uint64_t{1} << 63, -5, int64_t{-1}}),
            "9223372036854775808 -5 -1");
  // Under "%f" 1e300 has hundreds of digits, so only the front is compared.
  EXPECT_EQ(FormatText("%.2f %5.1f %f %d", {2.345, 1, 1e300, 0.5}).substr(0, 12), "2.35   1.0 1");
  EXPECT_EQ(FormatText("%c%s %p", {'x', true, static_cast<void*>(nullptr)}), "x1 0x0");
}

TEST(Format, ReadsNothingThatWasNotPassed) {
  EXPECT_EQ(FormatText("%s %s %n%%", {"a"}), "a %s %n%");
  // The stars take no arguments: 5, 1.5 and 255 go to the three specifiers in turn.
  EXPECT_EQ(FormatText("%*.*d|%Lf|%{public}lx", {5, 1.5, 255}), "5|1.500000|ff");
  // Nothing here is a specifier, so the argument stays unused.
  EXPECT_EQ(FormatText("100%, %y %", {1}), "100%, %y %");
}

TEST(Format, HidesWhatIsNotPublic) {
  EXPECT_EQ(FormatText("%@ %{private}@ %{public}@ %d %{private}d", {"a"_qk, "b"_qk, "c"_qk, 4, 5},
                       FormatPrivacy::ShowPublic),
            "<private> <private> c 4 <private>");
}

}  // namespace
