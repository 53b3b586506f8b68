/*
 * Checks that a remembered node is refreshed by an update, and that a removed one is released by
 * the next update or by the last close.
 */
#include "nodes/globals/ThrottledApplications.h"

#include "nodes/GraphTest.h"

namespace {

using ThrottledApplications = GraphTest;

TEST_F(ThrottledApplications, AreRefreshedWhenTheSettingsChange) {
  const TNodePtr node = FileNode("a");
  // Reading the size now makes the node remember 0. The file then grows to the three bytes of
  // "new", which only a refresh can show.
  ASSERT_EQ(ValueOf<int64_t>(node, prLogicalSize), 0);
  node->AddToDozewellCache();
  File("a", "new");

  TNode::UpdateDozewellCachedProperties();
  Settle();
  EXPECT_EQ(ValueOf<int64_t>(node, prLogicalSize), 3);
}

TEST_F(ThrottledApplications, AreLetGoOnceRemovedAndAtTheLastClose) {
  const auto remembered = [&](const std::string& name) {
    const TNodePtr node = FileNode(name);
    node->AddToDozewellCache();
    node->RemoveSelf(nullptr);
    Settle();
    // Being weak, this pointer doesn't keep the node alive, so Lock tells whether the set still
    // does.
    return TWeakNodePtr(node);
  };
  const TWeakNodePtr first = remembered("a");
  EXPECT_TRUE(first.Lock());
  TNode::UpdateDozewellCachedProperties();
  EXPECT_FALSE(first.Lock());

  const TWeakNodePtr second = remembered("b");
  Close();
  EXPECT_FALSE(second.Lock());
}

}  // namespace
