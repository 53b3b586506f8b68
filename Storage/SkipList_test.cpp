/*
 * Compares the skip list behind UInt32Set with std::set over twenty thousand pseudo-random calls,
 * then checks insertions through one finger. The engine has a fixed seed, so a failure comes back
 * at the same step.
 */
#include "Storage/SkipList.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "Storage/BuddyFreeLists.h"

namespace {

TEST(SkipList, AgreesWithASetWhateverIsDoneToIt) {
  std::mt19937 random(1);
  UInt32Set list;
  std::set<uint32_t> model;
  for (int i = 0; i < 20000; ++i) {
    const uint32_t value = random() % 500;
    switch (random() % 4) {
      case 0:
      case 1:
        ASSERT_EQ(list.Put(value).has_value(), !model.insert(value).second);
        break;
      case 2:
        ASSERT_EQ(list.Remove(value).has_value(), model.erase(value) == 1);
        break;
      default:
        // lower_bound finds the first entry not below the value, so the one before it is the
        // largest below it: with 3 and 8 in the model, value 8 must give 3, and value 3 must give
        // null.
        const auto next = model.lower_bound(value);
        const auto* const previous = list.PreviousNode(value);
        ASSERT_EQ(previous != nullptr, next != model.begin());
        if (previous) {
          ASSERT_EQ(previous->entry, *std::prev(next));
        }
    }
    ASSERT_EQ(list.Count(), model.size());
    ASSERT_EQ(list.LastNode() ? list.LastNode()->entry : 0, model.empty() ? 0 : *model.rbegin());
  }
  for (const uint32_t value : model) ASSERT_EQ(list.Pop(), value);
  EXPECT_EQ(list.Pop(), std::nullopt);
  EXPECT_EQ(list.Level(), 0u);
}

TEST(SkipList, InsertsInTheOrderOfTheCallsThroughOneFinger) {
  UInt32Set list;
  for (const uint32_t value : {1, 2, 6, 7}) list.Put(value);
  UInt32Set::Finger finger;
  list.SetFinger(3u, finger);
  for (const uint32_t value : {3, 4, 5}) list.Insert(value, finger);
  for (uint32_t value = 1; value <= 7; ++value) EXPECT_EQ(list.Pop(), value);
}

}  // namespace
