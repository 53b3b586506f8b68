#include "helper/HelperTest.h"

using namespace HelperProtocol;

namespace {

class SizingTest : public HelperTest {
 protected:
  int32_t Size(const std::string& source, OperationConflict conflicts = kConflictNone,
               OperationType type = kOperationCopy) {
    return Send(Request(kOperationSizing.request, source)
                    .set(kDestinationPath, At("to"))
                    .set(kRequestedOperation, type)
                    .set(kCanMerge, true)
                    .set(kConflicts, static_cast<int64_t>(conflicts))
                    .set(kUserVisibleItemsTotal, 10)
                    .set(kFSItemsTotal, 20)
                    .set(kLogicalBytesTotal, 30)
                    .set(kPhysicalBytesTotal, 40)
                    .set(kConflictPhysicalDelta, 50));
  }
  OperationConflict Conflicts() const {
    return static_cast<OperationConflict>(reply.get(kConflicts));
  }
};

TEST_F(SizingTest, TotalsGoOnFromThoseOfTheClient) {
  File("from/a", "text");
  File("from/.b", "longer text");
  Folder("to");
  EXPECT_EQ(Size("from"), kStatusOK);
  EXPECT_EQ(reply.get(kUserVisibleItemsCompleted), 12);
  EXPECT_EQ(reply.get(kItemsCompleted), 23);
  EXPECT_EQ(reply.get(kLogicalBytesTotal), 45);
  EXPECT_GE(reply.get(kPhysicalBytesTotal), 55);
  EXPECT_EQ(reply.get(kConflictPhysicalDelta), 50);
  EXPECT_EQ(reply.get(kMaxFileSize), 11u);
  EXPECT_FALSE(reply.get(kMergeAllowed));
  EXPECT_EQ(client.last[kSizerUpdate].get(kItemsCompleted), 23);
  // The client takes over the totals whatever the status says.
  EXPECT_EQ(Size("none"), kStatusNotFound);
  EXPECT_EQ(reply.get(kLogicalBytesTotal), 30);
}

TEST_F(SizingTest, ANamesakeCanBeMergedOrReplaced) {
  File("from/both", "text");
  File("from/new", "text");
  File("to/from/both", "other text");
  File("to/from/old", "text");
  EXPECT_EQ(Size("from", kConflictNameTaken | kConflictLocked), kStatusOK);
  EXPECT_TRUE(reply.get(kMergeAllowed));
  EXPECT_EQ(Conflicts() & (kConflictNameTaken | kConflictLocked), kConflictNameTaken);
  EXPECT_EQ(reply.get(kOnlyInSourceCount), 1);
  EXPECT_EQ(reply.get(kOnlyInDestinationCount), 1);
  EXPECT_EQ(reply.get(kFirstSourceConflict).substr(0, At("from/").size()), At("from/"));
  EXPECT_GT(reply.get(kConflictPhysicalDelta), 50);
}

TEST_F(SizingTest, TellsWhatIsInTheWay) {
  File("from/closed", "text");
  Folder("to");
  EXPECT_FALSE(HasAny((Size("from"), Conflicts()), kConflictNeedsAuthentication | kConflictLocked));
  Lock("from/closed");
  EXPECT_FALSE(HasAny((Size("from"), Conflicts()), kConflictLocked));
  Size("from", kConflictNone, kOperationForcedMove);
  EXPECT_TRUE(HasAny(Conflicts(), kConflictLocked));
  Set("from/closed", kQkURLIsUserImmutableKey, kQkBooleanFalse);
  SetMode("from/closed", 0);
  EXPECT_TRUE(HasAny((Size("from"), Conflicts()), kConflictNeedsAuthentication));
}

}  // namespace
