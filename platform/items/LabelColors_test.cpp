#include "platform/items/LabelColors.h"

#include <gtest/gtest.h>

namespace {

TEST(LabelColors, AreNumberedFromOneToSeven) {
  QkColor color = {};
  TRef<QkStringRef> name;
  EXPECT_FALSE(CopyLabelColorAndName(0, &color, &name));
  EXPECT_FALSE(CopyLabelColorAndName(8, &color, &name));
  EXPECT_EQ(name, nullptr);

  ASSERT_TRUE(CopyLabelColorAndName(1, nullptr, &name));
  EXPECT_EQ(name->utf8(), "Gray");
  ASSERT_TRUE(CopyLabelColorAndName(7, &color, nullptr));
  EXPECT_EQ(color.green, kLabelColors.back().color.green);
}

}  // namespace
