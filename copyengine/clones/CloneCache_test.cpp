/*
 * Checks, with records and without, that the first item met with an identifier stays when another
 * follows, that a cache without records knows the identifier but has no item, and that removal
 * forgets both.
 */
#include "copyengine/clones/CloneCache.h"

#include <gtest/gtest.h>

#include "fsaccess/items/URLInfo.h"

namespace {

TEST(CloneCacheTest, KeepsTheFirstItemOfEachClone) {
  const auto first = std::make_shared<TQkURLInfo>();
  for (const bool keepsRecords : {true, false}) {
    TCloneCache cache(keepsRecords);
    cache.RecordClone(7, first);
    cache.RecordClone(7, std::make_shared<TQkURLInfo>());
    EXPECT_TRUE(cache.HasCloneID(7));
    EXPECT_EQ(cache.GetURLInfo(7), keepsRecords ? first : nullptr);
    cache.RemoveClone(7);
    EXPECT_FALSE(cache.HasCloneID(7));
  }
}

}  // namespace
