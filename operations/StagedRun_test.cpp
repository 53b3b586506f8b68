/*
 * Runs operations whose steps are scripted, and checks the order of the steps, the records
 * performed and the reports sent. The fixture wraps a script so that the hooks and the places of
 * the performed records are noted on the way. A test then makes a hook fail, throw or cancel, or
 * sets the client's answer, and compares the notes with what should have happened. The notes and
 * reports pile up over several runs in one test unless they are cleared in between.
 */
#include <gmock/gmock.h>

#include "fsaccess/volumes/VolumeInfo.h"
#include "operations/ConflictRules.h"
#include "operations/OperationTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class StagedRun : public OperationTest {
 protected:
  // Notes the hooks, and the records that are performed by their places.
  ScriptedOperation::Script Noting(std::function<int32_t(const std::string&, const Record&)> then) {
    // A hook is noted before the script decides its result, so one that fails or throws is counted
    // too. The script is captured by value because the returned function outlives this call.
    return [this, then](const std::string& hook, const Record& record) {
      fHooks.push_back(hook);
      if (hook == "perform") fPerformed.push_back(PlaceOf(record));
      return then(hook, record);
    };
  }
  size_t PlaceOf(const Record& record) const {
    // Records are told apart by the address of the client's record. The record must come from
    // fRecords, as the search has no other end, and the elements must stay where they are during a
    // run.
    size_t place = 0;
    while (&fRecords[place] != record->ClientRecord()) ++place;
    return place;
  }
  static int32_t Nothing(const std::string&, const Record&) { return kStatusOK; }

  std::vector<std::string> fHooks;
  std::vector<size_t> fPerformed;
};

TEST_F(StagedRun, GoesThroughItsStepsOnceAndEndsWithTheCompletion) {
  Add(FileNode("a"));
  Run(Noting(Nothing));
  // There is no size step here, because fChecksSize is left as it was made.
  EXPECT_THAT(fHooks, ElementsAre("check destination", "lock destinations", "lock source",
                                  "resolve", "transform", "perform", "finalize", "clean up"));
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

// Whatever goes wrong wherever: one report of it, one completion, and nothing stays behind.
TEST_F(StagedRun, EveryFailureIsReportedOnceAndLeavesNothing) {
  Add(FileNode("a"));
  Add(FileNode("b"));
  const TNode::Volume volume = Node("a")->GetVolumeInfo();
  const auto check = [&](const std::string& failing, const std::string& way) {
    // All cases share the records and options, so the skips and the cancel flag of one case must
    // not reach the next.
    fReports.clear();
    fPerformed.clear();
    fOptions.cancelled = 0;
    for (OperationRecord& record : fRecords) record.resolution = kResolutionNone;
    TRef<ScriptedOperation*> operation;
    operation = Make(Noting([&](const std::string& hook, const Record&) -> int32_t {
      if (hook != failing) return kStatusOK;
      if (way == "throw") throw std::bad_alloc();
      if (way == "fail") return kStatusIOError;
      // The step itself succeeds, so the run has to notice the cancel on its own.
      operation->Cancel();
      return kStatusOK;
    }));
    operation->fChecksSize = true;
    Run(operation);

    // By then the items are done, and a failure changes no report.
    const bool isAtTheEnd = failing == "finalize" || failing == "clean up";
    if (isAtTheEnd || way == "cancel") {
      EXPECT_THAT(fReports, ElementsAre("completed"));
    } else {
      // An exception reaches the client as kStatusNoOperation, whatever its type here; a status is
      // reported as it is.
      const int error = way == "throw" ? kStatusNoOperation : kStatusIOError;
      EXPECT_THAT(fReports, ElementsAre("error " + std::to_string(error), "completed"));
    }
    // Both records are performed if the trouble comes after them. If it comes in the perform step,
    // the first is already noted and the second is not begun, which makes 1; any earlier step
    // leaves 0.
    EXPECT_EQ(fPerformed.size(), isAtTheEnd ? 2u : failing == "perform" ? 1u : 0u);
    EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u);
    EXPECT_EQ(volume->fOperationCount, 0u);
  };
  // A copy fails at nine steps and a tag at eight, in three ways each: 27 + 24 = 51 cases.
  for (const OperationType type : {kOperationCopy, kOperationTag}) {
    for (OperationRecord& record : fRecords) record.requestedOperation = type;
    for (const std::string failing :
         {"check destination", "lock destinations", "lock source", "resolve", "transform",
          "perform", "size", "finalize", "clean up"}) {
      if (type == kOperationTag && failing == "size") continue;  // it takes no space
      for (const std::string way : {"fail", "throw", "cancel"}) {
        SCOPED_TRACE(std::to_string(type) + ", " + failing + ": " + way);
        check(failing, way);
      }
    }
  }
}

