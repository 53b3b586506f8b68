#include "fsinfo/providers/DeviceOperations.h"

#include <gtest/gtest.h>

#include "platform/threads/Clock.h"

namespace {

using namespace std::chrono_literals;

class DeviceOperationsTest : public testing::Test {
 protected:
  DeviceOperationsTest() {
    TDeviceOperations::SetProgressSender([this](DruvDevice& device) {
      // As a client does that hears of it. Under the table's lock this would never return.
      EXPECT_EQ(DruvDeviceOperationProgress(&device), fProgress);
      fEvents += fHasNode;
      return fHasNode;
    });
  }
  ~DeviceOperationsTest() override {
    TDeviceOperations::RemoveOperation(fDevice.get());
    TDeviceOperations::SetProgressSender(nullptr);
  }

  void Start() {
    TDeviceOperations::AddOperation(fDevice.get(), /*cancellable=*/true, fProgress.get());
  }
  void Step() { fProgress->setCompletedUnitCount(fProgress->completedUnitCount() + 1); }

  const TRef<DruvDevice*> fDevice = DruvDevice::with({"phone", "Phone"});
  const TRef<ZvProgress*> fProgress = ZvProgress::withTotalUnitCount(100);
  bool fHasNode = true;
  int fEvents = 0;
};

TEST_F(DeviceOperationsTest, ADeviceIsBusyWithItsLatestOperationUntilThatIsRemoved) {
  const TRef<DruvDevice*> renamed = DruvDevice::with({"phone", "Renamed"});
  EXPECT_FALSE(DruvDeviceIsBusy(fDevice.get()) || DruvDeviceIsBusy(nullptr));
  Start();
  EXPECT_TRUE(DruvDeviceIsBusy(renamed.get()) && DruvDeviceOperationCancellable(renamed.get()));
  EXPECT_FALSE(DruvDeviceIsBusy(DruvDevice::with({"player", "Phone"}).get()));

  TDeviceOperations::AddOperation(fDevice.get(), /*cancellable=*/false, nullptr);
  EXPECT_TRUE(DruvDeviceIsBusy(fDevice.get()));
  EXPECT_FALSE(DruvDeviceOperationCancellable(fDevice.get()));
  EXPECT_EQ(DruvDeviceOperationProgress(fDevice.get()), nullptr);
  TDeviceOperations::RemoveOperation(renamed.get());
  EXPECT_FALSE(DruvDeviceIsBusy(fDevice.get()));
}

TEST_F(DeviceOperationsTest, ProgressIsSentAtMostTwiceASecondWhileTheOperationLasts) {
  const SteadyTime begin = SteadyNow();
  Start();
  EXPECT_EQ(fEvents, 1);
  for (int step = 0; step < 50; ++step) Step();
  EXPECT_LE(fEvents, 1 + (SteadyNow() - begin) / 500ms);

  fEvents = 0;
  AdvanceClock(501ms);
  Step();
  EXPECT_EQ(fEvents, 1);

  TDeviceOperations::RemoveOperation(fDevice.get());
  AdvanceClock(501ms);
  Step();
  EXPECT_EQ(fEvents, 1);
}

TEST_F(DeviceOperationsTest, AnOperationThatBeganBeforeItsNodeExistedStillReports) {
  fHasNode = false;
  Start();
  fHasNode = true;
  Step();
  EXPECT_EQ(fEvents, 1);
}

}  // namespace
