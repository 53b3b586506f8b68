#include "services/ClientOperationTest.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;

class PermissionsOperationTest : public ClientOperationTest {
 protected:
  PermissionsOperationTest() {
    fAnswer = [](auto& question) { question.resolution = kResolutionSkip; };
  }

  const TRef<QkFileSecurity*> fSecurity = QkFileSecurity::make();
};

TEST_F(PermissionsOperationTest, SendsWhatTheKindNeedsOrNothing) {
  const OperationRecord& record = Add(FolderNode("f"), kOperationSetPermissions);
  fSecurity->group = 7;
  fSecurity->mode = 0640;
  const struct {
    NodeSuboperation kind;
    bool hasSecurity;
    int32_t status;
  } kCases[] = {
      {kApplyOwner, true, kStatusBadParameter},
      {kApplyGroup, true, kStatusOK},  // though the owner is not known
      {kApplyMode, true, kStatusOK},
      {kApplyAccessList, true, kStatusBadParameter},
      {kApplyAllPermissions, true, kStatusBadParameter},
      {kCopyPermissions, false, kStatusOK},
      {kIgnoreOwners, false, kStatusOK},
  };
  for (const auto& each : kCases) {
    SCOPED_TRACE(each.kind);
    int requests = 0;
    ScriptedHelper helper([&](const VrelMessage& request, VrelMessage&) {
      EXPECT_EQ(request.get(kSourcePath), At("f"));
      EXPECT_EQ(request.get(kRequestedOperation), each.kind);
      EXPECT_EQ(request.get(kGroup), each.hasSecurity ? 7 : 0);
      EXPECT_EQ(request.get(kMode), each.hasSecurity ? 0640 : 0);
      ++requests;
      return kStatusOK;
    });
    Start({.kind = each.kind, .security = each.hasSecurity ? fSecurity : nullptr});
    const bool isDone = each.status == kStatusOK;
    EXPECT_EQ(requests, isDone ? 1 : 0);
    EXPECT_EQ(record.completedOperation, isDone ? kOperationSetPermissions : kOperationNone);
    std::vector<std::string> reports = {"began " + std::to_string(each.kind), "ended "};
    if (!isDone) reports.push_back(Error(each.status));
    reports.push_back("completed");
    EXPECT_EQ(fReports, reports);
  }
}

TEST_F(PermissionsOperationTest, AHelperThatRefusesEndsTheOperationBeforeTheFirstRequest) {
  Add(FolderNode("f"), kOperationSetPermissions);
  ScriptedHelper helper(kSucceed);
  helper.fHandshake = [](const VrelMessage& handshake, VrelMessage&) {
    EXPECT_TRUE(handshake.get(kAuthorizeImmediately));
    return kStatusAccessDenied;
  };
  Start({.kind = kCopyPermissions});
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusAccessDenied), "completed"));
}

}  // namespace
