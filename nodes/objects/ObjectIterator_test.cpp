/*
 * Walks the iterators that draw on an array of nodes, on a folder with extra nodes behind its
 * children, and on several parents in turn. The tests build an iterator, walk it to its end twice
 * and compare the file names in order. They then check what the iterator says of itself: its
 * estimated size, its index or whether it is fully populated.
 */
#include "nodes/GraphTest.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/objects/ReplicaRegistry.h"
#include "tamsket/objects/NodeIterator.h"

namespace {

class ObjectIteratorTest : public GraphTest {
 protected:
  TRef<WvNode*> FileObject(const std::string& name) const {
    return WvNodeFromTNode(FileNode(name));
  }
  TRef<WvNode*> FolderObject(const std::string& name) const {
    return WvNodeFromTNode(FolderNode(name));
  }
  static Names Walk(WvNodeIterator& iterator) {
    Names names;
    for (TRef<WvNode*> node = iterator.first(); node; node = iterator.next())
      names.push_back(TString(node->fileName()).Str());
    // An iterator at its end must stay there: another next() after the null gives null again.
    EXPECT_FALSE(iterator.next());
    return names;
  }
  // Twice, since a walk can begin again at any time.
  static Names WalkTwice(WvNodeIterator& iterator) {
    const Names names = Walk(iterator);
    EXPECT_EQ(Walk(iterator), names);
    return names;
  }
};

TEST_F(ObjectIteratorTest, AnArrayIsWalkedWithOrWithoutItsInvisibleNodes) {
  const WvNode::List nodes = {FileObject(".a"), nullptr, FileObject("b"), FileObject(".c")};
  const auto visible = TAutoRef(new WvChildrenIterator(nodes, /*includeInvisible=*/false));
  EXPECT_EQ(WalkTwice(*visible), Names{"b"});
  // The null is left out of the estimate but the invisible nodes are not, so it says 3 (.a, b and
  // .c) where the walk gives only b.
  EXPECT_EQ(visible->estimatedSize(), 3);
  const auto all = TAutoRef(new WvChildrenIterator(nodes, /*includeInvisible=*/true));
  EXPECT_EQ(WalkTwice(*all), (Names{".a", "b", ".c"}));

  const auto none = TAutoRef(new WvChildrenIterator({}, /*includeInvisible=*/true));
  EXPECT_EQ(WalkTwice(*none), Names{});
  EXPECT_EQ(none->index(), 0);
}

TEST_F(ObjectIteratorTest, ExtraNodesFollowTheChildrenOfAFolder) {
  File("d/child");
  const WvNode::List extra = {FileObject("x"), FileObject(".y"), FileObject("z")};
  const TRef<WvNode*> folder = FolderObject("d");
  const TRef<WvNode*> empty = FolderObject("empty");
  // The extra nodes pass the same filter as the children, so .y is missing from each case. A
  // folder with no children still counts as populated, but having no folder at all does not.
  const struct {
    const WvNode* folder;
    Names names;
    bool isPopulated;
  } cases[] = {
      {folder.get(), {"child", "x", "z"}, true},
      {empty.get(), {"x", "z"}, true},
      {nullptr, {"x", "z"}, false},
  };
  for (const auto& each : cases) {
    const auto iterator = TAutoRef(
        new WvNodeIteratorWithExtraChildren(each.folder, extra, /*includeInvisible=*/false));
    EXPECT_EQ(WalkTwice(*iterator), each.names);
    EXPECT_EQ(iterator->fullyPopulated(), each.isPopulated);
  }
}

TEST_F(ObjectIteratorTest, TheChildrenOfSeveralNodesAreWalkedOneNodeAfterTheOther) {
  File("a/1");
  File("c/3");
  const WvNode::List folders = {FolderObject("a"), FolderObject("b"), FolderObject("c")};
  const auto iterator = TAutoRef(new WvCompoundNodeIterator(folders, /*includeInvisible=*/true));
  EXPECT_EQ(WalkTwice(*iterator), (Names{"1", "3"}));
  // Folder b is empty and adds nothing: 1 + 0 + 1 = 2.
  EXPECT_EQ(iterator->estimatedSize(), 2);
  EXPECT_TRUE(iterator->fullyPopulated());
}

TEST_F(ObjectIteratorTest, ANodeWithoutAnIteratorIsPassedOverButNeverCountsAsPopulated) {
  File("a/1");
  const TRef<WvNode*> folder = FolderObject("a");
  const TRef<WvNode*> replica = TReplicaRegistry::FindOrAdd(*folder, nullptr);
  const auto iterator =
      TAutoRef(new WvCompoundNodeIterator({nullptr, replica, folder}, /*includeInvisible=*/true));
  // The replica stands for folder a as well, yet "1" comes once, since only the folder itself
  // yields children here.
  EXPECT_EQ(WalkTwice(*iterator), Names{"1"});
  EXPECT_FALSE(iterator->fullyPopulated());
}

}  // namespace
