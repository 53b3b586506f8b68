/*
 * Claims items through a file coordinator and keeps what ends the claim until the record is
 * destroyed. Records made for an operation also enter their coordinator in one table for the whole
 * process. Cancelling looks it up there from any thread, which ends a wait and has later claims of
 * the same record refused.
 */
#include "fsinfo/changes/FileCoordinationRecord.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "foundation/Log.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/NewFileCoordinator.h"
#include "platform/items/Placeholder.h"

namespace {

// An operation may have several records at a time, hence a multimap.
struct Coordinators {
  std::mutex mutex;
  std::unordered_multimap<int32_t, TRef<ZvFileCoordinator*>> byOperation;  // guarded by the mutex
};

// Never destroyed, so a record that outlives other statics can still take itself out of the table.
Coordinators& PendingCoordinators() {
  static auto& coordinators = *new Coordinators;
  return coordinators;
}

}  // namespace

int32_t TFileCoordinationRecord::NextOperationID() {
  static std::atomic<int32_t> next = 1;
  return next++;
}

void TFileCoordinationRecord::CancelPendingCoordinators(int32_t operationID) {
  // Collected first and cancelled after the lock is released, because a cancelled wait may end in
  // a record's destructor, which takes the same mutex. The references keep each coordinator alive
  // even if its record goes in between.
  std::vector<TRef<ZvFileCoordinator*>> cancelled;
  {
    Coordinators& pending = PendingCoordinators();
    const std::lock_guard guard(pending.mutex);
    for (const auto& [operation, coordinator] : pending.byOperation)
      if (operationID == 0 || operation == operationID) cancelled.push_back(coordinator);
  }
  for (const auto& coordinator : cancelled) coordinator->cancel();
}

// Entered before any claim is made, so that an operation can be cancelled ahead of it too.
TFileCoordinationRecord::TFileCoordinationRecord(int32_t operationID)
    : fCoordinator(NewFileCoordinator()), fIsPending(true) {
  Coordinators& pending = PendingCoordinators();
  const std::lock_guard guard(pending.mutex);
  pending.byOperation.emplace(operationID, fCoordinator);
}

TFileCoordinationRecord::~TFileCoordinationRecord() {
  if (fRelinquish) fRelinquish();
  // A coordinator passed in from outside was never entered in the table.
  if (!fIsPending) return;
  Coordinators& pending = PendingCoordinators();
  const std::lock_guard guard(pending.mutex);
  // Found by coordinator, because other records of the same operation must stay.
  std::erase_if(pending.byOperation,
                [this](const auto& entry) { return entry.second == fCoordinator; });
}

int32_t TFileCoordinationRecord::CoordinateReading(TQkURLInfo::Ptr& item, bool isForPlaceholder) {
  TRef<QkURLRef> granted;
  TRef<QkErrorRef> error;
  if (isForPlaceholder) {
    const TRef<ZvURL*> logical = _QkURLCopyLogicalURLOfPromiseAtURL(item->URL());
    // The item is there already, so no claim is needed and `item` stays as it is.
    if (logical && QkURLResourceIsReachable(logical.get())) return kStatusOK;
    error = fCoordinator->coordinateReadingWithinLimit(item->URL(),
                                                       [&](QkURLRef url) { granted = url; });
  } else {
    // This claim is held until the destructor. The one for a placeholder leaves nothing to
    // relinquish.
    error = fCoordinator->_coordinateReadingItemAtURL(
        item->URL(), ZvFileCoordinatorReadingWithoutChanges,
        [&](QkURLRef url, ZvFileCoordinator::Relinquish relinquish) {
          granted = url;
          fRelinquish = std::move(relinquish);
        });
  }
  if (error) return kStatusNotClaimed;
  if (granted == item->URL()) return kStatusOK;
  const auto fetched = std::make_shared<TQkURLInfo>();
  // If the new record cannot be read, the caller goes on with the old one, and the status is still
  // kStatusOK.
  if (fetched->Initialize(granted.get(), /*fetch=*/true, /*full=*/true) == kStatusOK)
    item = fetched;
  return kStatusOK;
}

int32_t TFileCoordinationRecord::CoordinateWriting(QkURLRef url, unsigned long options) {
  const TRef<QkErrorRef> error = fCoordinator->_coordinateWritingItemAtURL(
      url, options, [&](QkURLRef, ZvFileCoordinator::Relinquish relinquish) {
        fRelinquish = std::move(relinquish);
      });
  // Every error is reported as a cancellation, and so is a path below that gives no URL.
  return error ? kStatusCancelled : kStatusOK;
}

int32_t TFileCoordinationRecord::CoordinatedWriting(const TString& path) {
  const TRef<ZvURL*> url = ZvURL::fileURL(path.Held(), /*isDirectory=*/false);
  return url ? CoordinateWriting(url.get(), 0) : kStatusCancelled;
}

int32_t TFileCoordinationRecord::PrepareToCoordinateReading(const TQkURLInfo& item, bool deep) {
  const QkURLRef url = item.URL();
  unsigned long options = ZvFileCoordinatorReadingWithoutChanges;
  if (deep) options |= ZvFileCoordinatorReadingDeep;
  const TRef<QkErrorRef> error = fCoordinator->prepareForReadingItemsAtURLs(
      {&url, 1}, options, {}, 0,
      [&](ZvFileCoordinator::Relinquish relinquish) { fRelinquish = std::move(relinquish); });
  // Unlike the other claims, a failure here is logged and its error translated, so the caller
  // learns the reason.
  if (!error) return kStatusOK;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "prepareForReadingItemsAtURLs returned error %@", error.get());
  }
  return TranslateQkError(error.get());
}
