#include "operations/OperationTask.h"

#include <gmock/gmock.h>

#include <thread>

#include "operations/OperationTest.h"

namespace {

using testing::ElementsAre;

class OperationTaskTest : public OperationTest {
 protected:
  // Starts an operation that takes requests, and does not wait for its end.
  void Start(ScriptedOperation::Script script) {
    Add(FileNode("a"), kOperationTag);
    fOperation = Make(std::move(script));
    fTask = TNodeOperationTask::Make(TRef<TOperation*>(fOperation.get()));
    fTask->Run();
  }

  TRef<ScriptedOperation*> fOperation;
};

TEST_F(OperationTaskTest, EachRequestIsOneRunUntilTheLast) {
  std::atomic<int> runs = 0;
  Start([&](const std::string& hook, const Record&) {
    if (hook == "perform") ++runs;
    return kStatusOK;
  });
  Request(1);
  Request(2);
  Request(kLastSuboperation);
  fEnd.acquire();
  Request(3);
  EXPECT_EQ(runs, 2);
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(OperationTaskTest, ASourceThatWasBusyIsTriedAgainWithTheNextRequest) {
  TLockManager other;
  for (const char* name : {"a", "skipped"})
    ASSERT_EQ(other.AcquireReadLock(FileNode(name)), kStatusOK);
  Add(Node("skipped"), kOperationTag).resolution = kResolutionSkip;
  int questions = 0;
  fAnswer = [&](OperationErrorRecord& question) {
    question.resolution = kResolutionSkip;
    if (++questions < 2) return;
    for (OperationRecord& record : fRecords) record.resolution = kResolutionReplace;
    other.ReleaseLocks();
  };
  std::vector<std::string> performed;
  Start([&](const std::string& hook, const Record& record) {
    if (hook == "perform") performed.push_back(record->GetSource()->Name().Str());
    return kStatusOK;
  });
  Request(1);
  Request(2);
  Request(kLastSuboperation);
  fEnd.acquire();
  EXPECT_THAT(performed, ElementsAre("a"));
  EXPECT_THAT(fReports, ElementsAre("error -8076", "error -8076", "completed"));
}

TEST_F(OperationTaskTest, AfterAFlagOfTheClientsTheNextRequestEndsTheTask) {
  Start([](const std::string&, const Record&) { return kStatusOK; });
  while (fOperation->Status().stage != kStageWaitingForRequest) std::this_thread::yield();
  std::atomic_ref(fOptions.cancelled) = 1;
  Request(1);
  fEnd.acquire();
}

TEST_F(OperationTaskTest, CancellingEndsATaskThatWaitsForRequests) {
  Start([](const std::string&, const Record&) { return kStatusOK; });
  while (fOperation->Status().stage != kStageWaitingForRequest) std::this_thread::yield();
  fTask->Cancel();
  fEnd.acquire();
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(OperationTaskTest, AFailureToStartIsReported) {
  Start([](const std::string& hook, const Record&) {
    return hook == "start" ? kStatusNotAuthenticated : kStatusOK;
  });
  fEnd.acquire();
  EXPECT_THAT(fReports, ElementsAre("error -5023", "completed"));
}

TEST_F(OperationTaskTest, CancellingAnswersAQuestionThatReachedNobody) {
  Add(FileNode("a"));
  const auto fail = [](const std::string& hook, const Record&) {
    return hook == "perform" ? kStatusDiskFull : kStatusOK;
  };
  const TRef<ScriptedOperation*> operation = ScriptedOperation::Make(Selector(), fail);
  const VKBlock completion{[](void* end) { static_cast<std::binary_semaphore*>(end)->release(); },
                           {&fEnd, nullptr, nullptr}};
  VKOperationHandlers handlers = {};
  handlers.completion = &completion;
  operation->SetHandlers(handlers);
  fTask = TNodeOperationTask::Make(TRef<TOperation*>(operation.get()));
  fTask->Run();
  while (std::atomic_ref(fOptions.reply) == 0) std::this_thread::yield();
  fTask->Cancel();
  fEnd.acquire();
}

TEST_F(OperationTaskTest, NothingIsWrittenOnceTheClientHasHeardOfTheEnd) {
  Add(FileNode("a"));
  const TRef<ScriptedOperation*> operation = Make([](auto&&...) { return kStatusOK; });
  Run(operation);
  EXPECT_FALSE(fTask->Operation());
  operation->Cancel();
  EXPECT_EQ(fOptions.cancelled, 0);
  EXPECT_FALSE(operation->CancelRequested());
}

}  // namespace
