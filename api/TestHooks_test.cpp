/*
 * Checks that both backup hooks refuse with kStatusBadParameter instead of reporting success.
 */
#include "tamsket/TestHooks.h"

#include <gtest/gtest.h>

namespace {

TEST(TestHooks, NoBackupCanBeTestedThroughThem) {
  EXPECT_EQ(_VK_testBackupImmutableBit(), kStatusBadParameter);
  EXPECT_EQ(_VK_testBackupAppendBit(), kStatusBadParameter);
}

}  // namespace
