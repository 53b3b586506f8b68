/*
 * Keeps one entry for each successful push, null where nothing was claimed, so that pushes and
 * pops stay paired. A refused claim adds none.
 */
#include "fsinfo/changes/Reservations.h"

int32_t TReservationStack::Push(std::shared_ptr<TQkURLInfo>& folder, Claim claim) {
  std::unique_ptr<TFileCoordinationRecord> record;
  if (claim == Claim::CoordinatedRead && fCoordinator) {
    record = std::make_unique<TFileCoordinationRecord>(fCoordinator.get());
    if (const int32_t status = record->CoordinateReading(folder, /*isForPlaceholder=*/false))
      return status;
  }
  fClaims.push_back(std::move(record));
  return kStatusOK;
}
