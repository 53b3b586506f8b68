/*
 * Checks the edges of the label range: the numbers just outside 1 to 7 give null, the first and
 * last a name.
 */
#include "platform/items/LabelColors.h"

#include <gtest/gtest.h>

#include "tamsket/PropertyValues.h"

namespace {

TEST(LabelColors, AreNumberedFromOneToSeven) {
  EXPECT_EQ(LocalizedNameOfLabel(kLabelNone), nullptr);
  EXPECT_EQ(LocalizedNameOfLabel(kLabelGray)->utf8(), "Gray");
  EXPECT_EQ(LocalizedNameOfLabel(kLabelOrange)->utf8(), "Orange");
  EXPECT_EQ(LocalizedNameOfLabel(kLabelOrange + 1), nullptr);
}

}  // namespace
