/*
 * Checks TNode::Compare with simple comparison functions in place of a client's, on real files
 * whose names, sizes and dates are known. The results cover the order itself, the rounding of
 * dates, and the handled flag for codes and nodes that cannot be compared.
 */
#include <fcntl.h>

#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

using NodeComparisons = GraphTest;

// The second comparison yields 0 or 1 as a bool, so the result is exactly -1, 0 or 1.
int16_t ByUnits(size_t length1, const uint16_t* units1, size_t length2, const uint16_t* units2) {
  const auto order =
      std::lexicographical_compare_three_way(units1, units1 + length1, units2, units2 + length2);
  return order < 0 ? -1 : order > 0;
}

int16_t ByValue(int64_t a, int64_t b) {
  return a < b ? -1 : a > b;
}

TEST_F(NodeComparisons, OrderByNamesAndNumbers) {
  const TNodePtr a = FileNode("a", "longer");
  const TNodePtr b = FileNode("b", "short");
  EXPECT_EQ(a->Compare(b.get(), prName, ByUnits), -1);
  EXPECT_EQ(b->Compare(a.get(), prDisplayName, ByUnits), 1);
  // The contents decide here: "longer" has 6 bytes and "short" has 5, so the order is the reverse
  // of that by name.
  EXPECT_EQ(a->Compare(b.get(), prLogicalSize, ByValue), 1);
  // The null collation shows that a node is compared with itself without a call.
  EXPECT_EQ(a->Compare(a.get(), prName, NodeStringCollation(nullptr)), 0);
}

TEST_F(NodeComparisons, CountDatesInWholeSeconds) {
  const auto modifiedAt = [&](const std::string& name, timespec time) {
    File(name);
    const timespec times[] = {time, time};
    EXPECT_EQ(utimensat(AT_FDCWD, At(name).c_str(), times, 0), 0);
    return Node(name);
  };
  const TNodePtr early = modifiedAt("early", {1'700'000'000, 100'000'000});
  const TNodePtr late = modifiedAt("late", {1'700'000'000, 900'000'000});
  const TNodePtr next = modifiedAt("next", {1'700'000'001, 0});
  EXPECT_EQ(early->Compare(late.get(), prModificationDate, ByValue), 0);
  EXPECT_EQ(late->Compare(next.get(), prModificationDate, ByValue), -1);
}

TEST_F(NodeComparisons, TellWhatTheyCannotCompare) {
  const TNodePtr a = FileNode("a");
  const TNodePtr b = FileNode("b");
  bool handled = true;
  // The node is virtual, so handled keeps the true it was given above.
  EXPECT_EQ(TGlobalNodes::PlacesNode()->Compare(a.get(), prDisplayName, ByUnits, handled), 0);
  EXPECT_TRUE(handled);
  EXPECT_EQ(a->Compare(b.get(), prLogicalSize, ByUnits, handled), 0);
  EXPECT_FALSE(handled);
  EXPECT_EQ(a->Compare(b.get(), prType, ByValue, handled), 0);
  EXPECT_TRUE(handled);
  EXPECT_EQ(a->Compare(b.get(), prName, ByValue, handled), 0);
  EXPECT_FALSE(handled);
}

}  // namespace
