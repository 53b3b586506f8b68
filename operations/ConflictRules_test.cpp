/*
 * Tries the answers 0 to 14 on sets of conflict bits through IsAnswerTo, and compares those that
 * pass with sets written out as numbers.
 */
#include "operations/ConflictRules.h"

#include <gtest/gtest.h>

#include <set>

namespace {

std::set<int> AnswersTo(uint32_t conflicts, OperationOptions options = kOperationNoOptions) {
  std::set<int> answers;
  for (int answer = 0; answer <= 14; ++answer)
    if (IsAnswerTo(OperationConflict{conflicts}, answer, options)) answers.insert(answer);
  return answers;
}

// Written down by hand, in numbers: clients rely on them.
TEST(ConflictRules, OnlyFittingAnswersGoOn) {
  const std::set<int> any = AnswersTo(0);
  EXPECT_EQ(any.size(), 15u);
  // The row 0x1 | 0x200 holds what the rows 0x1 and 0x200 share: 3, 7, 10 and 11 drop out for the
  // second, 4 for the first.
  const std::pair<uint32_t, std::set<int>> kCases[] = {
      {0x1, {1, 2, 3, 5, 7, 10, 11, 13}},
      {0x2, {1, 3, 5}},
      {0x4, {1, 3, 5}},
      {0x8, {1, 3, 5}},
      {0x100, {1, 4, 5}},
      {0x200, {1, 2, 4, 5, 13}},
      {0x2000, {1, 5, 6}},
      {0x8000, {0, 1, 5}},
      {0x800000, {1, 2, 3, 5, 8, 13}},
      {0x1000000, {1, 5, 9}},
      {0x1 | 0x200, {1, 2, 5, 13}},
      {0x2000000 | 0x10000000 | 0x40000000, any},
  };
  for (const auto& [conflicts, answers] : kCases) EXPECT_EQ(AnswersTo(conflicts), answers);
  // Shifting the highest bit out leaves 0, which ends the loop. The mask picks the conflicts whose
  // rule has an empty list.
  for (uint32_t bit = 1; bit != 0; bit <<= 1) {
    if (bit & 0x1f5cf0) {
      EXPECT_EQ(AnswersTo(bit), (std::set<int>{1, 5})) << bit;
    }
  }
  EXPECT_EQ(AnswersTo(0x200, kOperationNamesByProperty), any);
}

}  // namespace
