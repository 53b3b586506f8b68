// The folder stores' records of what is copied and moved.
#include "copyengine/FSCopyOperation.h"
#include "nodes/properties/PropertyTest.h"
#include "tests/NewProcess.h"

namespace {

class CopiedRecordsTest : public PropertyTest {
 protected:
  // Runs without any callbacks, so that only the kind and the options decide what happens to the
  // records.
  int32_t Run(_FSOperationKind kind, const std::string& source, const std::string& destination,
              FileOperationMask options = kFSNoOptions) {
    return TFSCopyOperation(this, kind, Item(source), Item(destination), /*name=*/nullptr, options,
                            _NodeOperationCopyCallbacksV5{}, /*statusInterval=*/0,
                            /*context=*/nullptr)
        .Run();
  }
};

TEST_F(CopiedRecordsTest, AMoveTakesThemAlongAlsoWhereCopiesDoNot) {
  InNewProcess([&] {
    Folder("new");
    Comment(FileNode("old/a"), "text");
    Saved();
    EXPECT_EQ(Run(kFSCopy, "old/a", "new", kFSWithoutRecords), kStatusOK);
    EXPECT_EQ(Saved("new"), "");
    // The copy has taken the name that the move needs next.
    std::filesystem::remove(At("new/a"));
    EXPECT_EQ(Run(kFSMove, "old/a", "new"), kStatusOK);
    EXPECT_EQ(Saved("new"), "a:cmmt");
    EXPECT_EQ(Saved("old"), "");
  });
}

TEST_F(CopiedRecordsTest, ALinkHasThemToo) {
  Folder("new");
  Folder("old");
  // The link leads nowhere, so the record can belong only to the link itself and not to a target.
  std::filesystem::create_symlink("gone", At("old/link"));
  ASSERT_EQ(Comment(Node("old/link"), "text"), kStatusOK);
  ASSERT_EQ(Saved("old"), "link:cmmt");
  ASSERT_EQ(Run(kFSCopy, "old/link", "new"), kStatusOK);
  EXPECT_EQ(Saved("new"), "link:cmmt");
}

TEST_F(CopiedRecordsTest, AnItemThatStaysKeepsThem) {
  // Between two volumes a move cannot be a mere rename. It has to copy and delete item by item,
  // and only so can a single file be left behind.
  const TemporaryFolder other("/dev/shm");  // a volume that every user may write to
  File("old/folder/a");
  File("old/folder/b");
  Comment(Node("old/folder"), "text");
  ASSERT_EQ(Saved("old"), "folder:cmmt");
  _NodeOperationCopyCallbacksV5 callbacks = {};
  // Skips b and lets everything else move.
  callbacks.resolve = [](const void*, QkURLRef from, QkURLRef, QkURLRef*, void*) {
    return from->path()->utf8().ends_with("/b") ? kPreProcSkip : kPreProcCopy;
  };
  TFSCopyOperation move(this, kFSMove, Item("old/folder"), Item(other.Path()), /*name=*/nullptr,
                        kFSNoOptions, callbacks, /*statusInterval=*/0, /*context=*/nullptr);
  EXPECT_EQ(move.Run(), 0);
  // Since b was skipped, its folder has to stay at the source as well. The folder's record must
  // then stay with it, although the move itself reports no error.
  EXPECT_TRUE(Has("old/folder/b"));
  EXPECT_EQ(Saved("old"), "folder:cmmt");
}

}  // namespace
