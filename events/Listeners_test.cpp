/*
 * Checks when a reported change has a folder sized again, and when the wish for its sizes is
 * dropped. The folder holds a hard link to a file outside the observed tree, so writing to that
 * file makes the folder grow without a change being seen inside it.
 */
#include "nodes/GraphTest.h"
#include "tests/HeldQueue.h"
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
    // Goes from 5 to 10 bytes in the shared file, so the folder grows by 5.
    File("outside", "1234567890");
    fFolder->HandleRecursiveListeners();
  }
  // A new watch on the tree makes its sizes stale, and may do so in the middle of a read.
  int64_t Size() const {
    // Asks again only while the size is not fetched. Any other status ends the loop, with whatever
    // size came along.
    for (;;) {
      const auto [size, status] = Get<int64_t>(fFolder, prLogicalSize);
      if (status != kStatusNotFetched) return size;
    }
  }
  bool IsSizeWanted() const { return fFolder->GetFSInfo()->Has(RecordFlag::kSizesWanted); }

  TNodePtr fFolder;
  NodeClient fClient;
};

TEST_F(ListenersTest, AFolderIsSizedAgainWhileItsParentIsObservedDeeply) {
  fClient.Observe(Node("top"), kNotifyChildren | kNotifyDeepChildren);
  Settle();
  const int64_t before = Size();
  GrowAndTell();
  EXPECT_TRUE(fClient.WaitUntil([&] {
    // Reads only what is cached, so the new size must come from the task and not from this
    // question.
    return Get<int64_t>(fFolder->GetFSInfo(), prLogicalSize, kCachedOnly).first == before + 5;
  }));
}

TEST_F(ListenersTest, TheSizeOfAFolderThatNobodyObservesIsOnlyMarkedStale) {
  ValueOf<int64_t>(fFolder, prLogicalSize);
  // Makes sure that the sizes were known, or their being unknown at the end would prove nothing.
  ASSERT_TRUE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesKnown));
  GrowAndTell();
  EXPECT_FALSE(fFolder->Has(NodeFlag::kSizingRequested));
  EXPECT_FALSE(fFolder->GetFSInfo()->Has(RecordFlag::kSizesKnown));
}

TEST_F(ListenersTest, TheLastDeepObserverTakesTheSizesOfTheChildrenAlong) {
  fClient.Observe(Node("top"), kNotifyDeepChildren);
  // Set by hand, so the test does not depend on a sizing having run.
  fFolder->GetFSInfo()->Set(RecordFlag::kSizesWanted);
  fClient.StopObserving(Node("top"), kNotifyDeepChildren);
  Settle();
  EXPECT_FALSE(IsSizeWanted());
}

TEST_F(ListenersTest, ADeepObserverThatComesBackAtOnceKeepsTheSizes) {
  {
    // Holds back the queue's work until the block ends. By then the last observer is there again,
    // and the work that the departure caused must notice it.
    const HeldQueue held(fFolder->GetVolumeInfo()->GetSynchingRuvoQueue());
    fClient.Observe(Node("top"), kNotifyDeepChildren);
    fClient.StopObserving(Node("top"), kNotifyDeepChildren);
    fClient.Observe(Node("top"), kNotifyDeepChildren);
    fFolder->GetFSInfo()->Set(RecordFlag::kSizesWanted);
  }
  Settle();
  EXPECT_TRUE(IsSizeWanted());
}

TEST_F(ListenersTest, TheParentsObserverStillGetsTheSizeWhenTheFoldersOwnHasLeft) {
  fClient.Observe(Node("top"), kNotifyDeepChildren);
  fClient.Observe(fFolder, kNotifyDeepChildren);
  Size();
  // The folder loses its own deep observer, but the one on its parent still needs the size.
  fClient.StopObserving(fFolder, kNotifyDeepChildren);
  EXPECT_TRUE(IsSizeWanted());
}

}  // namespace