TEST_F(StagedRun, OnlyWhatTheClientWantsIsPerformed) {
  const std::pair<OperationResolution, bool> kAnswers[] = {
      {kResolutionSkip, false},
      {kResolutionReplace, true},
      {kResolutionMerge, true},
      {kResolutionSkip, false},
  };
  for (size_t i = 0; i < std::size(kAnswers); ++i) Add(FileNode("a" + std::to_string(i)));
  fAnswer = [&](OperationErrorRecord&) {
    for (size_t i = 0; i < std::size(kAnswers); ++i) fRecords[i].resolution = kAnswers[i].first;
  };
  // Found for all four records. AddConflict turns it into kConflictNameTaken, which the last check
  // looks for in the client's record.
  fConflict = kConflictKindsDiffer;
  Run(Noting(Nothing));
  EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
  EXPECT_THAT(fPerformed, ElementsAre(1, 2));
  EXPECT_EQ(fRecords[0].conflicts, kConflictNameTaken);
}

TEST_F(StagedRun, OneRecordThatCancelsStopsAllBeforeAnythingIsDone) {
  Add(FileNode("a"));
  Add(FileNode("b"));
  fAnswer = [&](OperationErrorRecord&) {
    fRecords[0].resolution = kResolutionKeepBoth;
    fRecords[1].resolution = kResolutionCancel;
  };
  fConflict = kConflictNameTaken;
  Run(Noting(Nothing));
  EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
  EXPECT_THAT(fPerformed, IsEmpty());
  // The first record's answer alone would have led to a rename. None happens, so the cancel of the
  // second must be seen before any answer is followed.
  EXPECT_EQ(std::ranges::count(fHooks, "rename"), 0);
}

TEST_F(StagedRun, ACancelDuringTheQuestionStopsTheFirstRecordToo) {
  Add(FileNode("a"));
  fConflict = kConflictNameTaken;
  fAnswer = [&](OperationErrorRecord&) {
    // The answer itself would allow the work, so only the cancel flag can keep the record from
    // being performed.
    fRecords[0].resolution = kResolutionReplace;
    std::atomic_ref(fOptions.cancelled) = 1;
  };
  Run(Noting(Nothing));
  EXPECT_THAT(fPerformed, IsEmpty());
  EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
}

TEST_F(StagedRun, AnAnswerThatDoesNotFitSkipsTheRecordAndEndsTheRun) {
  Add(FileNode("a"));
  Add(FileNode("b"));
  fAnswer = [&](OperationErrorRecord& question) {
    // The conflict question carries no error and is left without an answer. ProcessSelection finds
    // that kResolutionNone does not fit, skips the first record and ends the loop, which brings
    // the error question; that one is answered with cancel.
    question.resolution = question.error ? kResolutionCancel : kResolutionNone;
  };
  fConflict = kConflictNameTaken;
  Run(Noting(Nothing));
  EXPECT_THAT(fPerformed, IsEmpty());
  EXPECT_EQ(fRecords[0].resolution, kResolutionSkip);
  EXPECT_THAT(fReports, ElementsAre("conflicts", "error -8072", "completed"));
}

TEST_F(StagedRun, TheFirstFailureToFindANameIsKept) {
  Add(FileNode("a"));
  Add(FileNode("b"));
  fAnswer = [&](OperationErrorRecord& question) {
    if (question.error) question.resolution = kResolutionCancel;
    for (OperationRecord& record : fRecords) record.resolution = kResolutionKeepBoth;
  };
  fConflict = kConflictNameTaken;
  // Only the first record finds no name. The success for the second must not cover that failure,
  // so the report has to carry the disk-full status.
  Run(Noting([&](const std::string& hook, const Record& record) {
    return hook == "rename" && PlaceOf(record) == 0 ? kStatusDiskFull : kStatusOK;
  }));
  EXPECT_THAT(fPerformed, IsEmpty());
  EXPECT_THAT(fReports, ElementsAre("conflicts", "error -34", "completed"));
}

