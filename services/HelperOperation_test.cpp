#include "services/HelperOperation.h"

#include "fsaccess/items/SpecialDates.h"
#include "operations/OperationTest.h"
#include "services/ScriptedHelper.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;

// Has the helper delete each record's source.
class DeletingOperation final : public TVKHelperOperation {
 public:
  DeletingOperation(const OperationSelector& selector, bool checksSize)
      : TVKHelperOperation(selector, "", kOperationNoOptions), fChecksSize(checksSize) {}

  using TOperation::fSpaceNeeds;
  int32_t fAnswer = kStatusOK;  // the client's, to the helper's error
  OperationStatus fStatus = {};

 private:
  bool NeedsSizeCheck() const override { return fChecksSize; }
  int32_t PerformOperation(const Record& record) override {
    const int32_t status = Deleting(*record->GetSource()->GetFSInfo(), kResolutionReplace,
                                    /*deleteBusy=*/false, /*reportProgress=*/true);
    fAnswer = TakeResult();
    fStatus = Status();
    return status;
  }

  const bool fChecksSize;
};

class HelperOperationTest : public OperationTest {
 protected:
  void Delete(ScriptedHelper::Script script, bool checksSize = false) {
    ScriptedHelper helper(std::move(script));
    fHelper = &helper;
    fReports.clear();
    fOptions.cancelled = 0;
    fOperation = TAutoRef<TOperation*>(new DeletingOperation(Selector(), checksSize));
    SetHandlers(*fOperation);
    Run(*fOperation);
    fReceived = helper.Received();
  }
  const DeletingOperation& Operation() const {
    return static_cast<const DeletingOperation&>(*fOperation);
  }

  ScriptedHelper* fHelper = nullptr;
  std::vector<std::string> fReceived;
  TRef<TOperation*> fOperation;
};

TEST_F(HelperOperationTest, TheHelpersReportsBecomeTheStatus) {
  Add(FileNode("a"));
  Delete([&](const VrelMessage& request, VrelMessage&) {
    EXPECT_EQ(request.get(kSourcePath), At("a"));
    EXPECT_TRUE(request.get(kDeleteLocked));
    fHelper->Send(Named(kSizerUpdate)
                      .set(kUserVisibleItemsCompleted, 5)
                      .set(kItemsCompleted, 50)
                      .set(kBytesCompleted, 1000));
    fHelper->Send(Named(kNotifyStatus)
                      .set(kUserVisibleItemsCompleted, 2)
                      .set(kItemsCompleted, 20)
                      .set(kBytesCompleted, 400)
                      .set(kThroughput, 100)
                      .set(kStage, kStagePerforming)
                      .set(kCurrentName, "a"));
    return kStatusOK;
  });
  const OperationStatus& status = Operation().fStatus;
  EXPECT_EQ(status.userVisibleItemsTotal, 5);
  EXPECT_EQ(status.userVisibleItemsCompleted, 2);
  EXPECT_EQ(status.fileSystemItemsTotal, 50);
  EXPECT_EQ(status.fileSystemItemsCompleted, 20);
  EXPECT_EQ(status.bytesTotal, 1000);
  EXPECT_EQ(status.bytesCompleted, 400);
  EXPECT_EQ(status.timeRemaining, 6);
  EXPECT_EQ(TString(status.currentItem), "a");

  Delete([&](const VrelMessage&, VrelMessage&) {
    fHelper->Send(
        Named(kUpdateItemsCompleted).set(kUserVisibleItemsTotal, 3).set(kFSItemsTotal, 4));
    return kStatusOK;
  });
  EXPECT_EQ(Operation().fStatus.userVisibleItemsCompleted, 3);
  EXPECT_EQ(Operation().fStatus.fileSystemItemsTotal, 4);
}

TEST_F(HelperOperationTest, SizingGoesOnFromTheTotalsSoFar) {
  Add(FileNode("a"));
  Add(FileNode("b"));
  const auto size = [](const VrelMessage& request, VrelMessage& reply) {
    if (request.get(kRequest) != kOperationSizing.request) return kStatusOK;
    reply.set(kLogicalBytesTotal, request.get(kLogicalBytesTotal) + 10)
        .set(kItemsCompleted, request.get(kFSItemsTotal) + 1)
        .set(kMaxFileSize, 20 - request.get(kLogicalBytesTotal));
    return kStatusOK;
  };
  Delete(size, /*checksSize=*/true);
  EXPECT_EQ(Operation().fSpaceNeeds.logicalBytesTotal, 20);
  EXPECT_EQ(Operation().fSpaceNeeds.FSItemsTotal, 2);
  EXPECT_EQ(Operation().fSpaceNeeds.maxFileSize, 20u);
  EXPECT_THAT(fReports, ElementsAre("completed"));

  Delete(
      [&](const VrelMessage& request, VrelMessage& reply) {
        if (request.get(kLogicalBytesTotal) > 0) fHelper->Die();
        return size(request, reply);
      },
      /*checksSize=*/true);
  EXPECT_EQ(Operation().fSpaceNeeds.logicalBytesTotal, 10);
  EXPECT_THAT(fReports, ElementsAre("error " + std::to_string(kStatusHelperLost), "completed"));
}

