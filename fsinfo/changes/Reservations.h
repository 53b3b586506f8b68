// The packages that a deep walk is inside of, each claimed as a whole while it is read.
#pragma once

#include <memory>
#include <vector>

#include "fsaccess/walking/WalkServices.h"
#include "fsinfo/changes/FileCoordinationRecord.h"

class TReservationStack final : public IReservationStack {
 public:
  // Without a coordinator nothing is claimed.
  explicit TReservationStack(ZvFileCoordinator* coordinator) : fCoordinator(coordinator) {}

  int32_t Push(std::shared_ptr<TQkURLInfo>& folder, Claim claim) override;
  void Pop() override { fClaims.pop_back(); }
  void RemoveAll() override { fClaims.clear(); }

 private:
  const TRef<ZvFileCoordinator*> fCoordinator;
  std::vector<std::unique_ptr<TFileCoordinationRecord>> fClaims;  // null where none was wanted
};