TEST_F(StagedRun, ABusySourceIsSkippedAndTheOthersAreLocked) {
  const TNodePtr busy = FileNode("busy");
  Add(busy);
  Add(FileNode("b"));
  // This second manager keeps its read lock until the test ends, which is enough to refuse the
  // write lock that the operation wants on the source.
  TLockManager other;
  ASSERT_EQ(other.AcquireReadLock(busy), kStatusOK);
  fAnswer = [](OperationErrorRecord& question) { question.resolution = kResolutionSkip; };
  Run(Noting([&](const std::string& hook, const Record& record) {
    if (hook == "perform") {
      EXPECT_TRUE(record->GetSource()->BeingOperatedOn(/*includeBelow=*/false));
    }
    return kStatusOK;
  }));
  EXPECT_THAT(fReports, ElementsAre("error -8076", "completed"));
  EXPECT_THAT(fPerformed, ElementsAre(1));
}

TEST_F(StagedRun, ABusyDestinationIsTriedAgainUntilItIsFreeOrTheClientCancels) {
  Add(FileNode("a"));
  int tries = 0;
  Run(Noting([&](const std::string& hook, const Record&) {
    // The hook is busy at tries 1 and 2 and succeeds at 3. The counter moves for this hook only,
    // because && stops at any other name.
    return hook == "lock destinations" && ++tries < 3 ? kStatusDestinationBusy : kStatusOK;
  }));
  EXPECT_EQ(tries, 3);
  EXPECT_THAT(fPerformed, ElementsAre(0));

  fPerformed.clear();
  Run(Noting([&](const std::string& hook, const Record&) {
    if (hook != "lock destinations") return kStatusOK;
    std::atomic_ref(fOptions.cancelled) = 1;
    return kStatusDestinationBusy;
  }));
  EXPECT_THAT(fPerformed, IsEmpty());
  // One completion from each of the two runs; being busy is not reported as an error in either.
  EXPECT_THAT(fReports, ElementsAre("completed", "completed"));
}

TEST_F(StagedRun, KeepsTheNodesThatItHasWrittenIntoARecord) {
  Add(FileNode("a"));
  Run(Noting([&](const std::string& hook, const Record& record) {
    if (hook == "resolve") {
      // The test's own pointer ends with this block and the node is removed from its folder, so
      // the record has to keep it alive until the perform step reads it.
      const TNodePtr placeholder = FileNode("b");
      record->SetTargetNode(placeholder);
      placeholder->Remove(/*removeStoreProperties=*/false, nullptr);
    }
    if (hook == "perform") {
      EXPECT_TRUE(record->GetTargetNode()->IsRemoved());
    }
    return kStatusOK;
  }));
  EXPECT_THAT(fPerformed, ElementsAre(0));
}

TEST_F(StagedRun, ARecordOfNoTypeEndsTheRecords) {
  Add(FileNode("a"));
  Add(FileNode("b"), kOperationNone);
  Add(FileNode("c"));
  bool isLast = false;
  Run(Noting([&](const std::string& hook, const Record& record) {
    // Set for the first record although two more follow, since the next one has no type.
    if (hook == "perform") isLast = record->fIsLast;
    return kStatusOK;
  }));
  EXPECT_THAT(fPerformed, ElementsAre(0));
  EXPECT_TRUE(isLast);
}

TEST_F(StagedRun, NeedsSourcesOfTheRightKind) {
  // A missing source and a virtual one: Validate answers both with kStatusNoItem, and
  // ValidateOperations sets the record to skip.
  const std::tuple<TNodePtr, OperationType> kCases[] = {
      {nullptr, kOperationCopy},
      {TGlobalNodes::RootNode(), kOperationCopy},
  };
  for (const auto& [source, type] : kCases) {
    fRecords.clear();
    fReports.clear();
    Add(source, type);
    Run(Noting(Nothing));
    EXPECT_THAT(fReports, ElementsAre("error -8058", "completed"));
    EXPECT_EQ(fRecords[0].resolution, kResolutionSkip);
  }
}

}  // namespace
