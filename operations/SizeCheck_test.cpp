/*
 * Runs a scripted operation whose size step writes the space needs itself, then checks the
 * conflict bits in the client's record, the reports, and whether the perform step is reached. The
 * fixture holds one forced move and answers questions with skip, so needs that do not fit end as a
 * conflict report and the completion, with nothing performed. One test reads the merge counts
 * back; another puts a service in between that may free space.
 */
#include <gmock/gmock.h>

#include "fsaccess/volumes/VolumeInfo.h"
#include "operations/FreeSpace.h"
#include "operations/OperationTest.h"

namespace {

using testing::ElementsAre;

class SizeCheck : public OperationTest {
 protected:
  void SetUp() override {
    OperationTest::SetUp();
    Add(FileNode("a"), kOperationForcedMove, FolderNode("to"));
  }
  // The maker is a global, so a test that sets it would otherwise hand its service on to the next
  // test.
  ~SizeCheck() override { gFreeSpaceRequestMaker = nullptr; }

  // Runs an operation whose records need so much.
  void RunWith(std::function<void(DestinationSpaceNeeds&)> size) {
    TRef<ScriptedOperation*> operation;
    operation = Make([&](const std::string& hook, const Record&) {
      if (hook == "size") size(operation->fSpaceNeeds);
      if (hook == "perform") fIsPerformed = true;
      return kStatusOK;
    });
    operation->fChecksSize = true;
    fAnswer = [this](OperationErrorRecord&) { fRecords[0].resolution = kResolutionSkip; };
    Run(operation);
  }

  // 2^60 bytes. Even the three fields set to it below add up to 3 * 2^60, still under the 2^63
  // limit of int64_t.
  static constexpr int64_t kTooMuch = int64_t{1} << 60;
  bool fIsPerformed = false;
};

TEST_F(SizeCheck, WhatFitsIsPerformed) {
  RunWith([](DestinationSpaceNeeds& needs) { needs.physicalBytesTotal = 1; });
  EXPECT_THAT(fReports, ElementsAre("completed"));
  EXPECT_TRUE(fIsPerformed);
  EXPECT_EQ(fRecords[0].physicalSizeNeeded, 1);
}

TEST_F(SizeCheck, WhatDoesNotFitIsAConflict) {
  RunWith([](DestinationSpaceNeeds& needs) {
    needs.physicalBytesTotal = kTooMuch;
    needs.conflictPhysicalDelta = kTooMuch;
    needs.merge.physicalDelta = kTooMuch;
  });
  EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
  EXPECT_FALSE(fIsPerformed);
  EXPECT_EQ(fRecords[0].conflicts, kConflictFull | kConflictMergeFull);
}

TEST_F(SizeCheck, ConflictsOfTheItemsAreTheRecords) {
  const std::pair<uint32_t, uint32_t> kCases[] = {
      {0x1000, 0x1000},  {0x4000, 0},          {0x200, 0x200},
      {0x20000000, 0x1}, {0x100000, 0x100000}, {0x40000000, 0x40000000},
      {0x400, 0x400},    {0x8000, 0x8000},
  };
  for (const auto& [found, shown] : kCases) {
    // The cases share one record, and the one before may have left its conflict bits and the skip
    // of its answer there.
    fRecords[0].conflicts = kConflictNone;
    fRecords[0].resolution = kResolutionNone;
    RunWith([&](DestinationSpaceNeeds& needs) { needs.conflicts = OperationConflict{found}; });
    EXPECT_EQ(static_cast<uint32_t>(fRecords[0].conflicts), shown) << found;
  }
}

TEST_F(SizeCheck, MergeCountsCanBeReadWhileTheOperationRuns) {
  TRef<ScriptedOperation*> operation;
  NodeMergeRecord merge = {};
  operation = Make([&](const std::string& hook, const Record&) {
    if (hook == "size") {
      operation->fSpaceNeeds.conflicts = kConflictNameTaken;
      operation->fSpaceNeeds.merge = {
          .matchedFilesCount = 2, .matchedFilesBytes = 5, .firstSourceConflictPath = "/a"};
    }
    if (hook == "perform") {
      // Asked from within the perform step, once sizing has filled the counts. The client's own
      // record is the key; a null one gives false, as checked after the run.
      EXPECT_TRUE(operation->CopyMergeRecord(&fRecords[0], merge));
    }
    return kStatusOK;
  });
  operation->fChecksSize = true;
  Run(operation);
  EXPECT_EQ(merge.matchedCount, 2u);
  EXPECT_EQ(merge.matchedBytes, 5);
  EXPECT_TRUE(merge.canContinue);
  const TAutoRef url(merge.firstSourceConflict);
  ASSERT_TRUE(url);
  EXPECT_EQ(TString(url->path()), "/a");
  EXPECT_FALSE(operation->CopyMergeRecord(nullptr, merge));
}

class FakeRequest final : public IFreeSpaceRequest {
 public:
  // Static because the maker builds the requests itself, so the test has no instance to set it on.
  static inline bool sSucceeds = false;
  bool Run() override { return sSucceeds; }
  void Cancel() override {}
};

TEST_F(SizeCheck, AServiceMayFreeSpaceFirst) {
  gFreeSpaceRequestMaker = [](const TFreeSpaceDemand&) -> std::shared_ptr<IFreeSpaceRequest> {
    return std::make_shared<FakeRequest>();
  };
  // More than is free, but not more than the volume holds.
  const TNode::Volume volume = Node()->GetVolumeInfo();
  volume->RecalculateFreeSpaceAndCapacity(/*withReclaimable=*/false);
  const int64_t needed = volume->GetCapacity();
  const auto size = [&](DestinationSpaceNeeds& needs) { needs.physicalBytesTotal = needed; };
  fOperationOptions = kOperationWithoutUser;
  RunWith(size);
  EXPECT_THAT(fReports, ElementsAre("completed"));
  fReports.clear();
  FakeRequest::sSucceeds = true;  // it has ended, but the volume is as full as before
  RunWith(size);
  EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
  // The flag is not reset between the runs, so this covers both: the first, whose request failed,
  // completes without a conflict report and without performing.
  EXPECT_FALSE(fIsPerformed);
}

}  // namespace
