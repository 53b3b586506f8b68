/*
 * Checks how cancelling an operation affects claims before, during and after a wait. The first
 * case uses writes, which are granted at once; the second holds up a read for contents that never
 * arrive, so that only the cancellation can end it.
 */
#include "fsinfo/changes/FileCoordinationRecord.h"

#include <thread>

#include "fsinfo/RecordTest.h"
#include "fsinfo/changes/Reservations.h"
#include "tests/FakeSources.h"
#include "tests/TemporaryFolder.h"

namespace {

class FileCoordinationRecordTest : public RecordTest {};

TEST_F(FileCoordinationRecordTest, AWriteIsGrantedUnlessItsOperationWasCancelled) {
  const TFSInfo::Ptr file = FileRecord("a");
  const int32_t operation = TFileCoordinationRecord::NextOperationID();
  const auto claim = [&](TFileCoordinationRecord& record) {
    return record.CoordinateWriting(file->QkURL().get(), ZvFileCoordinatorWritingForDeleting);
  };
  TFileCoordinationRecord first(operation);
  TFileCoordinationRecord second(operation);
  TFileCoordinationRecord others(TFileCoordinationRecord::NextOperationID());
  EXPECT_EQ(claim(first), kStatusOK);
  TFileCoordinationRecord::CancelPendingCoordinators(operation);
  // The first claim was granted, yet the same record gets no other. The second record had made
  // none and is refused too.
  EXPECT_EQ(claim(first), kStatusCancelled);
  EXPECT_EQ(second.CoordinatedWriting(file->Path()), kStatusCancelled);
  EXPECT_EQ(claim(others), kStatusOK);
  // 0 also reaches the operation that was spared above.
  TFileCoordinationRecord::CancelPendingCoordinators(0);
  EXPECT_EQ(claim(others), kStatusCancelled);
}

TEST(CoordinatedReads, CancellingEndsTheWaitForContents) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    const TemporaryFolder folder;
    const std::string path = folder.Path("a");
    std::ofstream(path.c_str());
    MakeDataless(path);
    auto item = std::make_shared<TQkURLInfo>();
    ASSERT_EQ(item->Initialize(path.c_str()), kStatusOK);

    const int32_t operation = TFileCoordinationRecord::NextOperationID();
    TFileCoordinationRecord record(operation);
    std::thread user;
    sources.providers->materializer.Set([&](auto, auto, auto reply) {
      // Cancels from another thread, because this one is waiting in CoordinateReading. The reply
      // is kept but never called.
      user = std::thread([&] { TFileCoordinationRecord::CancelPendingCoordinators(operation); });
      return std::make_shared<decltype(reply)>(std::move(reply));
    });
    TQkURLInfo::Ptr read = item;
    EXPECT_EQ(record.CoordinateReading(read, /*isForPlaceholder=*/false), kStatusNotClaimed);
    // A thread must be joined before it is destroyed.
    user.join();

    // The stack shares the cancelled coordinator, so a coordinated read is refused, while a push
    // that claims nothing still succeeds.
    TReservationStack stack(record.Coordinator());
    EXPECT_EQ(stack.Push(item, IReservationStack::Claim::CoordinatedRead), kStatusNotClaimed);
    EXPECT_EQ(stack.Push(item, IReservationStack::Claim::None), kStatusOK);
  });
}

}  // namespace
