#include "services/ClientOperationTest.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;

class NewItemOperationTest : public ClientOperationTest {
 protected:
  static TUniqueNamer Numbers() {
    return TUniqueNamer([](const BrindaUniStr255* current, const BrindaUniStr255*,
                           NodeNameSyntaxHint, BrindaUniStr255* next) {
      (TString(*current) + "+").CopyToBrindaUniStr255(next);
      return kStatusOK;
    });
  }
};

TEST_F(NewItemOperationTest, MakesFoldersAndAliasesUnderFreeNames) {
  const TNodePtr folder = FolderNode("f");
  const OperationRecord& record = Add({}, kOperationNewItem, folder);
  Start({.kind = kNewFolder, .name = "a/b"});
  EXPECT_TRUE(Has("f/a:b"));
  EXPECT_THAT(fReports, ElementsAre("began 21", "ended a:b", "completed"));
  EXPECT_EQ(record.completedOperation, kOperationNewItem);
  EXPECT_EQ(TNode::NodeFromNodeRef(record.targetNode), Node("f/a:b"));

  Start({.kind = kNewFolder, .name = "a/b", .uniqueNamer = Numbers()});
  EXPECT_TRUE(Has("f/a:b+"));

  Start({.kind = kNewAlias, .name = "alias", .node = FileNode("x", "text")});
  EXPECT_TRUE(Node("f/alias")->IsAlias());
  EXPECT_THAT(fReports, ElementsAre("began 22", "ended alias", "completed"));
}

TEST_F(NewItemOperationTest, RenamesAsTheRequestOrTheRecordSays) {
  const TNodePtr node = FileNode("a.txt");
  OperationRecord& record = Add(node, kOperationNewItem);
  Start({.kind = kRenameItem, .name = "b.txt"});
  EXPECT_EQ(Node("b.txt"), node);

  PropertyList properties;
  (*properties.fMap)[prName] = TPropertyValue(TString("c.txt"));
  (*properties.fMap)[prIsExtensionHidden] = TPropertyValue(true);
  record.properties = ToNodePropertyListRef(&properties);
  Start({.kind = kRenameItem, .name = "ignored"});
  EXPECT_EQ(Node("c.txt"), node);
  EXPECT_EQ(node->DisplayName(), "c");
  EXPECT_THAT(fReports, ElementsAre("began 20", "ended c.txt", "completed"));
}

TEST_F(NewItemOperationTest, TellsWhyNothingCameOfARequest) {
  File("taken");
  Add(FileNode("a"), kOperationNewItem);
  fAnswer = [](OperationErrorRecord& question) {
    EXPECT_EQ(question.operation, kOperationNewItem);
    question.resolution = kResolutionSkip;
  };
  const struct {
    TSuboperationRequest request;
    int32_t status;
  } kCases[] = {
      {{.kind = kRenameItem, .name = "taken"}, kStatusExists},
      {{.kind = kRenameItem}, kStatusNoValue},
      {{.kind = kNewFolder, .name = "b"}, kStatusNoOperation},  // without a folder, as the next
      {{.kind = kNewAlias, .name = "b", .node = Node("a")}, kStatusNoValue},
      {{.kind = kTagItems}, kStatusNoOperation},
  };
  for (const auto& each : kCases) {
    Start(each.request);
    EXPECT_THAT(fReports, ElementsAre("began " + std::to_string(each.request.kind),
                                      Error(each.status), "ended ", "completed"));
    EXPECT_EQ(fRecords[0].completedOperation, kOperationNone);
  }
  EXPECT_TRUE(Has("a"));
}

TEST_F(NewItemOperationTest, EachRequestTellsOfItsOwnItem) {
  Add({}, kOperationNewItem, FolderNode("f"));
  fAnswer = [](OperationErrorRecord& question) { question.resolution = kResolutionSkip; };
  StartAll({{.kind = kNewFolder, .name = "a"}, {.kind = kNewFolder, .name = "a"}});
  EXPECT_THAT(fReports, ElementsAre("began 21", "ended a", "began 21", Error(kStatusExists),
                                    "ended ", "completed"));
  EXPECT_EQ(fRecords[0].targetNode, nullptr);

  fRecords.clear();
  Add(Node("f/a"), kOperationNewItem);
  Start({.kind = kRenameItem, .name = "a"});
  EXPECT_THAT(fReports, ElementsAre("began 20", "ended a", "completed"));
}

TEST_F(NewItemOperationTest, TheHelperRenamesWhatTheUserMayNot) {
  Add(FileNode("f/a"), kOperationNewItem);
  SetMode("f", 0500);
  ScriptedHelper helper([&](const VrelMessage& request, VrelMessage&) {
    EXPECT_EQ(request.get(kRequest), kRename);
    EXPECT_EQ(request.get(kSourcePath), At("f/a"));
    SetMode("f", 0700);
    std::filesystem::rename(At("f/a"), At("f/" + request.get(kNewName)));
    return kStatusOK;
  });
  helper.fHandshake = [](const VrelMessage& handshake, VrelMessage&) {
    EXPECT_TRUE(handshake.get(kAuthorizeImmediately));
    return kStatusOK;
  };
  Start({.kind = kRenameItem, .name = "b"});
  EXPECT_THAT(fReports, ElementsAre("began 20", "ended b", "completed"));
}

}  // namespace
