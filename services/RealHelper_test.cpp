// The operations with the program itself.
#include "services/ClientOperationTest.h"

namespace {

using testing::ElementsAre;

class WithRealHelper : public ClientOperationTest {};

TEST_F(WithRealHelper, AllThatAFolderHoldsGetsTheMode) {
  File("f/g/a");
  Add(Node("f"), kOperationSetPermissions);
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->mode = 0700;
  Start({.kind = kApplyMode, .security = security});
  EXPECT_THAT(fReports, ElementsAre("began 3", "ended ", "completed"));
  EXPECT_EQ(ModeOf("f/g"), 0700u);
  EXPECT_EQ(ModeOf("f/g/a") & 0077, 0u);

  Start({.kind = kIgnoreOwners});
  EXPECT_EQ(fReports.size(), 4u);
  EXPECT_EQ(fRecords[0].completedOperation, kOperationNone);
}

TEST_F(WithRealHelper, OnlyATrashIsEmptied) {
  TFSInfo::Ptr trash;
  TNodePtr node;
  ASSERT_EQ(TGlobalNodes::HomeNode()->FindFolder(kTrashFolderType, /*create=*/true, trash),
            kStatusOK);
  ASSERT_EQ(TNode::GetNodeFromFSInfo(trash, node), kStatusOK);
  const std::string path = node->Path().Str();
  std::filesystem::create_directory(path + "/folder");
  std::ofstream(path + "/folder/file") << "text";
  Add(node, kOperationEmptyTrash);
  Start();
  EXPECT_THAT(fReports, ElementsAre("completed"));
  EXPECT_TRUE(std::filesystem::is_empty(path));

  fRecords.clear();
  File("no trash/a");
  Add(Node("no trash"), kOperationEmptyTrash);
  Start();
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusNoItem), "completed"));
  EXPECT_TRUE(Has("no trash/a"));
}

// More rights cannot be had in a test, so the refusal stands.
TEST_F(WithRealHelper, WhatIsRefusedStaysAsItIs) {
  File("f/a");
  SetMode("f", 0500);
  Add(Node("f/a"), kOperationNewItem);
  Start({.kind = kRenameItem, .name = "b"});
  EXPECT_THAT(fReports, ElementsAre("began 20", Error(kStatusAccessDenied), "ended ", "completed"));
  EXPECT_TRUE(Has("f/a"));
}

}  // namespace
