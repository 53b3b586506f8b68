#include "services/ClientOperationTest.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;

class TrashOperationTest : public ClientOperationTest {};

TEST_F(TrashOperationTest, TheHelperEmptiesEachFolderAndCountsOn) {
  Add(FolderNode("a"), kOperationEmptyTrash).options = kOperationEmptiesLocked;
  Add(FolderNode("b"), kOperationEmptyTrash);
  std::vector<std::string> asked;
  ScriptedHelper* peer = nullptr;
  ScriptedHelper helper([&](const VrelMessage& request, VrelMessage&) {
    asked.push_back(request.get(kSourcePath) + (request.get(kDeleteLocked) ? " locked" : "") + " " +
                    std::to_string(request.get(kItemsCompleted)));
    EXPECT_TRUE(request.get(kNeedsAuthentication));
    peer->Send(Named(kTrashStatus).set(kFSItemsTotal, 99));  // without a name it says nothing
    peer->Send(Named(kTrashStatus)
                   .set(kUserVisibleItemsCompleted, 2)
                   .set(kFSItemsTotal, 3)
                   .set(kCurrentName, "x"));
    return asked.size() == 1 ? kStatusOK : kStatusNoPath;  // the second folder is gone
  });
  peer = &helper;
  Start();
  EXPECT_THAT(asked, ElementsAre(At("a") + " locked 0", At("b") + " 3"));
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(TrashOperationTest, TheUserSkipsAnErrorOrStops) {
  Add(FolderNode("a"), kOperationEmptyTrash);
  File("a/x");
  const struct {
    std::string path;
    int32_t error;
    OperationResolution resolution;
    int32_t answer;
    bool isAsked = true;
  } kCases[] = {
      {At("a/x"), kStatusAccessDenied, kResolutionSkip, kStatusAccessDenied},
      {At("a/x"), kStatusAccessDenied, kResolutionNone, kStatusOK},
      {At("a/x"), kStatusAccessDenied, kResolutionCancel, kStatusCancelled},
      {At("a/x"), kStatusNotFound, kResolutionCancel, kStatusOK, false},
      {At("a/y"), kStatusAccessDenied, kResolutionCancel, kStatusOK, false},
  };
  for (const auto& each : kCases) {
    SCOPED_TRACE(each.path + " " + std::to_string(each.error));
    fAnswer = [&](OperationErrorRecord& question) {
      EXPECT_EQ(question.path, each.path);
      question.resolution = each.resolution;
    };
    const bool stops = each.answer == kStatusCancelled;
    ScriptedHelper* peer = nullptr;
    ScriptedHelper helper([&](const VrelMessage&, VrelMessage&) {
      const auto answer = peer->Ask(
          Named(kTrashError).set(kOperationStatus, each.error).set(kErrorPath, each.path));
      EXPECT_EQ(answer->get(kResolution), each.answer);
      if (stops) peer->WaitFor(kCancel);
      return stops ? kStatusCancelled : kStatusOK;
    });
    peer = &helper;
    Start();
    EXPECT_EQ(fReports.size(), each.isAsked ? 2u : 1u);
    EXPECT_EQ(fOptions.cancelled, stops);
  }
}

TEST_F(TrashOperationTest, NothingIsDeletedWhenOneRecordNamesNoFolder) {
  Add(FolderNode("a"), kOperationEmptyTrash);
  OperationRecord& other = Add({}, kOperationEmptyTrash);
  ScriptedHelper helper(kSucceed);
  Start();
  EXPECT_EQ(other.resolution, kResolutionSkip);
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusNoItem), "completed"));
  EXPECT_THAT(helper.Received(), testing::IsEmpty());
}

}  // namespace