TEST_F(HelperOperationTest, TheClientAnswersTheHelpersErrors) {
  Add(FileNode("a"));
  struct Case {
    std::string path;
    int32_t error;
    OperationResolution answer;
    OperationResolution sent;
    bool isAsked;
  };
  const Case cases[] = {
      {At("a"), kStatusIOError, kResolutionSkip, kResolutionSkip, true},
      {At("a"), kStatusIOError, kResolutionCancel, kResolutionCancel, true},
      {At("a"), kStatusCancelled, kResolutionSkip, kResolutionNone, false},
      {"", kStatusIOError, kResolutionSkip, kResolutionNone, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.path + " " + std::to_string(each.error));
    fAnswer = [&](OperationErrorRecord& question) {
      EXPECT_EQ(question.path, each.path);
      EXPECT_TRUE(question.readError);
      question.resolution = each.answer;
    };
    Delete([&](const VrelMessage&, VrelMessage&) {
      const auto answer = fHelper->Ask(Named(kReportError)
                                           .set(kOperationStatus, each.error)
                                           .set(kErrorPath, each.path)
                                           .set(kIsReadError, true));
      EXPECT_EQ(answer->get(kResolution), each.sent);
      if (each.sent == kResolutionCancel) fHelper->WaitFor(kCancel);
      return kStatusOK;
    });
    EXPECT_EQ(Operation().fAnswer, each.error);
    EXPECT_EQ(fReports.size(), each.isAsked ? 2u : 1u);
    EXPECT_EQ(fOptions.cancelled, each.answer == kResolutionCancel);
  }
}

TEST_F(HelperOperationTest, ARootItemThatIsDoneLosesItsBusyDate) {
  Add(FileNode("a"));
  const TNodePtr folder = FolderNode("copy");
  Set("copy", kQkURLCreationDateKey, TQkURLInfo::GetMagicBusyCreationDate());
  Delete([&](const VrelMessage&, VrelMessage&) {
    // Also after a cancel: the folder tells of no copy that could go on.
    fHelper->Send(Named(HelperProtocol::kFlushRootLock)
                      .set(kTargetPath, At("copy"))
                      .set(kOperationCancelled, true));
    return kStatusOK;
  });
  EXPECT_EQ(folder->GetFSInfo()->GetCreationDate(), kZeroCreationDate);
}

TEST_F(HelperOperationTest, ALostHelperEndsTheOperationAlsoWhileItAsks) {
  Add(FileNode("a"));
  fAnswer = [&](OperationErrorRecord& question) { question.resolution = kResolutionSkip; };
  Delete([&](const VrelMessage&, VrelMessage&) {
    fHelper->Send(
        Named(kReportError).set(kOperationStatus, kStatusIOError).set(kErrorPath, At("a")));
    fHelper->Die();
    return kStatusOK;
  });
  EXPECT_THAT(fReports, ElementsAre("error " + std::to_string(kStatusIOError),
                                    "error " + std::to_string(kStatusHelperLost), "completed"));
}

// At any moment, and from several threads.
TEST_F(HelperOperationTest, CancelsWhateverTheHelperDoes) {
  Add(FileNode("a"));
  for (int i = 0; i < 50; ++i) {
    std::vector<std::jthread> clients;
    Delete(
        [&](const VrelMessage& request, VrelMessage&) {
          if (clients.empty()) {
            for (int k = 0; k < 3; ++k)
              clients.emplace_back([&, task = fTask] {
                task->Pause();
                task->Resume();
                task->Cancel();
              });
          }
          fHelper->Send(Named(kNotifyStatus).set(kItemsCompleted, i));
          if (i % 3 == 0) fHelper->Die();
          if (i % 3 == 1) fHelper->WaitFor(kCancel);
          return request.get(kRequest) == kDeleteItem.request ? kStatusCancelled : kStatusOK;
        },
        /*checksSize=*/i % 2 == 0);
    EXPECT_EQ(fReports.back(), "completed");
  }
}

}  // namespace
