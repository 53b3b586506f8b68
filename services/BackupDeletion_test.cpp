#include "services/BackupDeletion.h"

#include "services/ClientOperationTest.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;

class DeletionFromSnapshot final : public TTamsketHelperDeleteBackupSnapShotOperation {
 public:
  using TTamsketHelperDeleteBackupSnapShotOperation::TTamsketHelperDeleteBackupSnapShotOperation;

 private:
  int32_t FindSnapshot(const TNode& item, TNodePtr& snapshot) const override {
    snapshot = item.GetParent();
    return kStatusOK;
  }
};

class BackupDeletionTest : public ClientOperationTest {};

TEST_F(BackupDeletionTest, SparesWhatIsInNoBackup) {
  Add(FileNode("a"), kOperationDeleteBackupItem);
  ScriptedHelper helper(kSucceed);
  Start();
  EXPECT_THAT(helper.Received(), testing::Not(testing::Contains(kDeleteBackup.request)));
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusNotBackup), "completed"));
}

TEST_F(BackupDeletionTest, TheHelperDeletesTheItem) {
  OperationRecord& record = Add(FileNode("snapshot/a"), kOperationDeleteBackupSnapshot);
  ScriptedHelper helper([&](const VrelMessage& request, VrelMessage&) {
    if (request.get(kRequest) == kDeleteBackup.request) {
      EXPECT_EQ(request.get(kSourcePath), At("snapshot/a"));
      EXPECT_EQ(request.get(kRequestedOperation), kOperationDeleteBackupSnapshot);
      EXPECT_TRUE(request.get(kNeedsAuthentication));
    }
    return kStatusOK;
  });
  const auto operation =
      TAutoRef<TOperation*>(new DeletionFromSnapshot(Selector(), "", kOperationNoOptions));
  SetHandlers(*operation);
  Run(*operation);
  EXPECT_THAT(helper.Received(), testing::Contains(kDeleteBackup.request));
  EXPECT_THAT(fReports, ElementsAre("completed"));
  EXPECT_EQ(record.targetNode, nullptr);
}

}  // namespace
