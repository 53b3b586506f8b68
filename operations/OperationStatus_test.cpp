#include "operations/OperationStatus.h"

#include <gtest/gtest.h>

namespace {

uint32_t gNow = 0;

class OperationStatusTest : public testing::Test {
 protected:
  int64_t TimeLeft(int64_t throughput, bool itemMode) {
    fStatus.UpdateStatusThroughput(throughput, itemMode);
    return fStatus.Status().timeRemaining;
  }

  TOperationStatus fStatus{[] { return gNow; }};
};

TEST_F(OperationStatusTest, IsReportedOnceInAnIntervalAndOnlyAfterAChange) {
  gNow = 0xfffffff0;  // about to wrap
  TOperationStatus status([] { return gNow; });
  constexpr uint32_t kInterval = 30;
  EXPECT_FALSE(status.TakeReport(kInterval, /*force=*/false));
  EXPECT_TRUE(status.TakeReport(kInterval, /*force=*/true));
  status.UpdateStatusBytesCompleted(1);
  gNow += kInterval - 1;
  EXPECT_FALSE(status.TakeReport(kInterval, /*force=*/false));
  gNow += 1;
  EXPECT_TRUE(status.TakeReport(kInterval, /*force=*/false));
  gNow += kInterval;
  EXPECT_FALSE(status.TakeReport(kInterval, /*force=*/false));
}

TEST_F(OperationStatusTest, CountsKeepToTheirTotals) {
  fStatus.UpdateStatusItemsTotal(3, 5);
  fStatus.UpdateStatusItemsCompleted(2, 4, /*add=*/true);
  fStatus.UpdateStatusItemsCompletedIncrementally(2, 1);
  EXPECT_EQ(fStatus.Status().userVisibleItemsCompleted, 2);
  EXPECT_EQ(fStatus.Status().fileSystemItemsCompleted, 5);
  fStatus.UpdateStatusItemsCompleted(2, 4, /*add=*/true);
  EXPECT_EQ(fStatus.Status().userVisibleItemsCompleted, 3);
  fStatus.UpdateStatusBytesTotal(10);
  fStatus.UpdateStatusBytesCompleted(12);
  EXPECT_EQ(fStatus.Status().bytesTotal, 12);
}

TEST_F(OperationStatusTest, OnlyTheFirstStagesBeginAtZero) {
  fStatus.UpdateStatusBytesCompleted(7);
  EXPECT_TRUE(fStatus.SetStage(kStageWaitingForRequest));
  EXPECT_FALSE(fStatus.SetStage(kStageWaitingForRequest));
  EXPECT_EQ(fStatus.Status().bytesCompleted, 7);
  fStatus.SetStage(kStageConflicts);
  EXPECT_EQ(fStatus.Status().bytesCompleted, 0);
}

TEST_F(OperationStatusTest, TheTimeLeftFollowsFromBytesOrItems) {
  fStatus.UpdateStatusItemsTotal(10, 10);
  EXPECT_EQ(TimeLeft(0, /*itemMode=*/true), -1);
  fStatus.SetStage(kStagePreparing);
  fStatus.SetStage(kStagePerforming);
  gNow += 120;
  fStatus.UpdateStatusItemsCompleted(2, 2, /*add=*/false);
  EXPECT_EQ(TimeLeft(0, /*itemMode=*/true), 8);
  EXPECT_EQ(TimeLeft(0, /*itemMode=*/false), 8);
  fStatus.UpdateStatusBytesTotal(100);
  EXPECT_EQ(TimeLeft(0, /*itemMode=*/false), -1);
  EXPECT_EQ(TimeLeft(20, /*itemMode=*/false), 5);
}

}  // namespace
