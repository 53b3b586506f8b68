/*
 * Sizes small folders made on disk and compares each total with a count by hand. The cases cover a
 * plain folder, a copy into a folder that does not exist, a file that grows between two calls,
 * failures, and a delegate that leaves items out.
 */
#include "tamsket/objects/FolderSize.h"

#include "nodes/GraphTest.h"

namespace {

class FolderSizeTest : public GraphTest {
 protected:
  void SetUp() override {}  // a folder can be sized while the library is closed

  TRef<WvFolderSize*> SizeOf(const std::string& name,
                             WvFolderNodeSizingDelegate* delegate = nullptr) const {
    return WvNode::sizeFolder(URL(name).get(), /*forCopyInto=*/nullptr, delegate);
  }
};

TEST_F(FolderSizeTest, CountsAFolderWithAllThatItHolds) {
  File("d/a", "12345");
  File("d/sub/.b", "1");
  const TRef<WvFolderSize*> size = SizeOf("d");
  EXPECT_FALSE(size->error());
  // The four items are d, a, sub and .b, so the folder itself counts. Without .b three are
  // visible; the folders are d and sub, and the bytes are 5 + 1.
  EXPECT_EQ(size->totalItems(), 4);
  EXPECT_EQ(size->userVisibleItems(), 3);
  EXPECT_EQ(size->folderCount(), 2);
  EXPECT_EQ(size->skippedItemCount(), 0);
  EXPECT_EQ(size->logicalBytes(), 6);
  // Only a lower bound, since the space taken on disk depends on how the file system allocates it.
  EXPECT_GE(size->physicalBytes(), 6);
}

TEST_F(FolderSizeTest, AFolderThatIsStillToBeMadeCanTakeTheCopy) {
  File("d/a", "12345");
  const auto size = WvNode::sizeFolder(URL("d").get(), /*forCopyInto=*/URL("missing").get());
  EXPECT_FALSE(size->error());
  EXPECT_GE(size->physicalBytes(), 5);
}

TEST_F(FolderSizeTest, CountsAgainWhateverTheURLRemembers) {
  const TRef<QkURLRef> url = URL("a");
  File("a", "1");
  // The same URL object is used for both calls, so a size kept with it from the first would give 1
  // again instead of 5.
  EXPECT_EQ(WvNode::sizeFolder(url.get())->logicalBytes(), 1);
  File("a", "12345");
  EXPECT_EQ(WvNode::sizeFolder(url.get())->logicalBytes(), 5);
}

TEST_F(FolderSizeTest, AFailureIsAnErrorWithoutNumbers) {
  File("d/a", "12345");
  struct Impatient : WvFolderNodeSizingDelegate {
    bool WvNodeSizingCancel() override { return true; }
  } impatient;
  // Three ways to fail, each with its own status: the delegate cancels, the folder is missing, and
  // there is no URL at all.
  const std::pair<TRef<WvFolderSize*>, VKStatus> cases[] = {
      {SizeOf("d", &impatient), kStatusCancelled},
      {SizeOf("missing"), kStatusNotFound},
      {WvNode::sizeFolder(nullptr), kStatusNoValue},
  };
  for (const auto& [size, status] : cases) {
    ASSERT_TRUE(size->error()) << status;
    EXPECT_EQ(TString(size->error()->domain()), "ZvOSStatusErrorDomain");
    EXPECT_EQ(size->error()->code(), status);
    EXPECT_EQ(size->totalItems() + size->logicalBytes(), 0);
  }
}

TEST_F(FolderSizeTest, ADelegateLeavesItemsOut) {
  File("d/keep/a", "12345");
  File("d/skip/b", "1");
  struct Picky : WvFolderNodeSizingDelegate {
    bool WvNodeSizingSkip(QkURLRef item, QkURLRef parent) override {
      return TString(item->lastPathComponent()) == "skip" &&
             TString(parent->lastPathComponent()) == "d";
    }
  } picky;
  const TRef<WvFolderSize*> size = SizeOf("d", &picky);
  EXPECT_EQ(size->logicalBytes(), 5);
  EXPECT_EQ(size->skippedItemCount(), 1);
  // The items are d, keep and a. The folder skip counts once as skipped, and b inside it is in
  // neither number.
  EXPECT_EQ(size->totalItems(), 3);
}

}  // namespace
