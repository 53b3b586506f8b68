// One claim on an item that is about to be read or written. It lasts as long as this lives.
//
// A claim of an operation may wait for contents that are elsewhere; cancelling the operation ends
// the wait. One thread at a time may use a record.
#pragma once

#include <cstdint>

#include "fsaccess/items/URLInfo.h"
#include "fsinfo/FSInfo.h"
#include "platform/coordination/FileCoordinator.h"

class TFileCoordinationRecord {
 public:
  static int32_t NextOperationID();                            // never 0
  static void CancelPendingCoordinators(int32_t operationID);  // 0 is every operation

  explicit TFileCoordinationRecord(int32_t operationID);  // 0 outside of an operation
  explicit TFileCoordinationRecord(ZvFileCoordinator* coordinator) : fCoordinator(coordinator) {}
  ~TFileCoordinationRecord();
  TFileCoordinationRecord(const TFileCoordinationRecord&) = delete;
  TFileCoordinationRecord& operator=(const TFileCoordinationRecord&) = delete;

  ZvFileCoordinator* Coordinator() const { return fCoordinator.get(); }

  // Gives the item to work with, which is a new record when its contents had to be fetched, or
  // kStatusNotClaimed. For a placeholder it waits ten seconds at most, and not at all when the item
  // is there.
  int32_t CoordinateReading(TQkURLInfo::Ptr& item, bool isForPlaceholder);
  // These do not wait. kStatusCancelled once the operation is cancelled.
  int32_t CoordinateWriting(QkURLRef item, unsigned long options);
  int32_t CoordinatedWriting(const TString& path);
  // Has the contents brought to the disk; when deep, those of everything in the folder.
  int32_t PrepareToCoordinateReading(const TQkURLInfo& item, bool deep);

 private:
  const TRef<ZvFileCoordinator*> fCoordinator;
  const bool fIsPending = false;  // its coordinator is among those that can be cancelled
  ZvFileCoordinator::Relinquish fRelinquish;
};
