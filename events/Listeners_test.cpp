#include "nodes/GraphTest.h"
#include "tests/NodeClient.h"

namespace {

// The tests tell the folder of the change themselves, so they make it where no watch sees it.
class ListenersTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    File("outside", "12345");
    Folder("top/folder");
    std::filesystem::create_hard_link(At("outside"), At("top/folder/file"));
    fFolder = Node("top/folder");
  }

  void GrowAndTell() {
    File("outside", "1234567890");
    fFolder->HandleRecursiveListeners();
  }

  TNodePtr fFolder;
  NodeClient fClient;
};

TEST_F(ListenersTest, AFolderIsSizedAgainWhileItsParentIsObservedDeeply) {
  fClient.Observe(Node("top"), kNotifyChildren | kNotifyDeepChildren);
  Settle();
  const int64_t before = ValueOf<int64_t>(fFolder, prLogicalSize);
  GrowAndTell();
  EXPECT_TRUE(fClient.WaitUntil([&] {
    return Get<int64_t>(fFolder->GetFSInfo(), prLogicalSize, kCachedOnly).first == before + 5;
  }));
}

TEST_F(ListenersTest, TheSizeOfAFolderThatNobodyObservesIsOnlyMarkedStale) {
  ValueOf<int64_t>(fFolder, prLogicalSize);
  ASSERT_TRUE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesKnown));
  GrowAndTell();
  EXPECT_FALSE(fFolder->Has(NodeFlag::kSizingRequested));
  EXPECT_FALSE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesKnown));
}

TEST_F(ListenersTest, TheLastDeepObserverTakesTheSizesOfTheChildrenAlong) {
  fClient.Observe(Node("top"), kNotifyDeepChildren);
  ValueOf<int64_t>(fFolder, prLogicalSize);
  ASSERT_TRUE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesWanted));
  fClient.StopObserving(Node("top"), kNotifyDeepChildren);
  Settle();
  EXPECT_FALSE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesWanted));
}

}  // namespace
