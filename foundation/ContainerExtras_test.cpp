/*
 * Checks that the difference of two sets is appended in their own order, and that a lookup tells a
 * missing key from a stored value.
 */
#include "foundation/ContainerExtras.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace {

TEST(ContainerExtras, SetDifferenceAppendsInTheOrderOfTheSets) {
  using Names = std::set<std::string, std::greater<>>;
  const Names a = {"a", "b", "c"};
  const Names b = {"b"};
  std::vector<std::string> out = {"before"};
  // The sets run downwards, so the algorithm needs their own comparison; with the default one its
  // input would count as unsorted.
  wayfen_algorithm_extras::set_difference(a, b, out, a.key_comp());
  EXPECT_EQ(out, (std::vector<std::string>{"before", "c", "a"}));
}

TEST(ContainerExtras, ValueForAMissingKeyIsEmpty) {
  const std::unordered_map<int, std::string> map = {{1, ""}};
  EXPECT_EQ(wayfen_algorithm_extras::value_for(map, 1), "");
  EXPECT_EQ(wayfen_algorithm_extras::value_for(map, 2), std::nullopt);
}

}  // namespace
